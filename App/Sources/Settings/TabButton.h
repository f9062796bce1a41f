#pragma once

#include <QAbstractButton>

#include "Design/Symbol.h"

// Chooses a tab of the settings window: its symbol above its name.
class TabButton : public QAbstractButton {
    Q_OBJECT
public:
    TabButton(const QString& title, Symbol symbol);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    const Symbol symbol;
};
