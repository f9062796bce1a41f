/*
 * Builds what the report pages share: the document around a body, the escaping, the written forms
 * of days, times, durations and rates, and the table of issues. page() puts the style sheet into
 * the document and takes the body as finished HTML, so whoever builds the body has to use esc() on
 * its values. The table sorts issues by severity and folds a long run of one code into a single
 * row; the helpers at the top make its cells.
 */
#include "Reports/ReportHTML.h"

#include <cmath>

#include "Cards/ShootDay.h"
#include "Reports/PageParts.h"
#include "Support/DateText.h"

namespace {

// 794 pixels are the width of A4 paper.
const QString style =
    uR"(:root { --ink:#1b1b22; --muted:#6b6b78; --line:#dcdce3; --ok:#1f8a4c; --warn:#a86a00; --err:#c62828; --info:#2f5bd3; --accent:#5b5bd6; }
* { box-sizing: border-box; }
body { font: 10.5pt -apple-system, "SF Pro Text", "Helvetica Neue", sans-serif; color: var(--ink); margin: 0; padding: 28px 32px; width: 794px; background: #fff; }
h1 { font-size: 18pt; margin: 0 0 2px; } h2 { font-size: 12.5pt; margin: 22px 0 8px; border-bottom: 1px solid var(--line); padding-bottom: 4px; }
.muted { color: var(--muted); } .mono { font-family: "SF Mono", Menlo, monospace; font-size: 9pt; }
header { display: flex; justify-content: space-between; align-items: flex-start; gap: 16px; }
header img { max-height: 48px; max-width: 160px; }
.badge { display: inline-block; padding: 3px 10px; border-radius: 12px; font-weight: 600; font-size: 10pt; border: 1.5px solid currentColor; }
.note { color: #8a5a00; font-weight: 600; }
.ok { color: var(--ok); } .warn { color: var(--warn); } .err { color: var(--err); } .info { color: var(--info); }
table { border-collapse: collapse; width: 100%; } td, th { text-align: left; padding: 4px 6px; vertical-align: top; border-bottom: 1px solid var(--line); }
th { font-size: 8.5pt; text-transform: uppercase; letter-spacing: .03em; color: var(--muted); font-weight: 600; }
.kv td:first-child { color: var(--muted); width: 34%; }
.grid { display: grid; grid-template-columns: 1fr 1fr; gap: 0 24px; }
.clip img { width: 120px; border-radius: 3px; display: block; }
.nostill { width: 120px; height: 68px; border-radius: 3px; background: #ececf1; color: var(--muted); font-size: 8pt; display: flex; align-items: center; justify-content: center; }
.clips td { font-size: 9pt; } .small { font-size: 8.5pt; }
.stills { display: flex; gap: 10px; flex-wrap: wrap; } .stills figure { margin: 0; width: 170px; } .stills img { width: 170px; border-radius: 3px; }
.stills figcaption { font-size: 8pt; }
footer { margin-top: 24px; font-size: 8pt; color: var(--muted); }
.avoid-break { break-inside: avoid; }
@media print { body { padding-bottom: 0; } })"_s;  // alone, it would take another sheet

// Stands for a missing value, in the cells here as well as in fmtDate() and fmtDuration().
const QString nothing = u"–"_s;

constexpr qsizetype mostAlike = 20;  // problems of one kind that have a row each

QString severityCell(Severity severity, ReportLanguage language) {
    const auto cell = [&](const QString& style, const LText& label) {
        return u"<td class=\""_s + style + u"\">"_s + label.text(language) + u"</td>"_s;
    };
    switch (severity) {
        case Severity::error:
            return cell(u"err"_s, {u"Fehler"_s, u"Error"_s});
        case Severity::warning:
            return cell(u"warn"_s, {u"Warnung"_s, u"Warning"_s});
        case Severity::info:
            break;
    }
    return cell(u"info"_s, {u"Hinweis"_s, u"Note"_s});
}

// A name comes before requiresAck: an acknowledged issue shows who and when, one that still waits
// shows that it is open, and one that needs no answer shows a dash.
QString acknowledgement(const Issue& issue, ReportLanguage language) {
    if (issue.acknowledgedBy)
        return ReportHTML::esc(*issue.acknowledgedBy) + u", "_s +
               ReportHTML::fmtDate(issue.acknowledgedAt, language, true);
    return issue.requiresAck ? LText{u"offen"_s, u"open"_s}.text(language) : nothing;
}

// The class avoid-break keeps a row whole on one sheet. The path, if there is one, goes below the
// message in the same cell.
QString issueRow(const Issue& issue, ReportLanguage language) {
    QString row = u"<tr class=\"avoid-break\">"_s + severityCell(issue.severity, language) + u"<td>"_s +
                  ReportHTML::esc(issue.message.text(language));
    if (issue.path) row += u"<br>"_s + PageParts::mark(u"mono muted"_s, ReportHTML::esc(*issue.path));
    return row + u"</td><td class=\"small\">"_s + acknowledgement(issue, language) + u"</td></tr>"_s;
}

// Fills the three columns with the severity and one cell across the other two. It has no
// avoid-break, as its list of paths can be longer than a sheet.
QString furtherRow(Severity severity, const QStringList& paths, ReportLanguage language) {
    const LText title = text(u"%1 weitere Dateien:"_s, u"%1 more files:"_s, paths.size());
    return u"<tr>"_s + severityCell(severity, language) + u"<td colspan=\"2\">"_s + title.text(language) +
           u"<br>"_s + PageParts::mark(u"mono muted"_s, ReportHTML::esc(paths.join(u", "_s))) +
           u"</td></tr>"_s;
}

}  // namespace

// Only the title is escaped here. A raw value in the body would be read as markup.
QString ReportHTML::page(const QString& title, ReportLanguage language, const QString& body) {
    return u"<!DOCTYPE html>\n<html lang=\""_s + rawValue(language) +
           u"\"><head><meta charset=\"utf-8\"><title>"_s + esc(title) +
           u"</title>\n<meta name=\"generator\" content=\"Vasterline\"><style>"_s + style +
           u"</style></head>\n<body>"_s + body + u"</body></html>"_s;
}

QString ReportHTML::esc(const QString& text) {
    QString escaped;
    escaped.reserve(text.size());
    // One pass over the UTF-16 units, so an ampersand that was just added is not escaped again.
    // Both halves of a surrogate pair go through default unchanged.
    for (const QChar c : text) {
        switch (c.unicode()) {
            case u'&':
                escaped += u"&amp;"_s;
                break;
            case u'<':
                escaped += u"&lt;"_s;
                break;
            case u'>':
                escaped += u"&gt;"_s;
                break;
            case u'"':
                escaped += u"&quot;"_s;
                break;
            case u'\'':
                escaped += u"&#39;"_s;
                break;
            default:
                escaped += c;
        }
    }
    return escaped;
}

QString ReportHTML::fmtDay(const QString& day, ReportLanguage language) {
    const QString date = ShootDay::dayString(ShootDay::date(day));
    if (language == ReportLanguage::en) return date;
    // 2024-05-07 gives 2024, 05 and 07 and becomes 07.05.2024. The indexes rely on dayString()
    // giving three parts with dashes between them.
    const QStringList parts = date.split(u'-');
    return parts[2] + u'.' + parts[1] + u'.' + parts[0];
}

QString ReportHTML::fmtDate(const std::optional<Date>& date, ReportLanguage language, bool time) {
    if (!date) return nothing;
    // With the time, five past nine on 7 May 2024 is 07.05.2024 09:05:00 in a German report and
    // 2024-05-07 09:05:00 in any other.
    const QString pattern = language == ReportLanguage::de ? u"dd.MM.yyyy"_s : u"yyyy-MM-dd"_s;
    return DateText::local(*date, time ? pattern + u" HH:mm:ss"_s : pattern);
}

QString ReportHTML::fmtDuration(const std::optional<double>& seconds) {
    constexpr double longest = 1e15;
    if (!seconds || !std::isfinite(*seconds)) return nothing;
    // llround() has no defined result for what does not fit into its type, so the value is clamped
    // first. The limit of 1e15 lies well within 64 bits.
    const qint64 all = std::llround(std::clamp(*seconds, -longest, longest));
    // 3723.4 seconds round to 3723, which is 1 hour, 3723 / 60 % 60 = 2 minutes and 3 seconds:
    // 1:02:03. Hours go on beyond 24.
    return QString::asprintf("%lld:%02lld:%02lld", all / 3600, all / 60 % 60, all % 60);
}

QString ReportHTML::fmtRate(double fps) {
    // Six significant digits: 24000/1001 becomes 23.976, and 25 stays 25 without zeros behind it.
    return QString::number(fps, 'g', 6);
}

QString ReportHTML::issuesTable(const QList<Issue>& issues, ReportLanguage language) {
    if (issues.isEmpty()) {
        const LText none{u"Keine Fehler oder Warnungen"_s, u"No errors or warnings"_s};
        return u"<p class=\"ok\">✓ "_s + none.text(language) + u"</p>"_s;
    }
    QList<Issue> sorted = issues;
    // Stable, so that issues of equal severity keep the order in which they were given.
    std::stable_sort(sorted.begin(), sorted.end(),
                     [](const Issue& a, const Issue& b) { return a.severity > b.severity; });
    const bool isGerman = language == ReportLanguage::de;
    QString table =
        u"<table>"_s + PageParts::columns(isGerman ? QStringList{u"Art"_s, u"Meldung"_s, u"Bestätigt"_s}
                                                   : QStringList{u"Type"_s, u"Message"_s, u"Acknowledged"_s});
    // A card that was pulled has an error for each of its files. Hundreds of pages would hide all else.
    struct Further {
        Severity severity;
        qsizetype place;  // among the rows
        QStringList paths;
    };
    QStringList rows;
    QMap<QString, qsizetype> shown;  // by code
    QMap<QString, Further> further;
    for (const Issue& issue : std::as_const(sorted)) {
        // Only an issue that names a file and needs no acknowledgement can be folded. Any other
        // has its own row and, as the counter is not reached for it, uses up none of the twenty.
        const bool isOfMany = issue.path && !issue.requiresAck;
        if (!isOfMany || ++shown[issue.code] <= mostAlike) {
            rows << issueRow(issue, language);
            continue;
        }
        if (!further.contains(issue.code)) {
            // The 21st of a code reserves an empty row here, which is filled after the loop, when
            // the number of its files is known. Of 25 with one code, 20 have their own rows and
            // one row lists the other 5.
            further[issue.code] = {issue.severity, rows.size(), {}};
            rows << QString();
        }
        // Only the path is kept. The messages of folded issues do not appear.
        further[issue.code].paths << *issue.path;
    }
    for (const Further& each : std::as_const(further))
        rows[each.place] = furtherRow(each.severity, each.paths, language);
    return table + rows.join(QString()) + u"</table>"_s;
}
