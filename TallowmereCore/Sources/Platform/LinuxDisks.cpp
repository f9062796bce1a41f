#include "Platform/LinuxDisks.h"

#include "Platform/Mounts.h"

namespace {

// Where each device is mounted; of several places the one that people use.
QHash<QString, QString> mountPaths() {
    QHash<QString, QString> paths;
    for (const Mount& mount : Mounts::all()) {
        const auto device = Mounts::device(mount);
        if (device && (!paths.contains(*device) || !Mounts::isExternal(paths[*device])))
            paths[*device] = mount.mountPoint;
    }
    return paths;
}

std::optional<DiskInfo> withMount(std::optional<DiskInfo> info, const QHash<QString, QString>& paths) {
    if (info && paths.contains(info->name)) info->mountPath = paths[info->name];
    return info;
}

}  // namespace

QList<DiskInfo> LinuxDisks::all() {
    const auto paths = mountPaths();
    QList<DiskInfo> disks;
    for (const QString& name : tree.names())
        if (const auto info = withMount(tree.describe(name), paths)) disks << *info;
    return disks;
}

std::optional<DiskInfo> LinuxDisks::describe(const QString& name) {
    return withMount(tree.describe(name), mountPaths());
}

quint64 LinuxDisks::medium(const QString& name) {
    return tree.medium(name);
}

QList<QVariantMap> LinuxDisks::properties(const QString& name) {
    return tree.properties(name);
}
