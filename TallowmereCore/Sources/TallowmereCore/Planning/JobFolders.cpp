/*
 * Works out the roll and report paths first, then makes all folders of the card in one timed call
 * on the drive. The paths come back in the result, so callers need not resolve them again.
 */
#include "Planning/JobFolders.h"

#include <errno.h>

#include "Projects/FolderTemplate.h"
#include "Volumes/VolumeFolder.h"

QString JobFolders::rollFolder(const CardPlan& plan, const QString& destinationRoot) {
    return FolderTemplate::resolve(destinationRoot, plan.rollComponents);
}

JobFolders::Created JobFolders::create(const CardPlan& plan, const VolumeInfo& drive,
                                       std::chrono::duration<double> patience) {
    const QString root = drive.mountPath;
    // Both are known before anything is made: a bad name leaves the drive as it is.
    const QString roll = rollFolder(plan, root);
    const QList<QString> reportComponents = plan.reportComponents.isEmpty()
                                                ? QList{FolderTemplates::reportFolderName(ReportLanguage::de)}
                                                : plan.reportComponents;
    const QString reports = FolderTemplate::resolve(root, reportComponents);

    const VolumeFolder::Volume volume{root, drive.uuid};
    // The work copies what it needs, so it holds no reference to the caller's arguments.
    const auto created = callWhileAlive(patience, [=, extras = plan.extraFolders](Heartbeat& heart) {
        const auto make = [&](const QString& folder) {
            VolumeFolder::make(folder, volume);
            // One beat for each folder: the patience need not cover all of them together.
            heart.beat();
            return folder;
        };
        Created created{make(roll), make(reports), {}};
        for (const QList<QString>& extra : extras)
            created.extras << make(FolderTemplate::resolve(root, extra));
        return created;
    });
    // The error names the roll folder, whichever folder the drive fell silent on.
    if (!created) throw TMError::io(u"create "_s + roll, ETIMEDOUT);
    return *created;
}
