/*
 * Turns the figures of a device test into a verdict with messages in German and English. judge
 * gathers failures and warnings separately: a failure outweighs the warnings but is shown together
 * with them, and a test with neither is ok only if a reading speed was measured. The speed
 * messages rest on the pace that ReaderDiagnosis gives, and on the USB link, which decides whether
 * the connection or the device is named as the cause.
 */
#include "Workflow/DeviceVerdict.h"

#include "Workflow/ReaderDiagnosis.h"

namespace {

using namespace DeviceTest;
using ReaderDiagnosis::Pace;

constexpr double megabytesOfEstimate = 100'000;  // "100 GB"
constexpr double nearlyFull = 0.9;

LText speedText(double speed) {
    // One decimal below 10, none from there on: 9.46 becomes “9,5” in German and “9.5” in English,
    // 87.4 becomes “87” in both.
    const QString number = QString::number(speed, 'f', speed < 10 ? 1 : 0);
    return {QString(number).replace(u'.', u','), number};
}

QList<LText> failuresOf(const Outcome& outcome, Kind kind) {
    QList<LText> failures;
    if (outcome.stalled)
        failures << text(
            "Antwortet nicht. Abstecken, anderes Kabel oder anderen Anschluss nehmen und noch einmal testen.",
            "Does not answer. Unplug it, use another cable or port and test again.");
    if (outcome.vanished)
        failures << text(
            "Die Verbindung ist während des Tests abgebrochen. Meist Kabel oder Stecker: anderes Kabel nehmen und noch einmal testen.",
            "The connection dropped during the test. Usually the cable or plug: use another cable and test again.");
    if (outcome.wrongData)
        failures << text(
            "Die Platte hat andere Daten zurückgegeben, als geschrieben wurden. Nicht darauf sichern. Anderes Kabel probieren und noch einmal testen.",
            "The drive returned different data than was written. Do not back up to it. Try another cable and test again.");
    // When the connection dropped, read and write errors are its consequence, so they are not
    // listed as a second fault.
    if (outcome.errors == 0 || outcome.vanished) return failures;
    if (kind == Kind::drive)
        failures << text(
            "%1 Lese- oder Schreibfehler. Anderes Kabel probieren und nicht auf diese Platte sichern, solange der Fehler bleibt.",
            "%1 read or write errors. Try another cable and do not back up to this drive while the error remains.",
            outcome.errors);
    else
        failures << ReaderDiagnosis::cardErrors(outcome.errors);
    return failures;
}

// What is to be said of the speed of reading or writing, if anything.
std::optional<LText> speedWarning(const LText& action, double speed, const std::optional<double>& usual,
                                  const Outcome& outcome, Kind kind, bool builtInSlot) {
    const bool isDrive = kind == Kind::drive;
    // Compares with the device's usual speed if there is one. The message for slowerThanUsual
    // dereferences usual, so paceOf must not give that pace without it.
    const Pace pace = ReaderDiagnosis::paceOf(speed, usual);
    if (pace == Pace::fine) return std::nullopt;
    if (pace == Pace::slowerThanUsual)
        return text("%1 %2 MB/s statt sonst %3 MB/s. Kabel, Hub oder %4 prüfen.",
                    "%1 %2 MB/s instead of the usual %3 MB/s. Check cable, hub or %4.", action,
                    speedText(speed), QString::number(*usual, 'f', 0),
                    isDrive ? text("Platte", "drive") : text("Karte", "card"));
    // warningsOf has already named USB 2 as the cause, and a second message about the speed would
    // repeat it.
    if (outcome.link && outcome.link->isUSB2()) return std::nullopt;  // said already
    // Nothing is known of the link, so the connection is suspected first. A built-in slot has no
    // cable or hub to blame and goes on to the last message.
    if (!outcome.link && !builtInSlot)
        return text(
            "%1 nur %2 MB/s, so langsam wie USB 2. Meist Kabel, Hub oder falscher Anschluss: direkt an den Mac, anderes Kabel.",
            "%1 only %2 MB/s, as slow as USB 2. Usually the cable, a hub or the wrong port: straight into the Mac, another cable.",
            action, speedText(speed));
    // Reached with a link that is not USB 2, or with a built-in slot. That leaves the device
    // itself as the cause.
    return text("%1 nur %2 MB/s, obwohl der Anschluss schnell genug ist. Langsam ist also %3.",
                "%1 only %2 MB/s although the connection is fast enough. So the %3 is slow.", action,
                speedText(speed),
                isDrive ? text("die Platte selbst", "drive itself")
                        : text("die Karte oder der Leser", "card or reader"));
}

QList<LText> slowCopies(double speed, const Outcome& outcome) {
    // At 40 MB/s, 100,000 MB take 2,500 seconds, shown as “42 min”. At 10 MB/s it is 167 minutes,
    // and from 120 on hours are shown, here “3 h”. The speed must be above zero, which
    // measuredSpeed sees to.
    const qint64 minutes = std::llround(megabytesOfEstimate / speed / 60);
    const QString time =
        minutes < 120 ? u"%1 min"_s.arg(minutes) : u"%1 h"_s.arg(std::llround(double(minutes) / 60));
    QList<LText> messages{text(
        "Diese Platte bremst jede Kopie: 100 GB dauern so etwa %1. Direkt nach dem Anstecken sind manche Platten kurz langsam. Zwei Minuten warten, noch einmal testen und sonst eine andere Platte nehmen.",
        "This drive slows down every copy: 100 GB take about %1 like this. Some drives are slow for a moment right after plugging in. Wait two minutes, test again, and otherwise use another drive.",
        time)};
    // An unknown fill level counts as 0 and adds nothing. The cast cuts off decimals, so 0.957 is
    // shown as 95 %, and a drive is never called fuller than it is.
    if (outcome.used.value_or(0) > nearlyFull)
        messages << text("Sie ist zu %1 % voll. Fast volle Platten schreiben oft langsamer.",
                         "It is %1 % full. Nearly full drives often write more slowly.",
                         qint64(*outcome.used * 100));
    return messages;
}

QList<LText> warningsOf(const Outcome& outcome, Kind kind, bool builtInSlot) {
    QList<LText> warnings;
    // These are errors from earlier tests and copies, so they warn about the reader even if this
    // test went well.
    if (kind == Kind::card)
        if (const auto warning = ReaderDiagnosis::readerErrors(outcome.previousErrors)) warnings << *warning;
    if (outcome.link && outcome.link->isUSB2())
        warnings
            << (outcome.link->supportsUSB3
                    ? text(
                          "Läuft nur mit USB 2, obwohl das Gerät USB 3 kann. Meist Kabel, Hub oder Anschluss: anderes Kabel, direkt an den Mac.",
                          "Runs at USB 2 only although the device supports USB 3. Usually the cable, hub or port: use another cable, straight into the Mac.")
                    : text(
                          "Ist nur mit USB 2 verbunden. Entweder kann das Gerät nicht mehr, oder Kabel, Hub oder Anschluss bremsen.",
                          "Is connected at USB 2 only. Either the device cannot do more, or the cable, hub or port slows it down."));
    const auto judgeSpeed = [&](const LText& action, const std::optional<double>& speed,
                                const std::optional<double>& usual) {
        // No speed means too little data, which is no warning. If nothing else is found and
        // reading is what lacks a speed, judge reports it as not measured.
        if (!speed) return;
        if (const auto warning = speedWarning(action, *speed, usual, outcome, kind, builtInSlot))
            warnings << *warning;
    };
    const auto writing = outcome.writeMBps();
    judgeSpeed(text("Lesen", "Reading"), outcome.readMBps(), outcome.usualRead);
    judgeSpeed(text("Schreiben", "Writing"), writing, outcome.usualWrite);
    // Judged without the usual speed, so that a drive that has always been slow is told as well.
    // It also applies where speedWarning kept quiet because of USB 2, since the length of a copy
    // is worth knowing in any case.
    if (kind == Kind::drive && writing && ReaderDiagnosis::paceOf(*writing, {}) == Pace::likeUSB2)
        warnings << slowCopies(*writing, outcome);
    return warnings;
}

LText whyNotMeasured(const Outcome& outcome, Kind kind) {
    // Comes first because more data would not help here, while the other two reasons are about too
    // little of it.
    if (outcome.fromMemory)
        return text(
            "Wie schnell das Lesen ist, lässt sich hier nicht messen: Das System liest dieses Gerät über seinen Speicher.",
            "How fast reading is cannot be measured here: the system reads this device through its memory.");
    if (kind == Kind::drive)
        return text(
            "Zu wenig Daten zum Lesen. Ist die Platte ein Ziel des Projekts, testet Vasterline sie mit einer eigenen Testdatei.",
            "Not enough data to read. If the drive is a destination of the project, Vasterline tests it with a file of its own.");
    return text("Zu wenig Daten auf der Karte, um die Geschwindigkeit zu messen.",
                "Not enough data on the card to measure the speed.");
}

}  // namespace

DeviceTest::Judgement DeviceTest::judge(const Outcome& outcome, Kind kind, bool builtInSlot) {
    const QList<LText> failures = failuresOf(outcome, kind);
    const QList<LText> warnings = warningsOf(outcome, kind, builtInSlot);
    // Failures stand before the warnings in the list, so the most serious message is read first.
    if (!failures.isEmpty()) return {Verdict::failed, failures + warnings};
    if (!warnings.isEmpty()) return {Verdict::warning, warnings};
    // A writing speed alone is not enough for ok: without a reading speed the verdict is
    // notMeasured, along with the reason.
    if (outcome.readMBps()) return {Verdict::ok, {}};
    return {Verdict::notMeasured, {whyNotMeasured(outcome, kind)}};
}
