#include "Model/DayDelivery.h"

#include "Design/Fmt.h"
#include "Model/BackgroundWork.h"
#include "Model/ReportMail.h"
#include "Model/WebAccount.h"
#include "Proxies/ProxyQueue.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"
#include "Workflow/CopySearch.h"
#include "Workflow/EditHandover.h"
#include "Workflow/LocalReports.h"

namespace {

// By roll. They were made beside the first copy, whose drive may be mounted elsewhere by now.
QMap<QString, QString> proxyFolders(const EditHandover::Day& day, const QList<VolumeInfo>& volumes) {
    QMap<QString, QString> folders;
    for (const CardRecord& card : day.records) {
        if (card.copies.isEmpty()) continue;
        const VerifiedCopy& copy = card.copies.first();
        const bool isOnDrive = day.project.proxyOnDrive.value_or(false);
        const auto found = isOnDrive ? CopySearch{volumes}.locate(copy) : std::nullopt;
        folders[card.roll] =
            ProxyQueue::folder(day.project, day.day, card.roll, found.value_or(copy.rollPath));
    }
    return folders;
}

// Gives how it went, for people.
QString makeHandover(EditHandover::Day day, const QList<VolumeInfo>& volumes, const QString& target) {
    try {
        day.reports = LocalReports::cardReports(day.project.name, day.day);
        day.proxyFolders = proxyFolders(day, volumes);
        const EditHandover::Result made = EditHandover::make(day, volumes, target);
        QString text = ui(u"Fertig: %1 · %2 Clips · %3 Proxys"_s, u"Done: %1 · %2 clips · %3 proxies"_s,
                          Paths::name(made.folder), made.clips, made.proxies);
        if (made.missingProxies > 0)
            text += ui(u" · %1 Proxys fehlen noch"_s, u" · %1 proxies still missing"_s, made.missingProxies);
        Desktop::show({made.folder});
        return text;
    } catch (const std::exception& error) {
        return errorDescription(error);
    }
}

}  // namespace

DayDelivery::DayDelivery(const DayCloser& day, AutomationController& controller, const DriveList& drives,
                         BackgroundWork& work, const WebAccount& account)
    : day(day), controller(controller), drives(drives), work(work), account(account) {
    connect(&day, &Observable::changed, this, [this] {
        if (!this->day.state().reports.isEmpty()) return;
        mailLog_.clear();  // they are about another day
        handoverLog_.clear();
    });
}

std::optional<QString> DayDelivery::report() const {
    for (const DayPapers::File& file : day.state().reports)
        if (!file.drive && file.path.endsWith(u".pdf"_s)) return file.path;
    return std::nullopt;
}

void DayDelivery::mail() {
    const auto project = controller.context()->projects->active();
    const auto pdf = report();
    if (!project || !pdf || isMailing_) return;
    const auto& check = day.state().check;
    const auto mayBeFormatted = [this](const CardRecord& card) {
        return isSafe(controller.standings().of(card).situation);
    };
    Desktop::Mail mail =
        reportMail(*project, day.day(), day.cards(), check && !check->passed(), mayBeFormatted);
    mail.attachment = *pdf;
    isMailing_ = true;
    mailLog_ = account.isLinked() ? ui(u"Sende …"_s, u"Sending …"_s) : QString();
    emit changed();
    const auto send = [mail, account = account.isLinked() ? &account : nullptr] {
        QStringList lines;
        if (account) {
            const auto failure = account->mail(mail.to, mail.subject, mail.text, mail.attachment);
            if (!failure) return ui(u"Tagesbericht verschickt."_s, u"Day report sent."_s);
            lines << ui(u"Nicht über das Konto gesendet (%1). Mail wird geöffnet."_s,
                        u"Not sent through the account (%1). Opening Mail."_s, failure->current());
        }
        if (!Desktop::compose(mail))
            lines << ui(u"Es ließ sich kein Mailprogramm öffnen."_s, u"No mail program could be opened."_s);
        return lines.join(u' ');
    };
    inBackground(this, send, [this](const QString& log) {
        isMailing_ = false;
        mailLog_ = log;
        emit changed();
    });
}

void DayDelivery::handOver(const QString& folder) {
    const auto project = controller.context()->projects->active();
    if (!project || isHandingOver_) return;
    const QList<CardRecord> cards = day.cards();
    const EditHandover::Day handover{.project = *project,
                                     .day = day.day(),
                                     .dayNumber = DayReport::numberOf(*project, day.day(), cards),
                                     .records = cards,
                                     .dayReport = report()};
    isHandingOver_ = true;
    handoverLog_ = ui(u"Erstelle …"_s, u"Creating …"_s);
    emit changed();
    inBackground(
        this,
        [handover, volumes = drives.volumes(), folder] { return makeHandover(handover, volumes, folder); },
        [this, counted = work.begin()](const QString& log) {
            isHandingOver_ = false;
            handoverLog_ = log;
            emit changed();
        });
}
