/*
 * Keeps the test folder in one variable for the whole process and derives the rest from it: where
 * the application's files go, which volumes exist and where the remote listens. Without a folder
 * the system's provider is used as it is. prepareStorage() and volumeProvider() read the folder
 * when they are called, so setDirectory() must come first; a provider that is already made keeps
 * its old root.
 */
#include "Automation/TestProfile.h"

#include <QDir>

#include "Files/AppPaths.h"
#include "Platform/DeviceTree.h"
#include "Platform/Host.h"
#include "Platform/Mounts.h"
#include "Support/Paths.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

// No lock guards it, so it must be set before other threads read it.
std::optional<QString> folder;

// Asks the system's tables and never the drive: one of another test may hang, and this program would not end
// before it has answered.
bool isImageIn(const QString& root, const std::optional<Mount>& mount) {
    const auto device = mount ? Mounts::device(*mount) : std::nullopt;
    if (!device || !Mounts::isExternal(mount->mountPoint)) return false;
    const DeviceTree tree(DeviceTree::Contents::overview);
    const auto volume = tree.describe(*device);
    // The way leads from the volume to its physical disks and from these to their image files. One
    // image below the root is enough.
    return volume && std::ranges::any_of(volume->physicalDisks, [&](const QString& name) {
               const auto disk = tree.describe(name);
               return disk && disk->imagePath && Paths::liesIn(*disk->imagePath, root);
           });
}

class ImagesOnlyVolumeProvider : public VolumeProvider {
public:
    explicit ImagesOnlyVolumeProvider(const QString& root) : root(QDir::cleanPath(root)) {}

    QList<VolumeInfo> mountedVolumes() override {
        QList<VolumeInfo> volumes;
        for (const Mount& mount : Mounts::all())
            if (isImageIn(root, mount))
                if (const auto volume = base.info(mount.mountPoint)) volumes << *volume;
        return volumes;
    }
    std::optional<VolumeInfo> volumeFor(const QString& path) override {
        const auto mount = Mounts::holding(path);
        // Refuses a foreign external drive before the system's provider is asked. Other paths go
        // on, but info() checks the volume found once more, so the internal disk is not given out
        // either.
        if (mount && Mounts::isExternal(mount->mountPoint) && !isImageIn(root, mount)) return std::nullopt;
        const auto volume = base.volumeFor(path);
        return volume ? info(volume->mountPath) : std::nullopt;
    }
    std::optional<VolumeInfo> info(const QString& mountPath) override {
        return isImageIn(root, Mounts::holding(mountPath)) ? base.info(mountPath) : std::nullopt;
    }

private:
    const QString root;
    SystemVolumeProvider base;
};

}  // namespace

void TestProfile::setDirectory(const std::optional<QString>& directory) {
    folder = directory;
}

std::optional<QString> TestProfile::directory() {
    return folder;
}

bool TestProfile::isOn() {
    return folder.has_value();
}

void TestProfile::prepareStorage() {
    if (!folder) return;
    const QString support = *folder + u"/Support"_s;
    QDir().mkpath(support);
    AppPaths::setOverride(support);
}

std::shared_ptr<VolumeProvider> TestProfile::volumeProvider() {
    if (folder) return std::make_shared<ImagesOnlyVolumeProvider>(*folder);
    return std::make_shared<SystemVolumeProvider>();
}

bool TestProfile::covers(const QString& mountPath) {
    return !folder || isImageIn(QDir::cleanPath(*folder), Mounts::holding(mountPath));
}

std::optional<quint16> TestProfile::remotePort() {
    return remotePort(Host::arguments());
}

std::optional<quint16> TestProfile::remotePort(const QStringList& arguments) {
    if (!folder) return std::nullopt;
    constexpr quint16 usual = 8797;
    const qsizetype flag = arguments.indexOf(u"-testRemotePort"_s);
    bool isNumber = false;
    // "-testRemotePort 9100" gives 9100. When the flag is missing or last, or its value is no
    // number or too large, such as 70000, isNumber stays false and the usual port is taken.
    const quint16 port = flag < 0 ? 0 : arguments.value(flag + 1).toUShort(&isNumber);
    return isNumber ? port : usual;
}
