/*
 * Builds the errors of locking and unlocking, with their messages in both languages.
 */
#include "Lock/LockError.h"

namespace CardLock {

// what_ keeps the language that is current now, and owns the characters that what() points to.
LockError::LockError(Kind kind, const LText& text)
    : kind_(kind), text(text), what_(text.current().toStdString()) {}

// Two reasons a and b become "Not locked: a; b", joined separately for each language.
LockError LockError::notAllowed(const QList<LText>& reasons) {
    QStringList de, en;
    for (const LText& reason : reasons) {
        de << reason.de;
        en << reason.en;
    }
    // The leading :: is needed because the member text hides the function.
    return {Kind::notAllowed,
            ::text("Nicht gesperrt: %1", "Not locked: %1", LText{de.join(u"; "_s), en.join(u"; "_s)})};
}

LockError LockError::verifyFailed(const LText& text, bool restored) {
    const LText outcome = restored
                              ? ::text("Originalzustand wiederhergestellt.", "Original state restored.")
                              : ::text("ACHTUNG: Wiederherstellen fehlgeschlagen, Sicherung liegt bereit.",
                                       "WARNING: restore failed, the backup is available.");
    LockError error(Kind::verifyFailed, ::text("%1 %2", "%1 %2", text, outcome));
    error.restored = restored;
    return error;
}

}  // namespace CardLock
