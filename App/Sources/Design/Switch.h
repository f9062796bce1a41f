#pragma once

#include <QCheckBox>

// A check box that looks like a switch: for what takes effect at once.
class Switch : public QCheckBox {
    Q_OBJECT
public:
    using QCheckBox::QCheckBox;
};
