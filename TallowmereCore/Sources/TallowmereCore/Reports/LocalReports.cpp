/*
 * Finds the reports that lie on this computer, going by the report files named in the cards'
 * records and falling back on a folder name only where no record helps. localFile is the base of
 * it all: it picks a card's first report file below the local root. folder derives a day's folder
 * from it, cardReport reads a card's JSON through it, and pdfs joins the cards' PDFs with those of
 * the day. Nothing is created or moved here.
 */
#include "Reports/LocalReports.h"

#include <QDir>

#include "Files/AppLog.h"
#include "Reports/ReportWriter.h"
#include "Support/JSON.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/Text.h"

namespace {

// The first match in the order of the record wins, and without an ending any local file will do.
// The file need not exist any more, so callers check that or cope with a failed read.
std::optional<QString> localFile(const CardRecord& card, const QString& ending = {}) {
    for (const QString& file : card.reportFiles)
        if (file.endsWith(ending) && LocalReports::isLocal(file)) return file;
    return std::nullopt;
}

}  // namespace

bool LocalReports::isLocal(const QString& file) {
    return Paths::liesIn(file, ReportWriter::localRoot());
}

// A card of this project with a local file settles it at once, even if the project has been
// renamed since. Otherwise the name is tried as it is, then with _2, _3 and so on, until the
// folder is not one that another project uses for the same day: if "Film" is taken, "Film_2" is
// next.
std::optional<QString> LocalReports::folder(const QUuid& project, const QString& projectName,
                                            const QString& day, const QList<CardRecord>& cards) {
    QSet<QString> ofOthers;
    for (const CardRecord& card : cards) {
        if (card.day != day) continue;
        const auto file = localFile(card);
        if (!file) continue;
        if (card.projectID == project) return Paths::parent(*file);
        ofOthers << Paths::parent(*file);
    }
    for (int number = 1;; ++number) {
        const auto folder = ReportWriter::dayFolder(
            number == 1 ? projectName : projectName + u"_%1"_s.arg(QString::number(number)), day);
        if (!folder || !ofOthers.contains(*folder)) return folder;
    }
}

std::optional<QString> LocalReports::folder(const CardRecord& card, const QString& projectName,
                                            const QList<CardRecord>& cards) {
    if (const auto file = localFile(card)) return Paths::parent(*file);
    return folder(card.projectID, projectName, card.day, cards);
}

std::optional<CardReport> LocalReports::cardReport(const CardRecord& card) {
    const auto file = localFile(card, u".json"_s);
    if (!file) return std::nullopt;
    try {
        // A report without a recordID counts as this card's, and one that names another record is
        // not returned. A TMError while reading or parsing ends in the log and gives none, so one
        // bad file does not stop the others in cardReports.
        const auto report =
            fromJSON<CardReport>(parseJSON(readFile(*file, ReportWriter::largestReport)), DateForm::iso8601);
        // An earlier version could write the report of another card of this name over it.
        if (report.recordID.value_or(card.id) == card.id) return report;
    } catch (const TMError& error) {
        AppLog::write(u"report not read: "_s + error.description());
    }
    return std::nullopt;
}

// Cards without a readable report are left out, so the result can be shorter than the list of
// cards and must not be matched to it by index.
QList<CardReport> LocalReports::cardReports(const QList<CardRecord>& cards) {
    QList<CardReport> reports;
    for (const CardRecord& card : cards)
        if (const auto report = cardReport(card)) reports << *report;
    std::ranges::stable_sort(reports, Text::precedes, &CardReport::roll);
    return reports;
}

QList<QString> LocalReports::pdfs(const Project& project, const QString& day,
                                  const QList<CardRecord>& cards) {
    QStringList files;
    for (const CardRecord& card : cards) {
        const auto file = localFile(card, u".pdf"_s);
        if (file && QFile::exists(*file)) files << *file;
    }
    if (const auto folder = LocalReports::folder(project.id, project.name, day, cards))
        for (const ReportLanguage language : allCases<ReportLanguage>()) {
            const QString ending = ReportWriter::baseName(ReportWriter::Kind::day, {}, language) + u".pdf"_s;
            for (const QString& name : QDir(*folder).entryList(QDir::Files, QDir::Unsorted))
                if (name.endsWith(ending)) files << *folder + u'/' + name;
        }
    // Sorted by file name, not by the whole path, which is why the listing above needs no order of
    // its own.
    std::ranges::sort(files, Text::precedes, Paths::name);
    return files;
}
