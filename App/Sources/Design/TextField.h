#pragma once

#include <QLineEdit>

// A text field for something that also changes elsewhere. While somebody types in it, it keeps what is typed,
// and shows the stored text again when it is left: filling it at every change would swallow keys.
class TextField : public QLineEdit {
    Q_OBJECT
public:
    TextField();
    void display(const QString& text);

protected:
    void focusOutEvent(QFocusEvent* event) override;

private:
    void refill();

    QString shown;
    bool isTyping = false;
};

// Whether this widget is a field with a text that somebody changes just now: it was typed and not entered.
bool isBeingEdited(const QWidget* focus);
