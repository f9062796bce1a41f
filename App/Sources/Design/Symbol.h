#pragma once

#include <QIcon>

#include "Design/DS.h"

class QPainter;

// A drawing of our own (Design/Symbols), named by what it means, with or without a badge in its corner. It
// has no colour until it is painted, and is sharp at every scale.
class Symbol {
    Q_GADGET
public:
    enum Drawing {
        none,
        // states
        waiting,
        countdown,
        copying,
        checking,
        safe,
        locked,
        warning,
        error,
        running,
        notTested,
        notMeasured,
        forbidden,
        // things
        card,
        drive,
        folder,
        video,
        sound,
        photo,
        film,
        unknown,
        report,
        copies,
        plan,
        place,
        today,
        battery,
        history,
        media,
        dayClose,
        deviceTest,
        settings,
        tools,
        person,
        phone,
        mail,
        note,
        document,
        star,
        starFilled,
        // actions and signs
        start,
        eject,
        resume,
        automation,
        automationOff,
        plus,
        pencil,
        check,
        enter,
        chosen,
        unchosen,
        chevron,
        chevronUp,
        chevronLeft,
        chevronRight,
        info,
        reminder,
        slow,
        damaged,
        minus,
        close,
        search,
        download,
        unlocked,
        hello,
        finish,
        // the player
        pause,
        stepBack,
        stepForward,
        volume,
        fullScreen
    };
    Q_ENUM(Drawing)
    enum class Badge { none, check, cross, alert, question, plus, clock };
    Q_ENUM(Badge)

    constexpr Symbol(Drawing drawing = none, Badge badge = Badge::none) : drawing(drawing), badge(badge) {}

    // The largest square in the middle of the box.
    void paint(QPainter& painter, const QRectF& box, const QColor& color) const;
    // For buttons and menus; the colour is chosen while painting.
    QIcon icon(DS::Color color = DS::textPrimary) const;

    explicit operator bool() const { return drawing != none; }
    bool operator==(const Symbol&) const = default;

private:
    Drawing drawing;
    Badge badge;
};
