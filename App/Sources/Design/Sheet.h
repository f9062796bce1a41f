#pragma once

#include <functional>

#include "Design/Button.h"
#include "Design/SheetWindow.h"

class QHBoxLayout;
class QVBoxLayout;

// A dialog with a title, its content and its buttons.
//
//     auto* sheet = new Sheet(u"Neues Projekt"_s, window());
//     sheet->content()->addWidget(…);
//     sheet->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::plain, [sheet] { sheet->reject(); });
//     sheet->open();
class Sheet : public SheetWindow {
    Q_OBJECT
public:
    Sheet(const QString& title, QWidget* window);

    QVBoxLayout* content() const { return body; }
    // The title is the first line of it; a picture stands beside it.
    QVBoxLayout* heading() const { return titles; }
    void setPicture(QWidget* picture);
    // Buttons stand at the lower right, in this order. Return presses the prominent one.
    Button* addButton(const QString& text, Button::Kind kind, std::function<void()> action);
    void setFootnote(QWidget* note);  // at the lower left
    void setLeastWidth(int width);    // the layout overrules setMinimumWidth()

    // A message or a question. It still needs its buttons.
    static Sheet* alert(const QString& title, const QString& message, QWidget* window);

protected:
    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    void fitHeight();

    int fitted = 0;  // the height that the sheet took by itself
    QHBoxLayout* head;
    QVBoxLayout* titles;
    QVBoxLayout* body;
    QHBoxLayout* footer;
};
