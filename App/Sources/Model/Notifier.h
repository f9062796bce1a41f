#pragma once

#include "Automation/CardItem.h"

class AppSettings;

// Tells the person at the cart what happened to a card without their looking at the screen: by a notice, a
// tone and, if they like, a spoken sentence.
class Notifier : public QObject {
public:
    explicit Notifier(const AppSettings& settings);

    // Everything the phones are told too. None unless somebody sends it on.
    enum class Push { cardSafe, copyFailed, driveFull, needsAttention };
    std::function<void(Push kind, const QString& title, const QString& body, const QString& tag)> push;

    void detected(const CardItem& card);
    void finished(const CardItem& card);
    void post(const QString& title, const QString& body, bool critical = false);

    static QString spoken(const QString& roll);  // "A007" as "A seven"

private:
    void say(const QString& text);

    const AppSettings& settings;
};
