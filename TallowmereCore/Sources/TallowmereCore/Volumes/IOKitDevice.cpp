/*
 * Reads the name, serial number and speed of a USB device from the properties of a disk and of
 * what it is attached to. Both public functions walk the chain that entries returns; text searches
 * it anew for each property, so maker, product and serial number may come from different entries.
 */
#include "Volumes/IOKitDevice.h"

#include "Platform/Disks.h"

namespace {

// The disk itself and what it is attached to, nearest first.
QList<QVariantMap> entries(const QString& bsdName) {
    return Disks::current()->properties(bsdName).mid(0, 20);
}

// From the nearest entry that has the property under either name.
std::optional<QString> text(const QList<QVariantMap>& entries, const char* name, const char* otherName) {
    for (const QVariantMap& entry : entries)
        for (const char* key : {name, otherName})
            if (const QVariant value = entry.value(QLatin1String(key)); value.typeId() == QMetaType::QString)
                return value.toString().trimmed();
    return std::nullopt;
}

}  // namespace

std::optional<IOKitDevice::Description> IOKitDevice::usbDescription(const QString& bsdName) {
    const auto chain = entries(bsdName);
    const auto vendor = text(chain, "USB Vendor Name", "kUSBVendorString");
    const auto product = text(chain, "USB Product Name", "kUSBProductString");
    if (!vendor && !product) return std::nullopt;
    QStringList names;
    if (vendor) names << *vendor;
    if (product) names << *product;
    return Description{names.join(u' '), text(chain, "USB Serial Number", "kUSBSerialNumberString")};
}

std::optional<DeviceTest::USBLink> IOKitDevice::usbLink(const QString& bsdName) {
    for (const QVariantMap& entry : entries(bsdName)) {
        bool isNumber = false;
        const int version = entry.value(u"bcdUSB"_s).toInt(&isNumber);
        // Entries without a USB version are passed over; the first one with a version decides,
        // even if its speed turns out to be unknown.
        if (!isNumber) continue;
        // The version is binary-coded decimal: 0x0210 is 2.10, which a USB 3 device reports on a
        // USB 2 connection, while 0x0200 is plain USB 2.
        const bool supportsUSB3 = version >= 0x0210;
        if (const qint64 speed = entry.value(u"UsbLinkSpeed"_s).toLongLong(); speed > 0)
            return DeviceTest::USBLink{speed / 1'000'000, supportsUSB3};
        // Else a code for the speed.
        static const QMap<int, qint64> megabits{{1, 12}, {2, 1}, {3, 480}, {4, 5000}, {5, 10000}, {6, 20000}};
        const int code = entry.value(u"USBSpeed"_s).toInt();
        if (!megabits.contains(code)) return std::nullopt;
        return DeviceTest::USBLink{megabits[code], supportsUSB3};
    }
    return std::nullopt;
}
