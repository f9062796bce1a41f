#pragma once

#include <QPushButton>

class SectionLabel;
class SymbolView;

// The heading of a section that can be folded. Whoever has it shows and hides the section when it is clicked.
class Disclosure : public QPushButton {
    Q_OBJECT
public:
    Disclosure();
    void display(const QString& title, bool isOpen);

    QSize sizeHint() const override { return layout()->totalSizeHint(); }
    QSize minimumSizeHint() const override { return layout()->totalMinimumSize(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    SectionLabel* title;
    SymbolView* chevron;
};
