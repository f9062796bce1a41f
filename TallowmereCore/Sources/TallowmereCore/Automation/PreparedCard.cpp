/*
 * Gives the roll folder on each prepared drive; a path that the template refuses is left out, so
 * there may be fewer paths than drives.
 */
#include "Automation/PreparedCard.h"

#include "Projects/FolderTemplate.h"
#include "Support/TMError.h"

QStringList PreparedCard::targetPaths() const {
    QStringList paths;
    for (const MountedDestination& drive : destinations) {
        try {
            paths << FolderTemplate::resolve(drive.volume.mountPath, plan.rollComponents);
        } catch (const TMError&) {
            // Such a folder is never made.
        }
    }
    return paths;
}
