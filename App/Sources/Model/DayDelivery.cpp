/*
 * Sends the report of a day by mail and makes the folder for the editors, both from what DayCloser
 * holds at that moment. mail() and handOver() each collect their values first, set a flag that
 * refuses a second call, and do the slow part in the background. The callback clears the flag,
 * leaves a sentence in the log and emits changed(). The two do not wait for each other, and a
 * handover can be made without a report, whereas a mail needs its PDF.
 */
#include "Model/DayDelivery.h"

#include "Design/Fmt.h"
#include "Model/BackgroundWork.h"
#include "Model/ReportMail.h"
#include "Model/WebAccount.h"
#include "Proxies/ProxyQueue.h"
#include "Reports/LocalReports.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"
#include "Workflow/CopySearch.h"
#include "Workflow/EditHandover.h"

namespace {

// They were made beside the first copy, whose drive may be mounted elsewhere by now.
QMap<QUuid, QString> proxyFolders(const EditHandover::Day& day, const QList<VolumeInfo>& volumes) {
    QMap<QUuid, QString> folders;
    for (const CardRecord& card : day.records) {
        // Such a card gets no entry at all, as there is no first copy to start from.
        if (card.copies.isEmpty()) continue;
        const VerifiedCopy& copy = card.copies.first();
        const bool isOnDrive = day.project.proxyOnDrive.value_or(false);
        // The drive is searched for only if the project keeps its proxies there. If the copy is
        // not found, the path noted when it was made has to do.
        const auto found = isOnDrive ? CopySearch{volumes}.locate(copy) : std::nullopt;
        folders[card.id] = ProxyQueue::folder(day.project, card, found.value_or(copy.rollPath));
    }
    return folders;
}

struct Handover {
    std::optional<EditHandover::Result> made;
    LText failure;
};

Handover makeHandover(EditHandover::Day day, const QList<VolumeInfo>& volumes, const QString& target) {
    // This runs on a worker, so an exception is turned into text here and reaches the log as the
    // failure. The day comes by value because reports and proxy folders are filled in before
    // make() reads them.
    try {
        day.reports = LocalReports::cardReports(day.records);
        day.proxyFolders = proxyFolders(day, volumes);
        const EditHandover::Result made = EditHandover::make(day, volumes, target);
        Desktop::show({made.folder});
        return {made, {}};
    } catch (const std::exception& error) {
        return {std::nullopt, errorText(error)};
    }
}

}  // namespace

DayDelivery::DayDelivery(const DayCloser& day, AutomationController& controller, const DriveList& drives,
                         BackgroundWork& work, const WebAccount& account)
    : day(day), controller(controller), drives(drives), work(work), account(account) {
    connect(&day, &Observable::changed, this, [this] {
        // A new check and startOver() both empty the list of reports, and the signal that follows
        // clears the logs. While reports are there, changes such as an ejected drive leave them
        // alone.
        if (!this->day.state().reports.isEmpty()) return;
        mailLog_ = {};  // they are about another day
        handoverLog_ = {};
    });
}

std::optional<QString> DayDelivery::report() const {
    // Files with a drive are passed over, since they go when it is ejected. If several days were
    // written, the first PDF in the list is taken.
    for (const DayPapers::File& file : day.state().reports)
        if (!file.drive && file.path.endsWith(u".pdf"_s)) return file.path;
    return std::nullopt;
}

void DayDelivery::mail() {
    const auto project = controller.context()->projects->active();
    const auto pdf = report();
    if (!project || !pdf || isMailing_) return;
    const auto& check = day.state().check;
    // This asks for the standing at the time of the mail, not at the time of the check, so a card
    // may have changed in between.
    const auto mayBeFormatted = [this](const CardRecord& card) {
        return isSafe(controller.standings().of(card).situation);
    };
    Desktop::Mail mail =
        reportMail(*project, day.day(), day.cards(), check && !check->passed(), mayBeFormatted);
    mail.attachment = *pdf;
    isMailing_ = true;
    // Without a linked account nothing is sent from here, so the log stays empty unless no mail
    // program opens.
    mailLog_ = account.isLinked() ? text("Sende …", "Sending …") : LText();
    emit changed();
    // The mail is copied, and a null account stands for one that is not linked, so the worker need
    // not ask again.
    const auto send = [mail, account = account.isLinked() ? &account : nullptr] {
        const LText noProgram =
            text("Es ließ sich kein Mailprogramm öffnen.", "No mail program could be opened.");
        if (!account) return Desktop::compose(mail) ? LText() : noProgram;
        const auto failure = account->mail(mail.to, mail.subject, mail.text, mail.attachment);
        if (!failure) return text("Tagesbericht verschickt.", "Day report sent.");
        // A failed sending still opens the mail program with the same mail. If that fails too, the
        // log joins both sentences, so the reason from the account is not lost.
        const LText instead = text("Nicht über das Konto gesendet (%1). Mail wird geöffnet.",
                                   "Not sent through the account (%1). Opening Mail.", *failure);
        return Desktop::compose(mail) ? instead : text("%1 %2", "%1 %2", instead, noProgram);
    };
    inBackground(this, send, [this](const LText& log) {
        isMailing_ = false;
        mailLog_ = log;
        emit changed();
    });
}

void DayDelivery::handOver(const QString& folder) {
    const auto project = controller.context()->projects->active();
    if (!project || isHandingOver_) return;
    // The cards are taken once, so that the day number and the records handed over rest on the
    // same list.
    const QList<CardRecord> cards = day.cards();
    const EditHandover::Day handover{.project = *project,
                                     .day = day.day(),
                                     .dayNumber = DayReport::numberOf(*project, day.day(), cards),
                                     .records = cards,
                                     .dayReport = report(),
                                     .until = day.until()};
    isHandingOver_ = true;
    handoverLog_ = text("Erstelle …", "Creating …");
    emit changed();
    // What work.begin() returns is held by the callback, so it lasts until the handover has ended,
    // also after a failure. Whether proxies are made is likewise settled at the start, whatever
    // becomes of the project meanwhile.
    inBackground(
        this,
        [handover, volumes = drives.volumes(), folder] { return makeHandover(handover, volumes, folder); },
        [this, makesProxies = project->proxyEnabled.value_or(false),
         counted = work.begin()](const Handover& handover) {
            isHandingOver_ = false;
            handoverLog_ = handover.made ? handoverText(*handover.made, makesProxies) : handover.failure;
            emit changed();
        });
}

LText DayDelivery::handoverText(const EditHandover::Result& made, bool makesProxies) {
    using LeftOut = EditHandover::LeftOut;
    // Cards of unknown cameras are left out on purpose.
    const bool isDone = made.leftOut.isEmpty() || made.leftOut.keys() == QList{LeftOut::unknownCamera};
    // With C001 left out for its unknown camera alone, the head is "Done" and C001 is still listed
    // below. If another card is left out because its drive is not connected, the head is "Not
    // complete yet".
    const LText head = isDone ? text("Fertig", "Done") : text("Noch nicht vollständig", "Not complete yet");
    LText log = text("%1: %2 · %3 Clips · %4 Proxys", "%1: %2 · %3 clips · %4 proxies", head,
                     Paths::name(made.folder), made.clips, made.proxies);
    // Both languages are extended together, as the log is kept in both and one is chosen when it
    // is shown.
    const auto add = [&](const LText& more) { log = {log.de + more.de, log.en + more.en}; };
    // The number is given only if the project makes proxies; else their absence is no news. It
    // does not change the head.
    if (makesProxies && made.missingProxies > 0)
        add(text(" · %1 Proxys fehlen noch", " · %1 proxies still missing", made.missingProxies));
    for (auto left = made.leftOut.begin(); left != made.leftOut.end(); ++left) {
        // Each reason gets one line with all its rolls, such as "A001, B002".
        const QString rolls = left->join(u", "_s);
        switch (left.key()) {
            case LeftOut::unknownCamera:
                add(text("\nNur in der Clipliste, weil die Kamera unbekannt ist: %1",
                         "\nOnly in the clip list, because the camera is unknown: %1", rolls));
                break;
            case LeftOut::notConnected:
                add(text(
                    "\nNicht dabei: %1. Erst eine Platte mit ihrer Kopie anschließen, dann die Übergabe noch einmal erstellen.",
                    "\nNot included: %1. First connect a drive with their copy, then make the handover again.",
                    rolls));
                break;
            case LeftOut::noReport:
                add(text("\nNicht dabei, weil der Kartenbericht fehlt: %1",
                         "\nNot included, because the card report is missing: %1", rolls));
                break;
            case LeftOut::notCopied:
                add(text("\nNicht dabei, weil es keine geprüfte Kopie gibt: %1",
                         "\nNot included, because there is no verified copy: %1", rolls));
                break;
        }
    }
    return log;
}
