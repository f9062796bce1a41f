/*
 * Puts the result of a check into a symbol, a color and texts, and shows them as one entry. A
 * checked folder and a problem that prevented a check have their own checkFinding(), but both end
 * in the same content, so that one list can hold them together.
 */
#include "Drives/CheckFinding.h"

#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SelectableText.h"
#include "Design/SymbolView.h"

namespace {

// Lines that an entry shows before it only counts the rest.
constexpr qsizetype mostFiles = 20;
constexpr int longestPath = 80;

}  // namespace

// Damage and unlisted files are judged apart: a folder can pass and still have a text in unlisted.
// Callers that look for folders without any remark must ask for both.
CheckFindingContent checkFinding(const MHLVerifyResult& folder) {
    const bool passed = folder.passed();
    CheckFindingContent finding{.symbol = passed ? Symbol::safe : Symbol::error,
                                .color = passed ? DS::safe : DS::error,
                                .title = Fmt::path(folder.root, longestPath)};
    if (!passed) {
        QStringList changed = folder.mismatched + folder.sizeMismatch;
        // A file can be in both lists, and would otherwise be named twice.
        changed.removeDuplicates();
        QStringList lines;
        for (const QString& path : std::as_const(changed))
            lines << ui(u"abweichend: %1"_s, u"mismatch: %1"_s, folder.root + u'/' + path);
        for (const QString& path : folder.missing)
            lines << ui(u"fehlt: %1"_s, u"missing: %1"_s, folder.root + u'/' + path);
        lines += folder.chainProblems;
        // With 23 lines, more is 3: the first 20 stay and "and 3 more" follows. With 20 or fewer
        // it is zero or negative and nothing is cut. Chain problems were added last, so they are
        // the first to fall under the count.
        const qsizetype more = lines.size() - mostFiles;
        if (more > 0) lines = lines.mid(0, mostFiles) << ui(u"und %1 weitere"_s, u"and %1 more"_s, more);
        finding.files = lines.join(u'\n');
    }
    if (!folder.notInMHL.isEmpty())
        finding.unlisted = ui(u"%1 Datei(en) stehen nicht in der Prüfliste"_s,
                              u"%1 file(s) not in the checksum list"_s, folder.notInMHL.size());
    return finding;
}

// A warning and not an error, because nothing is known about the files. The file texts stay empty.
CheckFindingContent checkFinding(const QString& drive, const LText& problem) {
    return {.symbol = Symbol::warning, .color = DS::warn, .title = u"%1: %2"_s.arg(drive, problem.current())};
}

CheckFinding::CheckFinding()
    : symbol(new SymbolView(14)),
      title(new Label(DS::body, DS::textPrimary, Label::Fit::wrapped)),
      files(new SelectableText(DS::dataSmall, DS::error)),
      unlisted(new Label(DS::caption, DS::warn, Label::Fit::wrapped)) {
    auto* row = rowIn(this, 8);
    // Keeps the symbol beside the title when a long list of files makes the entry high.
    row->addWidget(symbol, 0, Qt::AlignTop);
    auto* column = new QVBoxLayout;
    column->setSpacing(2);
    column->addWidget(title);
    column->addWidget(files);
    column->addWidget(unlisted);
    row->addLayout(column, 1);
    files->setAccessibleName(ui(u"Beschädigte Dateien"_s, u"Damaged files"_s));
}

void CheckFinding::display(const CheckFindingContent& finding) {
    symbol->display(finding.symbol, finding.color);
    title->display(finding.title, finding.color);
    files->display(finding.files);
    unlisted->display(finding.unlisted);
}
