#include "Kit/UsbDisks.h"

#include <atomic>

#include "Kit/ShownDisks.h"
#include "Kit/TestFolder.h"
#include "Support/Paths.h"

class UsbDisks::Layer : public ShownDisks {
public:
    Failure mount(const QString& name, bool readOnly, Limit limit) override {
        if (readOnly && refusesReadOnly) return u"refused"_s;
        return LinuxDisks::mount(name, readOnly, limit);
    }

    std::atomic<bool> refusesReadOnly = false;
    std::atomic<bool> hidesCards = false;

private:
    std::optional<DiskInfo> show(DiskInfo disk) override {
        const auto whole = LinuxDisks::describe(disk.wholeDisk);
        if (!whole || !whole->imagePath || !Paths::liesIn(*whole->imagePath, TestFolder::path()))
            return std::nullopt;
        const auto volume = LinuxDisks::describe(disk.wholeDisk + u"p1"_s);
        if (!volume || volume->fileSystem != u"exfat"_s) return disk;
        if (hidesCards) return std::nullopt;
        return asDevice(disk, u"Card Reader"_s, true);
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
