#include "Format/LiveFormatDriveSheet.h"

#include "Design/Fmt.h"
#include "Platform/Disks.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"

namespace {

constexpr qint64 mostNumbers = 99;

// The first whose name no mounted volume has, nor the drive itself.
qint64 freeNumber(const DriveFormat& format, const QString& project, const QList<VolumeInfo>& volumes) {
    for (qint64 number = 1; number <= mostNumbers; ++number)
        if (const QString name = format.name(project, number);
            std::ranges::none_of(volumes, [&](const VolumeInfo& volume) { return volume.name == name; }))
            return number;
    return 1;
}

// A card may lie in a folder that somebody added by hand. Until it is backed up as a card has to be before it
// is formatted, its footage is needed, unless the user has left it out.
bool isNeeded(const CardItemPtr& item, const AutomationController& queue) {
    const CardState& card = item->state();
    if (!card.isFinished()) return true;
    if (!queue.isThere(item)) return false;  // another volume may be mounted there by now
    const CardSituation situation = queue.standings().of(item).situation;
    return !isSafe(situation) && situation != CardSituation::replaced && situation != CardSituation::leftOut;
}

}  // namespace

LiveFormatDriveSheet::LiveFormatDriveSheet(AppModel& model, const VolumeInfo& volume, QWidget* window)
    : FormatDriveSheet(volume, window), model(model) {
    connect(this, &FormatDriveSheet::eraseRequested, this, &LiveFormatDriveSheet::erase);
    check(volume);
}

std::optional<QString> LiveFormatDriveSheet::needFor(const QList<VolumeInfo>& volumes) const {
    for (const VolumeInfo& volume : volumes) {
        for (const CardItemPtr& item : model.controller.items()) {
            const CardState& card = item->state();
            if (!Paths::liesIn(card.mountPath, volume.mountPath) || !isNeeded(item, model.controller))
                continue;
            if (card.mountPath == volume.mountPath) return ui(u"Das ist eine Karte."_s, u"This is a card."_s);
            return ui(u"Auf „%1“ liegt eine Karte, die noch nicht kopiert ist."_s,
                      u"“%1” holds a card that is not copied yet."_s, volume.name);
        }
        if (model.ejector.ejectBlocker(volume))
            return ui(u"„%1“ wird gerade benutzt. Formatieren geht erst danach."_s,
                      u"“%1” is in use right now. You can format it after that."_s, volume.name);
    }
    return std::nullopt;
}

void LiveFormatDriveSheet::check(const VolumeInfo& volume) {
    if (const auto need = needFor({volume})) return refuse(*need);
    const auto project = model.projects.active();
    DriveFormat format = project ? project->format() : DriveFormat();
    // Its names are shorter, and must not lose the end that tells the copies apart.
    if (!Disks::canMake(format.fileSystem)) format.fileSystem = DriveFormat::FileSystem::exfat;
    const QString name = project ? project->name : u"KOPIE"_s;
    inBackground(
        this,
        [context = model.context, volume, format, name] {
            const qint64 number = freeNumber(format, name, context->volumes->mountedVolumes());
            return DriveFormatter{.context = context}.plan(volume, format, name, number);
        },
        [this](const std::variant<DriveFormatter::Plan, LText>& answer) {
            if (const auto* refusal = std::get_if<LText>(&answer)) return refuse(refusal->current());
            const auto& plan = std::get<DriveFormatter::Plan>(answer);
            if (const auto need = needFor(plan.otherVolumes)) return refuse(*need);
            offer(plan);
        });
}

void LiveFormatDriveSheet::erase(const DriveFormatter::Plan& plan) {
    const QList<VolumeInfo> volumes = QList{plan.volume} + plan.otherVolumes;
    if (const auto need = needFor(volumes)) return fail(*need);
    work = model.backgroundWork.begin();
    // The drive is read once more before it is erased. Who comes to need it meanwhile keeps it.
    const auto cancel = std::make_shared<CancelToken>();
    const auto watch = connect(&model.controller, &Observable::changed, this, [this, volumes, cancel] {
        if (needFor(volumes)) cancel->cancel();
    });
    inBackground(
        this,
        [context = model.context, plan, cancel] {
            return DriveFormatter{.context = context}.erase(plan, *cancel);
        },
        [this, volumes, watch, cancel](const std::optional<LText>& refusal) {
            disconnect(watch);
            work.reset();
            if (!refusal)
                for (const VolumeInfo& erased : volumes) model.drives.forget(erased.mountPath);
            model.drives.refreshVolumes();
            if (!refusal) return accept();
            const auto need = cancel->isCancelled() ? needFor(volumes) : std::nullopt;
            fail(need.value_or(refusal->current()));
        });
}
