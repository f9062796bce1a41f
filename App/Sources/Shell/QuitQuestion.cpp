#include "Shell/QuitQuestion.h"

#include "Design/Fmt.h"

namespace {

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

}  // namespace

std::optional<QuitQuestion> QuitQuestion::of(const QList<CardItemPtr>& cards, bool backgroundWorkRuns,
                                             bool hasUnsavedProject) {
    auto question = aboutWork(cards, backgroundWorkRuns);
    if (!hasUnsavedProject) return question;
    const QuitQuestion unsaved{ui(u"Das Projekt ist nicht gesichert."_s, u"The project is not saved."_s),
                               ui(u"Wenn du jetzt beendest, geht verloren, was du darin geändert hast."_s,
                                  u"If you quit now, what you changed in it is lost."_s)};
    if (!question) return unsaved;
    question->message += u"\n\n%1 %2"_s.arg(unsaved.title, unsaved.message);
    return question;
}
