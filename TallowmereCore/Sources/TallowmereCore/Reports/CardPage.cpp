/*
 * Writes the HTML page that reports on the backup of one card. ReportHTML::card() wraps the report
 * in a CardPage, whose body() joins the sections in reading order. Each section is built by a
 * const method that returns a piece of HTML and changes nothing, so the order matters for the page
 * only. Wording is chosen between German and English by say(), and the small building blocks such
 * as rows, badges and marks come from PageParts. Text is escaped where a piece is put together,
 * because those blocks also receive finished markup.
 */
#include "Reports/PageParts.h"
#include "Support/ByteFormat.h"
#include "Support/Numbers.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/TMError.h"
#include "Support/Text.h"

using namespace PageParts;
using namespace ReportHTML;

namespace {

// Limit given to readFile for one picture of a comparison. The pictures in the clip list are
// already in the report as bytes and don't go through it.
constexpr qint64 largestStill = 20'000'000;
// Stands for a missing value. It holds no character that HTML treats specially, so it may be
// inserted with or without esc().
const QString nothing = u"–"_s;

// Builds the body of one report, section after section.
class CardPage {
public:
    explicit CardPage(const CardReport& report) : report(report), language(report.language) {}

    // notes() and comparisons() return an empty string when they have nothing to show, so their
    // headings disappear too. The destinations and the clip list keep heading and table even
    // without rows.
    QString body() const {
        return header() + verdict() + u"<div class=\"grid\"><div>"_s + card() + u"</div><div>"_s + data() +
               u"</div></div>"_s + notes() + destinations() +
               heading(say(u"Fehler und Warnungen"_s, u"Errors and warnings"_s)) +
               issuesTable(report.issues, language) + comparisons() + clips() +
               footer(report.generatedAt, language);
    }

    // Plain text, with the roll unescaped; header() escapes the whole.
    QString title() const { return say(u"Kartenbericht"_s, u"Card report"_s) + u' ' + report.roll; }

private:
    // German comes first in the arguments, and is also the choice for any language other than
    // English.
    QString say(const QString& de, const QString& en) const {
        return language == ReportLanguage::en ? en : de;
    }

    QString header() const {
        // The parts are escaped one by one before they are joined. An empty production is left
        // out, so no separator stands without text between, as in "Project · Shoot day 3 · date".
        QStringList line{esc(report.project)};
        if (!report.production.isEmpty()) line << esc(report.production);
        line << say(u"Drehtag"_s, u"Shoot day"_s) + u' ' + QString::number(report.dayNumber)
             << fmtDay(report.day, language);
        QString html = u"<header><div><h1>"_s + esc(title()) + u"</h1><div class=\"muted\">"_s +
                       line.join(u" · "_s) + u"</div></div>"_s;
        // The logo is embedded in the page as Base64, so the report stays complete when it is
        // moved without other files.
        if (report.logoPNG)
            html += u"<img alt=\"Logo\" src=\"data:image/png;base64,"_s +
                    QString::fromLatin1(report.logoPNG->toBase64()) + u"\">"_s;
        return html + u"</header>"_s;
    }

    QString verdict() const {
        // Asked before the status and decides alone: only this flag gives the permission to
        // format. A card with the status verified but without the flag ends at the warning below.
        if (report.safeToFormat)
            return badge(u"ok"_s, say(u"✓ Zwei geprüfte Kopien, Karte darf formatiert werden"_s,
                                      u"✓ Two verified copies, card may be formatted"_s));
        switch (report.status) {
            case CardStatus::failed:
                return badge(u"err"_s, say(u"✕ Fehler, Karte nicht formatieren"_s,
                                           u"✕ Error, do not format the card"_s));
            case CardStatus::copying:
                return badge(u"info"_s, say(u"… läuft"_s, u"… in progress"_s));
            // Both leave the switch for the warning after it. With no default case, the compiler
            // can point out a status that is added later and not handled here.
            case CardStatus::verified:
            case CardStatus::partial:
                break;
        }
        return badge(u"warn"_s, say(u"! Kopiert, aber noch nicht formatierbar"_s,
                                    u"! Copied, but not yet safe to format"_s));
    }

    QString card() const {
        // The two words must match those that lockOf() in CardReport.cpp writes. An absent status
        // equals neither and reads "not locked", whereas "unlocked" is for a card with an
        // unlocking time on record.
        const QString lock = report.lockStatus == u"locked"_s     ? say(u"gesperrt"_s, u"locked"_s)
                             : report.lockStatus == u"unlocked"_s ? say(u"entsperrt"_s, u"unlocked"_s)
                                                                  : say(u"nicht gesperrt"_s, u"not locked"_s);
        // The joined text is empty if there are no profiles, and the row then shows the dash.
        const QString profiles = report.colorProfiles.join(u", "_s);
        return heading(say(u"Karte"_s, u"Card"_s)) + u"<table class=\"kv\">"_s +
               row(say(u"Karte"_s, u"Card"_s), esc(report.cardName)) +
               row(say(u"Rolle"_s, u"Roll"_s), esc(report.roll)) +
               row(say(u"Kamera"_s, u"Camera"_s), esc(report.cameraName)) +
               row(say(u"Kameratyp"_s, u"Camera model"_s), esc(report.model.value_or(nothing))) +
               row(say(u"Seriennummer"_s, u"Serial number"_s), esc(report.serial.value_or(nothing))) +
               row(say(u"Farbprofil"_s, u"Colour profile"_s), esc(profiles.isEmpty() ? nothing : profiles)) +
               row(say(u"Sperre"_s, u"Lock"_s), lock) + u"</table>"_s;
    }

    QString data() const {
        QStringList algorithms;
        for (const HashAlgorithm algorithm : report.algorithms) algorithms << rawValue(algorithm).toUpper();
        // Gives "start – end (details)" for copying and verifying alike. Only the copy adds a
        // speed to its details.
        const auto period = [&](const std::optional<Date>& start, const std::optional<Date>& end,
                                const QString& details) {
            return fmtDate(start, language, true) + u" – "_s + fmtDate(end, language, true) + u" ("_s +
                   details + u')';
        };
        return heading(say(u"Daten"_s, u"Data"_s)) + u"<table class=\"kv\">"_s +
               row(say(u"Datenmenge"_s, u"Data"_s), esc(ByteFormat::string(report.totalBytes))) +
               row(say(u"Dateien"_s, u"Files"_s), QString::number(report.fileCount)) +
               row(u"Clips"_s, QString::number(report.clipCount)) +
               row(say(u"Gesamtlaufzeit"_s, u"Total duration"_s), duration()) +
               row(say(u"Kopie"_s, u"Copy"_s), period(report.copyStarted, report.copyEnded,
                                                      fmtDuration(report.copySeconds()) + u", "_s +
                                                          speed(report.copySpeed().value_or(0)))) +
               row(say(u"Verifizierung"_s, u"Verification"_s),
                   period(report.verifyStarted, report.verifyEnded, fmtDuration(report.verifySeconds()))) +
               row(say(u"Prüfsummen"_s, u"Checksums"_s), esc(algorithms.join(u", "_s))) +
               row(say(u"Zweites Lesen der Karte"_s, u"Second read of the card"_s),
                   report.secondRead ? say(u"ja"_s, u"yes"_s) : say(u"nein"_s, u"no"_s)) +
               u"</table>"_s;
    }

    // Of clips that nobody looked at, or could, nothing is known. A broken one has no length.
    QString duration() const {
        // CardReport::build() sets clipCount to the larger of the recorded count and the number of
        // clips described. With 12 recorded and 10 described, two lengths are missing, and the sum
        // of the other ten would pass for the whole; so no total is given.
        const bool isKnown = report.clips.size() >= report.clipCount &&
                             std::ranges::all_of(report.clips, [](const CardReport::Clip& clip) {
                                 // Tests whether a length is there, not its value, so a length of
                                 // 0 counts as known.
                                 return clip.meta.durationSeconds ||
                                        (clip.test && clip.test->status == ClipTestStatus::defective);
                             });
        return fmtDuration(isKnown ? std::optional(report.totalDurationSeconds) : std::nullopt);
    }

    // In decimal megabytes without places: 450,000,000 bytes per second becomes "450 MB/s". Zero
    // stands for an unknown speed, which is what data() passes when copySpeed() has no value, and
    // gives the dash.
    static QString speed(double bytesPerSecond) {
        return bytesPerSecond > 0 ? QString::number(bytesPerSecond / 1e6, 'f', 0) + u" MB/s"_s : nothing;
    }

    QString notes() const {
        if (report.dit.isEmpty() && report.notes.isEmpty()) return {};
        QString html = heading(say(u"Notizen"_s, u"Notes"_s)) + u"<p>"_s;
        if (!report.dit.isEmpty()) html += u"DIT: "_s + esc(report.dit) + u"<br>"_s;
        // Escaping has to come before the line breaks are replaced, or the inserted tags would be
        // shown as text.
        return html + esc(report.notes).replace(u'\n', u"<br>"_s) + u"</p>"_s;
    }

    QString destinations() const {
        QString html = heading(say(u"Ziele"_s, u"Destinations"_s)) + u"<table>"_s +
                       columns({say(u"Platte"_s, u"Drive"_s), say(u"Pfad"_s, u"Path"_s),
                                say(u"Geprüft"_s, u"Verified"_s), say(u"Tempo"_s, u"Speed"_s),
                                say(u"Ergebnis"_s, u"Result"_s)});
        for (const CardReport::Destination& drive : report.destinations) {
            // The cell with the path stays open here, so that the name of the hash list can follow
            // on a second line in it.
            html += u"<tr class=\"avoid-break\"><td>"_s + esc(drive.volumeName) +
                    u"</td><td class=\"mono\">"_s + esc(drive.path);
            if (drive.mhlFile)
                html += u"<br>"_s + mark(u"muted"_s, u"MHL: "_s + esc(Paths::name(*drive.mhlFile)));
            // arg() works on this short literal alone, before it is joined to the rest. A "%1" in
            // a volume name or path is therefore left as it is. 118 verified of 120 files reads
            // "118/120".
            html += u"</td><td>%1/%2</td><td>"_s.arg(drive.verifiedFiles).arg(drive.totalFiles) +
                    speed(drive.averageSpeed) + u"</td><td>"_s + result(drive) + u"</td></tr>"_s;
        }
        return html + u"</table>"_s;
    }

    QString result(const CardReport::Destination& drive) const {
        // Must be asked first: destination() never sets `ok` for a drive that is offline, so it
        // would otherwise be reported by its number of errors.
        if (drive.offline) return mark(u"err"_s, say(u"✕ getrennt"_s, u"✕ disconnected"_s));
        if (drive.ok) return mark(u"ok"_s, u"✓ "_s + say(u"in Ordnung"_s, u"OK"_s));
        return mark(u"err"_s, u"✕ %1 "_s.arg(drive.failedFiles) + say(u"Fehler"_s, u"errors"_s));
    }

    QString comparisons() const {
        if (report.stillComparisons.isEmpty()) return {};
        QString html =
            heading(say(u"Bildvergleich Karte und Kopien"_s, u"Image comparison card and copies"_s));
        for (const StillComparison& comparison : report.stillComparisons) {
            html += u"<div class=\"avoid-break\"><p>"_s;
            // Only the first and the last frame get a label of their own. With any other position
            // the line begins with the name of the clip.
            if (comparison.position == u"first"_s)
                html +=
                    u"<b>"_s + say(u"Erstes Bild der Karte"_s, u"First frame of the card"_s) + u"</b> · "_s;
            if (comparison.position == u"last"_s)
                html +=
                    u"<b>"_s + say(u"Letztes Bild der Karte"_s, u"Last frame of the card"_s) + u"</b> · "_s;
            html += u"<b>"_s + esc(comparison.clip) + u"</b> – "_s + match(comparison) +
                    u"</p><div class=\"stills\">"_s;
            // The key under which the card's picture was stored, which can be in the other
            // language. The caption below is always in the language of this report.
            const QString card = cardLabel(comparison);
            for (const QString& label : labels(comparison, card))
                html += figure(comparison, label, label == card ? say(u"Karte"_s, u"Card"_s) : label);
            html += u"</div></div>"_s;
        }
        return html;
    }

    // Without a match, the checksums tell two cases apart: if there are some, pictures were read
    // and differ; if there are none, there was nothing to compare, which is no error.
    QString match(const StillComparison& comparison) const {
        if (comparison.match)
            return mark(u"ok"_s, u"✓ "_s + say(u"Pixel identisch"_s, u"pixels identical"_s));
        if (!comparison.checksums.isEmpty())
            return mark(u"err"_s, u"✕ "_s + say(u"Pixel unterschiedlich"_s, u"pixels differ"_s));
        return mark(u"muted"_s, say(u"kein Bild zum Vergleichen"_s, u"no picture to compare"_s));
    }

    // What the card was called when it was compared: the language of the reports may have changed since.
    QString cardLabel(const StillComparison& comparison) const {
        const QString now = say(u"Karte"_s, u"Card"_s);
        // In an English report whose stills were stored under "Karte", `now` is "Card" and isn't
        // found, so "Karte" is returned. If neither word is a key, no label equals the result, and
        // labels() sorts purely by name.
        return comparison.stills.contains(now) ? now : now == u"Card"_s ? u"Karte"_s : u"Card"_s;
    }

    // The card comes first.
    static QStringList labels(const StillComparison& comparison, const QString& card) {
        QStringList labels = comparison.stills.keys();
        std::sort(labels.begin(), labels.end(), [&](const QString& a, const QString& b) {
            // Decides only when exactly one of the two is the card. Two equal labels fall through
            // to the comparison by name, which keeps the order strict, as std::sort demands.
            // "Alpha", "Card" and "Beta" become "Card", "Alpha", "Beta".
            if ((a == card) != (b == card)) return a == card;
            return Text::precedes(a, b);
        });
        return labels;
    }

    static QString figure(const StillComparison& comparison, const QString& label, const QString& caption) {
        QByteArray still;
        try {
            // The comparison holds paths, not pictures, so the files have to be there still when
            // the page is built. One that can't be read doesn't stop the report.
            still = readFile(comparison.stills.value(label), largestStill);
        } catch (const TMError&) {  // then the frame stays empty above its checksum
        }
        // Only the first 16 characters of the checksum are shown, to fit below the picture;
        // match() gives the verdict and doesn't depend on them. A label without a checksum gets
        // the dash.
        return u"<figure>"_s + image(still, caption) + u"<figcaption>"_s + esc(caption) + u"<br>"_s +
               mark(u"mono"_s, esc(comparison.checksums.value(label, nothing).left(16))) +
               u"</figcaption></figure>"_s;
    }

    QString clips() const {
        QString html = heading(say(u"Clipliste"_s, u"Clip list"_s)) + u"<table class=\"clips\">"_s +
                       columns({QString(), u"Clip"_s, u"Format"_s, u"Timecode"_s,
                                say(u"Dauer"_s, u"Duration"_s), u"Test"_s});
        // Built once and used for every clip without a picture, so that its row keeps a box in the
        // first column.
        const QString noStill =
            u"<div class=\"nostill\">"_s + say(u"kein Bild"_s, u"no picture"_s) + u"</div>"_s;
        for (const CardReport::Clip& clip : report.clips) {
            html += u"<tr class=\"clip avoid-break\"><td>"_s;
            html += clip.stillJPEG ? image(*clip.stillJPEG) : noStill;
            html += u"</td><td>"_s + name(clip) + u"</td><td class=\"small\">"_s + format(clip.meta) +
                    u"</td><td class=\"mono\">"_s + timecode(clip.meta) + u"</td><td>"_s +
                    fmtDuration(clip.meta.durationSeconds) + u"</td><td>"_s + test(clip.test) +
                    u"</td></tr>"_s;
        }
        return html + u"</table>"_s;
    }

    QString name(const CardReport::Clip& clip) const {
        QString details = esc(ByteFormat::string(clip.size));
        const QString camera = settings(clip.meta);
        // settings() returns plain text and is escaped here. format() differs: it returns markup
        // with its parts already escaped.
        if (!camera.isEmpty()) details += u"<br>"_s + esc(camera);
        // `details` contains a line break tag by now, so it goes into mark() as it is; escaping it
        // again would show the tag.
        QString html = u"<b>"_s + esc(clip.meta.name) + u"</b><br>"_s + mark(u"small muted"_s, details);
        if (clip.hash) html += u"<br>"_s + mark(u"mono muted"_s, esc(*clip.hash));
        if (clip.note) html += u"<br>"_s + mark(u"note"_s, esc(clip.note->line(language)));
        return html;
    }

    // Missing values leave no gap, as only those present are joined. A white balance that reads as
    // a number gets a unit, "5600" becoming "5600K", while a word is kept unchanged.
    static QString settings(const ClipMetadata& meta) {
        QStringList parts;
        if (meta.lens) parts << *meta.lens;
        if (meta.iso) parts << u"ISO "_s + *meta.iso;
        // Cameras also write "Daylight".
        if (meta.whiteBalance)
            parts << (Numbers::real(*meta.whiteBalance) ? *meta.whiteBalance + u'K' : *meta.whiteBalance);
        if (meta.shutter) parts << *meta.shutter;
        return parts.join(u" · "_s);
    }

    static QString format(const ClipMetadata& meta) {
        QStringList parts;
        if (meta.codec) parts << esc(*meta.codec);
        // Needs both sides; a width without a height is left out rather than shown by half.
        if (meta.width && meta.height) parts << u"%1×%2"_s.arg(*meta.width).arg(*meta.height);
        if (meta.fps) parts << fmtRate(*meta.fps) + u" fps"_s;
        if (meta.colorProfile) parts << esc(*meta.colorProfile);
        return parts.join(u"<br>"_s);
    }

    QString timecode(const ClipMetadata& meta) const {
        // The timecode of the file always has the first line, as a dash if there is none, so the
        // one from the sound below can't be mistaken for it. That reads, for example, "LTC
        // 10:00:00:00 (ch 2)".
        QString html = meta.fileTimecode ? meta.fileTimecode->description() : nothing;
        if (!meta.audioTimecode) return html;
        QString sound = u"LTC "_s + meta.audioTimecode->description();
        if (meta.audioTimecodeChannel)
            sound += u" (%1 %2)"_s.arg(say(u"Kanal"_s, u"ch"_s), QString::number(*meta.audioTimecodeChannel));
        return html + u"<br>"_s + mark(u"muted"_s, sound);
    }

    QString test(const std::optional<ClipTestResult>& test) const {
        // No result means that the clip wasn't tested and gives the dash. That differs from
        // untestable, which is a result.
        if (!test) return nothing;
        switch (test->status) {
            case ClipTestStatus::ok:
                return mark(u"ok"_s, u"✓ "_s + say(u"in Ordnung"_s, u"OK"_s));
            case ClipTestStatus::untestable:
                return mark(u"muted"_s, say(u"nicht testbar"_s, u"not testable"_s));
            case ClipTestStatus::defective:
                // Leaves the switch for the part below, which adds the reasons in the language of
                // the report.
                break;
        }
        QStringList reasons;
        for (const LText& reason : test->reasons) reasons << reason.text(language);
        return mark(u"err"_s, u"✕ "_s + say(u"defekt"_s, u"defective"_s)) + u"<br>"_s +
               mark(u"small"_s, esc(reasons.join(u"; "_s)));
    }

    // A reference, not a copy: the report must outlive this object. ReportHTML::card() keeps to
    // that, as its CardPage ends with the call.
    const CardReport& report;
    const ReportLanguage language;
};

}  // namespace

QString ReportHTML::card(const CardReport& report) {
    const CardPage content(report);
    return page(content.title(), report.language, content.body());
}
