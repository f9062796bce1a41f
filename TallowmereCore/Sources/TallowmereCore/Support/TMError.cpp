#include "Support/TMError.h"

#include <system_error>

namespace {

LText textOf(TMError::Kind kind, const QString& operation, int errorNumber, const LText& text) {
    switch (kind) {
        case TMError::Kind::message:
            return text;
        case TMError::Kind::cancelled:
            return {u"Abgebrochen"_s, u"Cancelled"_s};
        case TMError::Kind::io:
            break;
    }
    const QString system = QString::fromStdString(std::generic_category().message(errorNumber));
    const QString line = operation + u": "_s + system + u" ("_s + QString::number(errorNumber) + u')';
    return {line, line};
}

}  // namespace

TMError::TMError(Kind kind, QString operation, int errorNumber, LText text)
    : kind_(kind),
      operation_(std::move(operation)),
      errorNumber_(errorNumber),
      text_(textOf(kind_, operation_, errorNumber_, text)),
      what_(text_.en.toStdString()) {}

TMError TMError::io(const QString& operation, int errorNumber) {
    return {Kind::io, operation, errorNumber, {}};
}

TMError TMError::message(const LText& text) {
    return {Kind::message, {}, 0, text};
}

TMError TMError::cancelled() {
    return {Kind::cancelled, {}, 0, {}};
}

QString TMError::description() const {
    return text_.current();
}

LText errorText(const std::exception& error) {
    if (const auto* own = dynamic_cast<const TMError*>(&error)) return own->text();
    const QString text = QString::fromUtf8(error.what());
    return {text, text};
}

QString errorDescription(const std::exception& error) {
    return errorText(error).current();
}
