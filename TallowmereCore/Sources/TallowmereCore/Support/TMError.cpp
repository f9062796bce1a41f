/*
 * Makes the errors of the core and their texts. The three factories lead to one private
 * constructor, which works out the German and the English text at once, so an error can be shown
 * in either language later. Errors of other types are given a text through errorText().
 */
#include "Support/TMError.h"

#include <cerrno>
#include <cstring>

namespace {

// For what people meet. The system itself may speak the language of the desktop, which may be another one.
QString germanMessage(int errorNumber) {
    switch (errorNumber) {
        case EPERM:
        case EACCES:
            return u"Keine Berechtigung"_s;
        case ENOENT:
            return u"Datei oder Ordner nicht gefunden"_s;
        case EIO:
            return u"Ein-/Ausgabefehler"_s;
        case ENXIO:
        case ENODEV:
            return u"Das Gerät ist nicht da"_s;
        case EBUSY:
            return u"Das Gerät wird noch benutzt"_s;
        case EEXIST:
            return u"Die Datei gibt es schon"_s;
        case EFBIG:
            return u"Die Datei ist zu groß"_s;
        case ENOSPC:
            return u"Kein Platz mehr auf dem Gerät"_s;
        case EROFS:
            return u"Das Dateisystem ist schreibgeschützt"_s;
        case ENAMETOOLONG:
            return u"Der Dateiname ist zu lang"_s;
        case ETIMEDOUT:
            return u"Zeit abgelaufen"_s;
        default:
            return {};
    }
}

// Only an io error uses the operation and the number: "open /a" with EACCES becomes "open /a:
// Keine Berechtigung (13)" and "open /a: Permission denied (13)".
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

LText systemMessage(int errorNumber) {
    // Unlike strerror(), this never translates, so the English text stays English on any desktop.
    // It gives null for an unknown number.
    const char* system = strerrordesc_np(errorNumber);
    const QString english = system ? QString::fromLatin1(system) : u"Unknown error"_s;
    const QString german = germanMessage(errorNumber);
    // A number without a German text of its own, such as EINVAL, shows the English one in both
    // languages.
    return {german.isEmpty() ? english : german, english};
}

// Members are initialised in the order of their declaration, and this relies on it: text_ is made
// from the three before it, and what_ from text_. The parameter `operation` has been moved from by
// then, so the member is read.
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
    // Other exceptions have only what(), which is read as UTF-8 and stands for both languages.
    if (const auto* own = dynamic_cast<const TMError*>(&error)) return own->text();
    const QString text = QString::fromUtf8(error.what());
    return {text, text};
}

QString errorDescription(const std::exception& error) {
    return errorText(error).current();
}
