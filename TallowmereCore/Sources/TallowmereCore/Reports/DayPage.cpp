/*
 * Turns a DayReport into one HTML page, in German or English. ReportHTML::day puts a DayPage over
 * the report, asks it for title and body and hands both to page. The body is strung together from
 * private methods that each return one section as text; they read the report and change nothing,
 * so only the order in body decides what stands where. Facts such as gaps, issues and safeToFormat
 * are taken as the report gives them, and isComplete combines them into the verdict below the
 * header.
 */
#include "Reports/PageParts.h"
#include "Support/ByteFormat.h"
#include "Support/IssueCode.h"

using namespace PageParts;
using namespace ReportHTML;

namespace {

// Builds the body of one report, section after section.
class DayPage {
public:
    explicit DayPage(const DayReport& report) : report(report), language(report.language) {}

    // The day plan, the missing rolls and the drives return an empty string when the report has
    // none, so their headings vanish with them. The card table and the heading of the issues stand
    // even on a day without cards or issues.
    QString body() const {
        return header() + verdict() + u"<p>%1 "_s.arg(report.cards.size()) + say(u"Karten"_s, u"cards"_s) +
               u" · "_s + esc(ByteFormat::string(report.totalBytes)) + u"</p>"_s + plan() + cards() +
               missingRolls() + drives() + heading(say(u"Fehler und Warnungen"_s, u"Errors and warnings"_s)) +
               issuesTable(report.issues, language) + footer(report.generatedAt, language);
    }

    QString title() const { return say(u"Tagesbericht"_s, u"Day report"_s) + u' ' + report.day; }

private:
    // Any language but English gets the German text.
    QString say(const QString& de, const QString& en) const {
        return language == ReportLanguage::en ? en : de;
    }

    QString header() const {
        // Production and DIT join the list only when they are filled in, so the line has no
        // separator with nothing beside it.
        QStringList line{esc(report.project)};
        if (!report.production.isEmpty()) line << esc(report.production);
        line << fmtDay(report.day, language);
        if (!report.dit.isEmpty()) line << u"DIT "_s + esc(report.dit);
        return u"<header><div><h1>"_s + say(u"Tagesbericht"_s, u"Day report"_s) + u" – "_s +
               say(u"Drehtag"_s, u"Shoot day"_s) + u" %1</h1><div class=\"muted\">"_s.arg(report.dayNumber) +
               line.join(u" · "_s) + u"</div></div></header>"_s;
    }

    QString verdict() const {
        if (isComplete())
            return badge(u"ok"_s,
                         say(u"✓ Alle Karten doppelt gesichert"_s, u"✓ All cards backed up twice"_s));
        return badge(u"warn"_s, say(u"! Nicht alles vollständig"_s, u"! Not everything is complete"_s));
    }

    // All conditions must hold together. The test for an empty list is needed because all_of is
    // true for no cards at all, and a day without any would get the ok badge. A day without a plan
    // has no planComplete and counts as fulfilled here.
    bool isComplete() const {
        const auto isSafe = [](const DayReport::CardLine& card) { return card.safeToFormat; };
        // What the check of the copies found tonight counts for more than what the cards' records say.
        const auto isDamage = [](const Issue& issue) {
            // Only errors count: a dayclose- warning stays in the list of issues but leaves the
            // verdict alone.
            return issue.severity == Severity::error && issue.isOf("dayclose-");
        };
        return !report.cards.isEmpty() && std::all_of(report.cards.begin(), report.cards.end(), isSafe) &&
               report.planComplete.value_or(true) && report.missingRolls.isEmpty() &&
               std::none_of(report.issues.begin(), report.issues.end(), isDamage);
    }

    QString plan() const {
        if (report.plan.isEmpty()) return {};
        QString html = heading(say(u"Tagesplan"_s, u"Day plan"_s)) + u"<table>"_s +
                       columns({say(u"Gerät"_s, u"Device"_s), say(u"Geplant"_s, u"Planned"_s),
                                say(u"Kopiert"_s, u"Copied"_s), say(u"Fehlt"_s, u"Missing"_s)});
        for (const DayReport::PlanLine& line : report.plan) {
            // `arg` fills its own literal before the pieces are joined, so a "%1" in a label or a
            // roll name stays as it is. Keep it that way when adding cells.
            html += u"<tr class=\"avoid-break\"><td>"_s + esc(line.label) +
                    u"</td><td>%1</td><td>"_s.arg(line.expected) + esc(line.copied.join(u", "_s));
            // A line with 2 cards missing ends in "✕ 2"; zero or less gets the tick.
            html += line.missing < 1 ? u"</td><td class=\"ok\">✓</td></tr>"_s
                                     : u"</td><td class=\"err\">✕ %1</td></tr>"_s.arg(line.missing);
        }
        return html + u"</table>"_s;
    }

    QString cards() const {
        QString html =
            heading(say(u"Karten"_s, u"Cards"_s)) + u"<table>"_s +
            columns({say(u"Rolle"_s, u"Roll"_s), say(u"Kamera"_s, u"Camera"_s), say(u"Daten"_s, u"Data"_s),
                     u"Clips"_s, say(u"Kopien"_s, u"Copies"_s), u"Status"_s});
        for (const DayReport::CardLine& card : report.cards) {
            html += u"<tr class=\"avoid-break\"><td><b>"_s + esc(card.roll) + u"</b><br>"_s +
                    mark(u"small muted"_s, esc(card.cardName)) + u"</td><td>"_s + esc(card.cameraName);
            if (card.model) html += u"<br>"_s + mark(u"small muted"_s, esc(*card.model));
            html += u"</td><td>"_s + esc(ByteFormat::string(card.totalBytes)) +
                    u"</td><td>%1</td><td>"_s.arg(card.clipCount) + esc(card.copies.join(u", "_s)) +
                    u"</td><td>"_s + status(card) + u"</td></tr>"_s;
        }
        return html + u"</table>"_s;
    }

    // The order matters: safeToFormat decides first, whatever the status says. A card that is
    // neither safe to format nor failed, such as one still copying, falls through to "do not
    // format".
    QString status(const DayReport::CardLine& card) const {
        if (card.safeToFormat) return mark(u"ok"_s, u"✓ "_s + say(u"formatierbar"_s, u"safe to format"_s));
        if (card.status == CardStatus::failed) return mark(u"err"_s, u"✕ "_s + say(u"Fehler"_s, u"error"_s));
        return mark(u"warn"_s, u"! "_s + say(u"nicht formatieren"_s, u"do not format"_s));
    }

    QString missingRolls() const {
        if (report.missingRolls.isEmpty()) return {};
        return u"<p class=\"err\">"_s + say(u"Fehlende Rollen"_s, u"Missing rolls"_s) + u": "_s +
               esc(report.missingRolls.join(u", "_s)) + u"</p>"_s;
    }

    QString drives() const {
        if (report.drives.isEmpty()) return {};
        QString html = heading(say(u"Platten und Lagerort"_s, u"Drives and storage location"_s)) +
                       u"<table class=\"kv\">"_s;
        // The map is sorted by key, so the rows come by drive name, and a drive without a location
        // shows a dash.
        for (auto drive = report.drives.begin(); drive != report.drives.end(); ++drive)
            html += row(drive.key(), drive->isEmpty() ? u"–"_s : esc(*drive));
        return html + u"</table><p class=\"small muted\">"_s +
               say(u"Platten getrennt transportieren und lagern."_s,
                   u"Transport and store the drives separately."_s) +
               u"</p>"_s;
    }

    // A reference, not a copy: the report must outlive this object. day() makes and drops it
    // within one call.
    const DayReport& report;
    const ReportLanguage language;
};

}  // namespace

QString ReportHTML::day(const DayReport& report) {
    const DayPage content(report);
    return page(content.title(), report.language, content.body());
}
