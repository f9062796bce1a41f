#pragma once

#include <QFrame>

#include "Design/DS.h"

// A raised surface with round corners, on which things that belong together stand.
class Card : public QFrame {
    Q_OBJECT
public:
    struct Look {
        DS::Color fill = DS::bgRaised;
        DS::Color line = DS::lineSubtle;
        double radius = 12;
        bool isDashed = false;
        bool operator==(const Look&) const = default;
    };

    Card();
    explicit Card(const Look& look);
    void display(const Look& look);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    Look look;
};
