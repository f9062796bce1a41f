#include "Automation/TestProfile.h"

#include <QDir>

#include "Files/AppPaths.h"
#include "Platform/Host.h"
#include "Support/Paths.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

std::optional<QString> folder;

class ImagesOnlyVolumeProvider : public VolumeProvider {
public:
    explicit ImagesOnlyVolumeProvider(const QString& root) : root(QDir::cleanPath(root)) {}

    QList<VolumeInfo> mountedVolumes() override {
        QList<VolumeInfo> volumes = base.mountedVolumes();
        volumes.removeIf([this](const VolumeInfo& volume) { return !passes(volume); });
        return volumes;
    }
    std::optional<VolumeInfo> volumeFor(const QString& path) override { return filter(base.volumeFor(path)); }
    std::optional<VolumeInfo> info(const QString& mountPath) override { return filter(base.info(mountPath)); }

private:
    std::optional<VolumeInfo> filter(const std::optional<VolumeInfo>& volume) const {
        return volume && passes(*volume) ? volume : std::nullopt;
    }
    bool passes(const VolumeInfo& volume) const {
        if (!volume.isDiskImage || !volume.diskImagePath) return false;
        const QString image = QFileInfo(*volume.diskImagePath).canonicalFilePath();
        return Paths::liesIn(image, root) && image != root;
    }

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

std::optional<quint16> TestProfile::remotePort() {
    return remotePort(Host::arguments());
}

std::optional<quint16> TestProfile::remotePort(const QStringList& arguments) {
    if (!folder) return std::nullopt;
    constexpr quint16 usual = 8797;
    const qsizetype flag = arguments.indexOf(u"-testRemotePort"_s);
    bool isNumber = false;
    const quint16 port = flag < 0 ? 0 : arguments.value(flag + 1).toUShort(&isNumber);
    return isNumber ? port : usual;
}
