#pragma once

#include <QBoxLayout>

// Texts of different sizes in one row, on one baseline.
class BaselineRow : public QHBoxLayout {
    Q_OBJECT
public:
    explicit BaselineRow(int gap);
    void setGeometry(const QRect& area) override;
};
