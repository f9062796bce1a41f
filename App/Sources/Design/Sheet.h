#pragma once

#include <QDialog>
#include <QPointer>
#include <functional>

#include "Design/Button.h"
#include "Design/TabOrder.h"

class QHBoxLayout;
class QVBoxLayout;

// A dialog that belongs to the window, which is dimmed meanwhile. Opened with open(), and gone when it is
// closed.
//
//     auto* sheet = new Sheet(u"Neues Projekt"_s, window());
//     sheet->content()->addWidget(…);
//     sheet->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::plain, [sheet] { sheet->reject(); });
//     sheet->open();
class Sheet : public QDialog {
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

    // A message or a question. It still needs its buttons.
    static Sheet* alert(const QString& title, const QString& message, QWidget* window);

protected:
    bool focusNextPrevChild(bool next) override { return TabOrder::move(*this, next); }
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void chooseFocus();

    QHBoxLayout* head;
    QVBoxLayout* titles;
    QVBoxLayout* body;
    QHBoxLayout* footer;
    QPointer<QWidget> shade;  // over the window
};
