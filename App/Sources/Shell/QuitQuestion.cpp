/*
 * Decides whether quitting needs a question, and words it. The reasons are collected in a fixed
 * order: work in progress, unsaved projects, then files that could not be saved. The first one
 * gives the title, and the others are appended to its message, so the user gets one question
 * however many reasons there are. Nothing is shown or stopped here.
 */
#include "Shell/QuitQuestion.h"

#include "Design/Fmt.h"
#include "Files/JSONStore.h"

namespace {

// Gives one reason at most. A running copy hides other background work, so the text about work
// that has to be started again does not appear beside the one about a copy that resumes.
std::optional<QuitQuestion> aboutWork(const QList<CardItemPtr>& cards, bool backgroundWorkRuns) {
    if (std::ranges::any_of(cards, [](const CardItemPtr& card) { return card->state().isRunning(); }))
        return QuitQuestion{
            ui(u"Es läuft noch eine Kopie."_s, u"A copy is still running."_s),
            ui(u"Wenn du jetzt beendest, wird die Kopie beim nächsten Start fortgesetzt. Die Karte ist bis dahin nicht gesichert."_s,
               u"If you quit now, the copy resumes at the next launch. The card is not backed up until then."_s)};
    if (backgroundWorkRuns)
        return QuitQuestion{
            ui(u"Vasterline arbeitet noch."_s, u"Vasterline is still working."_s),
            ui(u"Eine dritte Kopie, ein Archiv, eine Schnittübergabe oder das Formatieren einer Platte läuft noch. Wenn du jetzt beendest, bricht das ab und du musst es neu starten."_s,
               u"A third copy, an archive, an editing handover or formatting a drive is still running. If you quit now it stops and you have to start it again."_s)};
    return std::nullopt;
}

// What is known of the cards comes first.
QString unsavedFiles(QList<Issue> problems) {
    // Sorts the function's own copy of the list, and keeps the order within both groups: if only
    // the second of three issues concerns cards, the result is second, first, third. An issue
    // without a path is tested with an empty one.
    std::ranges::stable_partition(
        problems, [](const Issue& issue) { return JSONStore::holdsCards(issue.path.value_or(QString())); });
    QStringList messages;
    for (const Issue& issue : std::as_const(problems)) messages << issue.message.current();
    return messages.join(u' ');
}

}  // namespace

std::optional<QuitQuestion> QuitQuestion::of(const QList<CardItemPtr>& cards, bool backgroundWorkRuns,
                                             const QStringList& unsavedProjects,
                                             const QList<Issue>& saveProblems) {
    QList<QuitQuestion> reasons;
    if (const auto work = aboutWork(cards, backgroundWorkRuns)) reasons << *work;
    // A single project is named in the title. With several the names move into the message, joined
    // by commas.
    if (unsavedProjects.size() == 1)
        reasons << QuitQuestion{ui(u"Das Projekt „%1“ ist nicht gesichert."_s,
                                   u"The project “%1” is not saved."_s, unsavedProjects.first()),
                                ui(u"Wenn du jetzt beendest, geht verloren, was du darin geändert hast."_s,
                                   u"If you quit now, what you changed in it is lost."_s)};
    else if (!unsavedProjects.isEmpty())
        reasons << QuitQuestion{
            ui(u"Einige Projekte sind nicht gesichert."_s, u"Some projects are not saved."_s),
            ui(u"%1. Wenn du jetzt beendest, geht verloren, was du darin geändert hast."_s,
               u"%1. If you quit now, what you changed in them is lost."_s, unsavedProjects.join(u", "_s))};
    if (!saveProblems.isEmpty())
        reasons << QuitQuestion{
            ui(u"Nicht alles ist gespeichert."_s, u"Not everything is saved."_s),
            ui(u"%1 Wenn du jetzt beendest, geht verloren, was sich seitdem geändert hat."_s,
               u"%1 If you quit now, what has changed since is lost."_s, unsavedFiles(saveProblems))};
    // Has to come before takeFirst(), which needs a list that is not empty.
    if (reasons.isEmpty()) return std::nullopt;
    QuitQuestion question = reasons.takeFirst();
    // With a running copy and one unsaved project, the title speaks of the copy, and the project's
    // title and message follow as a paragraph of their own. Both go in with one arg() call, so a
    // “%1” within a project's name is not replaced.
    for (const QuitQuestion& other : std::as_const(reasons))
        question.message += u"\n\n%1 %2"_s.arg(other.title, other.message);
    return question;
}
