#include "Kit/UsbDisks.h"

#include <atomic>

#include "Kit/TestFolder.h"
#include "Platform/DiskWatch.h"
#include "Platform/LinuxDisks.h"
#include "Support/Paths.h"

class UsbDisks::Layer : public LinuxDisks, public std::enable_shared_from_this<Layer> {
public:
    QList<DiskInfo> all() override {
        QList<DiskInfo> ours;
        for (const DiskInfo& disk : LinuxDisks::all())
            if (const auto shown = show(disk)) ours << *shown;
        return ours;
    }
    std::optional<DiskInfo> describe(const QString& name) override {
        const auto disk = LinuxDisks::describe(name);
        return disk ? show(*disk) : std::nullopt;
    }
    std::shared_ptr<void> watch(DiskEvents events) override {
        return std::make_shared<DiskWatch>(shared_from_this(), std::move(events));
    }
    Failure mount(const QString& name, bool readOnly, Limit limit) override {
        if (readOnly && refusesReadOnly) return u"refused"_s;
        return LinuxDisks::mount(name, readOnly, limit);
    }

    std::atomic<bool> refusesReadOnly = false;
    std::atomic<bool> hidesCards = false;

private:
    std::optional<DiskInfo> show(DiskInfo disk) {
        const auto whole = LinuxDisks::describe(disk.wholeDisk);
        if (!whole || !whole->imagePath || !Paths::liesIn(*whole->imagePath, TestFolder::path()))
            return std::nullopt;
        const auto volume = LinuxDisks::describe(disk.wholeDisk + u"p1"_s);
        if (!volume || volume->fileSystem != u"exfat"_s) return disk;
        if (hidesCards) return std::nullopt;
        disk.imagePath.reset();
        disk.busProtocol = u"USB"_s;
        disk.mediaName = u"Card Reader"_s;
        disk.isRemovable = true;
        disk.isInternal = false;
        return disk;
    }
};

UsbDisks::UsbDisks() : layer(std::make_shared<Layer>()) {
    Disks::use(layer);
}

UsbDisks::~UsbDisks() {
    Disks::use(nullptr);
}

void UsbDisks::refuseReadOnly(bool refuse) {
    layer->refusesReadOnly = refuse;
}

void UsbDisks::hideCards(bool hide) {
    layer->hidesCards = hide;
}
