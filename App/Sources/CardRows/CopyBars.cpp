/*
 * Works out how far a running copy is, as a whole and on each drive, and shows it as a column of
 * bars. copyBars makes plain content from the card and the mounted volumes, and the widget only
 * displays it. The stage of the card decides which figures count; the live progress may be absent,
 * and then rates, file name and second read are left out.
 */
#include "CardRows/CopyBars.h"

#include "Components/CombinedProgressBar.h"
#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Label.h"

namespace {

// Where one drive stands.
TrackBarState driveState(const CardState& card, qsizetype index, const QList<VolumeInfo>& volumes) {
    // The index has to be that of a prepared destination. It is also the id of the bar and the key
    // to the drive's own progress.
    const MountedDestination& drive = card.prepared->destinations[index];
    const auto& progress = card.progress;
    const double done = progress ? progress->fraction() : 0;
    TrackBarState state{.id = QString::number(index), .name = drive.destination.name};
    state.offline = std::none_of(volumes.begin(), volumes.end(),
                                 [&](const VolumeInfo& volume) { return volume.uuid == drive.volume.uuid; });
    // Stages are compared by their order. Up to copying, every drive gets the same fraction; rate
    // and slowness are added only during copying itself.
    if (card.stage <= PipelineStage::copying) {
        state.copy = done;
        if (progress && card.stage == PipelineStage::copying) {
            state.rate = progress->bytesPerSecond;
            // A drive without a uuid is looked up by its name. The notice below uses the same key,
            // so bar and text agree on which drive is slow.
            const auto slow = progress->slowDrives.constFind(drive.volume.uuid.value_or(drive.volume.name));
            if (slow != progress->slowDrives.constEnd()) state.slow = *slow;
        }
        return state;
    }
    state.copy = CardProgress::copied(card);
    state.isVerifying = true;
    state.verify = card.stage == PipelineStage::secondRead ? state.copy : CardProgress::checked(card);
    if (card.stage == PipelineStage::verifying) {
        // The checked part is a share of what was copied: 0.8 copied and 0.5 of that verified give
        // 0.4. A drive without an entry of its own takes the overall fraction.
        state.verify = progress ? state.copy * progress->perDestination.value(index, done) : 0;
        if (progress) state.rate = progress->bytesPerSecond;
    }
    return state;
}

// Gives an empty notice unless the card is being copied and at least one drive is slow. Several
// slow drives are joined by commas into one sentence. The caller has to make sure that the card is
// prepared.
Notice slowDrives(const CardState& card) {
    if (card.stage != PipelineStage::copying || !card.progress) return {};
    QStringList phrases;
    for (const MountedDestination& drive : card.prepared->destinations) {
        const auto& slow = card.progress->slowDrives;
        const auto speed = slow.constFind(drive.volume.uuid.value_or(drive.volume.name));
        if (speed != slow.constEnd())
            phrases << ui(u"„%1“ schreibt gerade nur %2"_s, u"“%1” is writing at only %2 right now"_s,
                          drive.destination.name, Fmt::speed(*speed));
    }
    if (phrases.isEmpty()) return {};
    return {
        .text = ui(
            u"%1 und bremst die Kopie. Manche Platten sind direkt nach dem Anstecken kurz langsam und erholen sich von selbst. Bleibt es so, bitte Kabel, Anschluss und freien Platz prüfen."_s,
            u"%1 and slows the copy down. Some drives are slow for a short while after being plugged in and recover by themselves. If it stays like this, please check cable, port and free space."_s,
            phrases.join(u", "_s)),
        .symbol = Symbol::slow,
        .color = DS::warn};
}

}  // namespace

std::optional<CopyBarsContent> copyBars(const CardState& card, const QList<VolumeInfo>& volumes) {
    // Has to come first, since both helpers read the prepared destinations without asking again.
    if (!card.prepared || !card.isRunning()) return std::nullopt;
    CopyBarsContent content{.whole = CardProgress::of(card), .slowDrives = slowDrives(card)};
    for (qsizetype index = 0; index < card.prepared->destinations.size(); ++index)
        content.drives << trackBar(driveState(card, index, volumes));
    if (!card.progress) return content;
    // A total of zero bytes means that there is no second read to show.
    if (card.progress->cardBytesTotal > 0)
        content.secondRead = trackBar({.name = ui(u"Karte (2. Lesen)"_s, u"Card (2nd read)"_s),
                                       .symbol = Symbol::card,
                                       .verify = card.progress->cardFraction(),
                                       .isVerifying = true,
                                       .rate = card.progress->cardBytesPerSecond});
    content.file = card.progress->currentFile.value_or(QString());
    return content;
}

// Members are initialized in the order of the header, so the layout has to stay declared before
// the list that fills it.
CopyBars::CopyBars()
    : whole(new CombinedProgressBar),
      drives(new QVBoxLayout),
      driveList(drives),
      slowDrives(new NoticeLine),
      secondRead(new TrackBar),
      file(new Label(DS::dataSmall, DS::textTertiary, Label::Fit::shortened)) {
    auto* column = columnIn(this, 8);
    column->addWidget(whole);
    drives->setSpacing(8);
    column->addLayout(drives);
    column->addWidget(slowDrives);
    column->addWidget(secondRead);
    column->addWidget(file);
}

void CopyBars::display(const CopyBarsContent& content) {
    whole->display(content.whole);
    driveList.display(content.drives);
    slowDrives->display(content.slowDrives);
    // Without a second read the bar keeps its old content and is merely hidden.
    if (content.secondRead) secondRead->display(*content.secondRead);
    secondRead->setVisible(content.secondRead.has_value());
    file->display(content.file);
}
