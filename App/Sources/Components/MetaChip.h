#pragma once

#include "Design/PaintedText.h"

// One value of a card's metadata. A deviation from what the project expects gives it a border, and is its
// tooltip.
class MetaChip : public PaintedText {
    Q_OBJECT
public:
    explicit MetaChip(const QString& text = {}, const std::optional<QString>& deviation = std::nullopt);
    void display(const QString& text, const std::optional<QString>& deviation = std::nullopt);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool deviates = false;
};
