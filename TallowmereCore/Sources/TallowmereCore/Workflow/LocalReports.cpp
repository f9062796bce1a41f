/*
 * Collects the reports of one shooting day from its folder by file ending, and reads the card
 * reports among the JSON files back into objects. Both public calls go through the same helper,
 * which sorts the files by name and gives an empty list when the day has no folder.
 */
#include "Workflow/LocalReports.h"

#include <QDir>

#include "Files/AppLog.h"
#include "Reports/ReportWriter.h"
#include "Support/JSON.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/Text.h"

namespace {

// The full paths of the day's reports with this ending, by name.
QList<QString> reports(const QString& project, const QString& day, const QString& ending) {
    const auto folder = ReportWriter::dayFolder(project, day);
    if (!folder) return {};
    QStringList names = QDir(*folder).entryList(QDir::Files, QDir::Unsorted);
    names.removeIf([&](const QString& name) { return !name.endsWith(ending); });
    std::sort(names.begin(), names.end(), Text::precedes);
    QList<QString> files;
    for (const QString& name : std::as_const(names)) files << *folder + u'/' + name;
    return files;
}

}  // namespace

QList<CardReport> LocalReports::cardReports(const QString& project, const QString& day) {
    constexpr qint64 largest = 500'000'000;
    QList<CardReport> cards;
    for (const QString& file : reports(project, day, u".json"_s)) {
        // A card report is known by its file name alone. The base names of all languages are
        // tried, so reports in a language other than the current one are found too.
        const bool isOfCard = std::ranges::any_of(allCases<ReportLanguage>(), [&](ReportLanguage language) {
            return Paths::name(file).contains(ReportWriter::baseName(ReportWriter::Kind::card, {}, language));
        });
        if (!isOfCard) continue;
        try {
            cards << fromJSON<CardReport>(parseJSON(readFile(file, largest)), DateForm::iso8601);
        } catch (const TMError& error) {
            AppLog::write(u"report not read: "_s + error.description());
        }
    }
    // Stable, so that reports with equal rolls stay in the order of their file names.
    std::ranges::stable_sort(cards, Text::precedes, &CardReport::roll);
    return cards;
}

QList<QString> LocalReports::pdfs(const QString& project, const QString& day) {
    return reports(project, day, u".pdf"_s);
}
