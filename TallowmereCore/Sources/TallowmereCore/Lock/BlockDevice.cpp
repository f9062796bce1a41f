/*
 * Runs each open, read, write and close of a raw disk under a time limit, and turns every TMError
 * into a LockError with a message for the user. The constructor waits long enough for a consent
 * prompt; everything later goes through ask, which remembers in isStuck that a call got no answer.
 */
#include "Lock/BlockDevice.h"

#include <cerrno>

#include "Files/AppLog.h"
#include "Support/TimedCall.h"

namespace CardLock {

namespace {

// Longer than the system waits for an administrator.
constexpr std::chrono::minutes consentPatience(11);

LText reasonOf(const TMError& error) {
    return error.kind() == TMError::Kind::io ? systemMessage(error.errorNumber()) : error.text();
}

LText openingFailure(const QString& disk, const TMError& error) {
    if (error.errorNumber() == EACCES)
        return text("Keine Freigabe für den Schreibzugriff auf die Karte (Administrator).",
                    "No permission to write to the card (administrator).");
    if (error.operation() == QLatin1String("size"))
        return text("Kartengröße nicht lesbar.", "Cannot read card size.");
    return text("%1 nicht zu öffnen: %2", "cannot open %1: %2", u"/dev/"_s + disk, reasonOf(error));
}

}  // namespace

BlockDevice::BlockDevice(const QString& disk, bool write) {
    try {
        const auto opened =
            callWithin(consentPatience, [=] { return std::make_shared<RawDisk>(disk, write); });
        // No answer in time is handled like an error of the system, so both end in the same
        // message path.
        if (!opened) throw TMError::io(u"open"_s, ETIMEDOUT);
        raw = *opened;
    } catch (const TMError& error) {
        throw LockError(LockError::Kind::io, openingFailure(disk, error));
    }
}

template <class Work>
auto BlockDevice::ask(const LText& failure, Work work) {
    try {
        // After one timeout each further call fails here at once. A call that failed with an error
        // leaves isStuck false, so it can be tried again.
        if (isStuck) throw TMError::io({}, ETIMEDOUT);
        auto answer = callWithin(devicePatience, std::move(work));
        isStuck = !answer;
        if (isStuck) throw TMError::io({}, ETIMEDOUT);
        return std::move(*answer);
    } catch (const TMError& error) {
        // The caller's error names only the sector or step; the cause is kept in the log alone.
        AppLog::write(u"card lock: %1 (%2)"_s.arg(failure.en, reasonOf(error).en));
        throw LockError(LockError::Kind::io, failure);
    }
}

QByteArray BlockDevice::read(quint64 sector, qint64 count) {
    // The lambda holds its own reference to the disk, which therefore outlives this object if the
    // call is still running.
    return ask(text("Lesefehler an Sektor %1.", "Read error at sector %1.", sector),
               [=, raw = raw] { return raw->read(sector, count); });
}

void BlockDevice::write(quint64 sector, const QByteArray& data) {
    ask(text("Schreibfehler an Sektor %1.", "Write error at sector %1.", sector),
        [=, raw = raw] { raw->write(sector, data); });
}

void BlockDevice::close() {
    ask(text("Die Partitionen der Karte lassen sich nicht neu lesen.",
             "The card's partitions cannot be read again."),
        [raw = raw] { raw->close(); });
}

}  // namespace CardLock
