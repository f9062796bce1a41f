#include "Planning/RollFolder.h"

#include "Projects/FolderTemplate.h"
#include "Support/IssueCode.h"
#include "Support/Text.h"

namespace {

using Claim = CardOnDrives::Claim;

// What a record says of its folder. One that would lead to the drive's root or out of the drive says nothing.
std::optional<QList<QString>> usable(const std::optional<QList<QString>>& components) {
    if (!components || components->isEmpty()) return std::nullopt;
    try {
        FolderTemplate::resolve(u"/"_s, *components);
        return components;
    } catch (const TMError&) {
        return std::nullopt;
    }
}

std::optional<QList<QString>> folderOfCopies(const CardRecord& record) {
    const auto path = record.copies.isEmpty() ? std::nullopt : record.copies.first().pathInVolume;
    const auto folder = path ? usable(path->split(u'/', Qt::SkipEmptyParts)) : std::nullopt;
    return folder ? folder : usable(record.rollFolder);
}

// Adds "_2", "_3" and so on to the folder's name while it is taken. `isTaken` also learns whether the name is
// still the first one. True when the name has changed.
bool rename(QList<QString>& folder, const std::function<bool(bool isFirst)>& isTaken) {
    const QString first = folder.last();
    int number = 1;
    while (isTaken(number == 1)) folder.last() = first + u'_' + QString::number(++number);
    return number > 1;
}

// Whether the folder is planned for another card that is not finished. Most drives don't tell upper from
// lower case.
bool isReserved(const QList<QString>& folder, const PlanOverrides& overrides,
                const std::optional<QString>& exceptFor = std::nullopt) {
    const auto normal = [](const QString& path) { return Text::composed(path).toCaseFolded(); };
    const QString path = normal(folder.join(u'/'));
    const auto reserved = overrides.reservedFolders.value_or(QMap<QString, QString>());
    return std::any_of(reserved.constKeyValueBegin(), reserved.constKeyValueEnd(), [&](const auto& other) {
        return normal(other.first) == path && other.second != exceptFor;
    });
}

Issue rollExists(const QString& first, const QString& renamed) {
    return Issue(Severity::warning, "roll-exists",
                 text(u"Der Ordner %1 existiert schon mit anderem Inhalt. Die Karte geht nach %2."_s,
                      u"Folder %1 already exists with other content. The card goes to %2."_s, first, renamed),
                 std::nullopt, true);
}

void resume(RollFolder& result, const CardPlan& card, const PlanOverrides& overrides, CardOnDrives& drives) {
    const bool keepsFolder = !overrides.folderName && card.previous->roll == card.roll;
    const auto own = keepsFolder ? usable(card.previous->rollFolder) : std::nullopt;
    if (own) result.components = *own;
    const QString first = result.components.last();
    const bool renamed = rename(result.components, [&](bool isFirst) {
        const QList<QString>& folder = result.components;
        if (!isFirst || !own)
            return isReserved(folder, overrides) || !drives.canContinue(folder, Claim::none);
        // A card that was pulled out a moment ago may still hold its folder itself. But another card may have
        // taken the name while next to nothing of this one lay there.
        const bool isLost = isReserved(folder, overrides, card.fingerprint);
        return (isLost && drives.matchedFiles(folder) == 0) ||
               !drives.canContinue(folder, isLost ? Claim::none : Claim::stopped);
    });
    if (renamed) result.issues << rollExists(first, result.components.last());
    result.resumed = ResumedCopy{card.roll, drives.matchedFiles(result.components), drives.totalFiles()};
    result.issues << Issue(Severity::info, "copy-resumed", result.resumed->text());
}

// A card that was copied before keeps its folder. On drives that are new to it, another card may have the
// name.
void goOn(RollFolder& result, const CardPlan& card, const PlanOverrides& overrides, CardOnDrives& drives) {
    if (const auto own = folderOfCopies(*card.previous)) result.components = *own;
    const QString first = result.components.last();
    const bool renamed = rename(result.components, [&](bool isFirst) {
        const QList<QString>& folder = result.components;
        const bool isTaken = isReserved(folder, overrides, card.fingerprint);
        return (isTaken && drives.matchedFiles(folder) == 0) ||
               !drives.canContinue(folder, isFirst ? Claim::copied : Claim::none);
    });
    if (renamed) result.issues << rollExists(first, result.components.last());
}

std::optional<ExistingRollFolder> existingFolder(const QList<QString>& folder, CardOnDrives& drives) {
    const qint64 matched = drives.matchedFiles(folder);
    if (matched == 0) return std::nullopt;
    return ExistingRollFolder{folder.last(), drives.holding(folder), matched, drives.totalFiles()};
}

void begin(RollFolder& result, const PlanOverrides& overrides, CardOnDrives& drives) {
    const QString first = result.components.last();
    result.existing = existingFolder(result.components, drives);
    if (result.existing && overrides.existingFolder == ExistingFolderChoice::addMissing) {
        result.issues << Issue(
            Severity::info, "roll-add-missing",
            text(
                u"Der vorhandene Ordner %1 wird ergänzt: gleiche Dateien werden per Prüfsumme bestätigt, fehlende kopiert. Nichts wird überschrieben."_s,
                u"The existing folder %1 is completed: identical files are confirmed by checksum, missing ones copied. Nothing is overwritten."_s,
                first));
        return;
    }
    const bool renamed = rename(result.components, [&](bool) {
        return isReserved(result.components, overrides) || !drives.holding(result.components).isEmpty();
    });
    if (!renamed) return;
    if (!result.existing) {
        result.issues << rollExists(first, result.components.last());
    } else if (!overrides.existingFolder) {
        result.issues << Issue(
            Severity::warning, "roll-partial",
            text(
                u"Ein Teil dieser Karte liegt schon im Ordner %1 (%2 von %3 Dateien). Bitte wählen: fehlende ergänzen, neuer Ordner %4 oder eigener Name."_s,
                u"Part of this card is already in folder %1 (%2 of %3 files). Please choose: add the missing files, new folder %4 or an own name."_s,
                first, result.existing->matchedFiles, result.existing->totalFiles, result.components.last()));
    }
}

}  // namespace

RollFolder RollFolder::decide(const QList<QString>& planned, const CardPlan& card,
                              const PlanOverrides& overrides, CardOnDrives& drives) {
    RollFolder result{.components = planned};
    if (!card.previous)
        begin(result, overrides, drives);
    else if (card.previous->isUnfinishedCopy())
        resume(result, card, overrides, drives);
    else
        goOn(result, card, overrides, drives);
    return result;
}
