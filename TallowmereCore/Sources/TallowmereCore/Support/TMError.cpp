#include "Support/TMError.h"

#include <cerrno>
#include <cstring>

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
    return ::text("%1: %2 (%3)", "%1: %2 (%3)", operation, systemMessage(errorNumber), errorNumber);
}

}  // namespace

// The system has its words in English only, or in the language of the desktop, which may be another one.
LText systemMessage(int errorNumber) {
    const char* english = strerrordesc_np(errorNumber);
    const QString own = english ? QString::fromLatin1(english) : u"Unknown error"_s;
    switch (errorNumber) {
        case EPERM:
        case EACCES:
            return {u"Keine Berechtigung"_s, own};
        case ENOENT:
            return {u"Datei oder Ordner nicht gefunden"_s, own};
        case EIO:
            return {u"Ein-/Ausgabefehler"_s, own};
        case ENXIO:
        case ENODEV:
            return {u"Das Gerät ist nicht da"_s, own};
        case EBUSY:
            return {u"Das Gerät wird noch benutzt"_s, own};
        case EEXIST:
            return {u"Die Datei gibt es schon"_s, own};
        case EFBIG:
            return {u"Die Datei ist zu groß"_s, own};
        case ENOSPC:
            return {u"Kein Platz mehr auf dem Gerät"_s, own};
        case EROFS:
            return {u"Das Dateisystem ist schreibgeschützt"_s, own};
        case ENAMETOOLONG:
            return {u"Der Dateiname ist zu lang"_s, own};
        case ETIMEDOUT:
            return {u"Zeit abgelaufen"_s, own};
        default:
            return {own, own};
    }
}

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
