/*
 * Keeps one text at a time: show always announces it, while dismissing nothing stays silent.
 */
#include "Model/AppMessage.h"

void AppMessage::show(const QString& text) {
    text_ = text;
    emit changed();
}

void AppMessage::dismiss() {
    if (std::exchange(text_, std::nullopt)) emit changed();
}
