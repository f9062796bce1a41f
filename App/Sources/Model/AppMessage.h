#pragma once

#include "Support/Observable.h"

// The one message that the main window shows in a dialog of its own: why something that the user asked for
// could not be done.
class AppMessage : public Observable {
public:
    const std::optional<QString>& text() const { return text_; }
    void show(const QString& text);
    void dismiss();

private:
    std::optional<QString> text_;
};
