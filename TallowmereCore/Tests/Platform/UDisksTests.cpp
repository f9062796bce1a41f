/*
 * Puts a fake UDisks2 service on the bus and checks which methods UDisks calls, with which
 * options, and how it turns replies, errors and silence into results. Operations such as mount and
 * erase return an optional reason: empty means success, and a text says what went wrong. Most
 * tests record the calls in the service's handler and compare the list at the end, so order and
 * number count as well.
 */
#include "Platform/UDisks.h"

#include <gtest/gtest.h>

#include <QDBusArgument>
#include <QDBusObjectPath>
#include <mutex>

#include "Kit/FakeService.h"

using namespace std::chrono_literals;

namespace {

// UDisks2 with one drive, "sdb". Loop devices cannot be switched off and know nothing of their health.
class Drive {
public:
    // GetAll is answered from the properties and leaves no trace. Any other call succeeds, and its
    // name and options are kept for the checks.
    QDBusMessage answer(const QDBusMessage& call) {
        const std::lock_guard guard(lock);
        if (call.member() != "GetAll") {
            calls << call.member();
            options = qdbus_cast<QVariantMap>(call.arguments().value(0));
            return call.createReply();
        }
        // Drops the first three parts of the name, so that org.freedesktop.UDisks2.Drive.Ata
        // becomes Drive.Ata, the key used in the properties.
        const QString interface = call.arguments().value(0).toString().section('.', 3);
        if (!properties.contains(interface))
            return call.createErrorReply(QDBusError::InvalidArgs, "No such interface");
        return call.createReply(properties[interface]);
    }

    std::mutex lock;
    // The block device leads to its drive through this path. Health and release depend on
    // properties of the drive, not of the block device.
    QMap<QString, QVariantMap> properties{
        {"Block", {{"Drive", QVariant::fromValue(QDBusObjectPath("/org/freedesktop/UDisks2/drives/T5"))}}}};
    QStringList calls;
    QVariantMap options;  // of the last call
};

}  // namespace

TEST(UDisks, ReadsTheHealthOfADrive) {
    // Without the ATA interface nothing is known. A SmartUpdated of 0 means that the values were
    // never read, so SmartFailing counts only when that time is set.
    const struct {
        std::optional<QVariantMap> ata;
        SMARTStatus expected;
    } cases[] = {
        {std::nullopt, SMARTStatus::unknown},
        {QVariantMap{{"SmartSupported", false}}, SMARTStatus::notSupported},
        {QVariantMap{{"SmartSupported", true}, {"SmartUpdated", 0ull}}, SMARTStatus::unknown},
        {QVariantMap{{"SmartSupported", true}, {"SmartUpdated", 9ull}, {"SmartFailing", false}},
         SMARTStatus::verified},
        {QVariantMap{{"SmartSupported", true}, {"SmartUpdated", 9ull}, {"SmartFailing", true}},
         SMARTStatus::failing},
    };
    Drive drive;
    FakeService service("org.freedesktop.UDisks2",
                        [&](const QDBusMessage& call) { return drive.answer(call); });
    for (const auto& entry : cases) {
        {
            const std::lock_guard guard(drive.lock);
            // Removed first, because the entry of the case before would otherwise remain when a
            // case has none.
            drive.properties.remove("Drive.Ata");
            if (entry.ata) drive.properties["Drive.Ata"] = *entry.ata;
        }
        EXPECT_EQ(UDisks(10s).health("sdb"), entry.expected);
    }
    // GetAll does not touch the options, so these come from another call that health makes.
    EXPECT_EQ(drive.options, (QVariantMap{{"auth.no_user_interaction", true}, {"nowakeup", true}}))
        << "It would ask for a password, or wake a disk";
}

TEST(UDisks, SwitchesADriveOffWhenToldToButNeverACardReader) {
    Drive drive;
    FakeService service("org.freedesktop.UDisks2",
                        [&](const QDBusMessage& call) { return drive.answer(call); });
    // Four releases give three calls. A drive with fixed media is left alone at first and powered
    // off when told to. One with removable media is ejected both times, since powering it off
    // would take the whole reader away.
    for (const bool hasCard : {false, true}) {
        drive.properties["Drive"] = {{"MediaRemovable", hasCard}};
        UDisks(10s).release("sdb", false);
        UDisks(10s).release("sdb", true);
    }
    EXPECT_EQ(drive.calls, (QStringList{"PowerOff", "Eject", "Eject"}));
}

// A drive drops out while it is formatted, and the next card gets its name.
TEST(UDisks, ErasesNoOtherDiskOfThatName) {
    for (const auto error : {QDBusError::Failed, QDBusError::UnknownMethod}) {
        std::atomic<bool> isReplaced = false;
        QStringList calls;
        FakeService service("org.freedesktop.UDisks2", [&](const QDBusMessage& call) {
            calls << call.member();
            if (call.member() == "Format") return call.createReply();
            // From here on the check given to UDisks reports another drive. This happens while the
            // request is being answered, so a check made only before the call would miss it.
            isReplaced = true;
            return call.createErrorReply(error, "Error wiping the device");
        });
        UDisks udisks(10s, [&] { return isReplaced ? UDisks::Failure("another drive") : std::nullopt; });
        EXPECT_EQ(udisks.erase("sdb"), std::nullopt);
        // The reason comes from the check and not from the D-Bus error, and no third call follows:
        // after a failure the disk is checked again before anything else is tried.
        EXPECT_EQ(udisks.makeExFAT("sdb", {"FILM_A", "FILM"}), "another drive");
        EXPECT_EQ(calls, (QStringList{"Format", "CreatePartitionAndFormat"}));
    }
}

TEST(UDisks, AsksForNoPasswordUnlessItMay) {
    std::mutex lock;
    QStringList silent;
    FakeService service("org.freedesktop.UDisks2", [&](const QDBusMessage& call) {
        const std::lock_guard guard(lock);
        const auto options = qdbus_cast<QVariantMap>(call.arguments().value(0));
        // Only calls that forbid a password prompt are listed. Of the four calls below these are
        // the two made with mayAskUser off.
        if (options.value("auth.no_user_interaction").toBool()) silent << call.member();
        return call.createReply();
    });
    for (const bool mayAskUser : {true, false}) {
        UDisks udisks(10s);
        udisks.mayAskUser = mayAskUser;
        udisks.unmount("sdb1");
        udisks.mount("sdb1", "ro");
    }
    EXPECT_EQ(silent, (QStringList{"Unmount", "Mount"}));
}

TEST(UDisks, DoesNotWaitForAServiceThatIsStuck) {
    // The empty message stands for a service that never answers, so each call has to end by its
    // own limit of 200 ms. The 10 s below leave room for a slow machine but are still less than
    // the usual D-Bus timeout of 25 s.
    FakeService service("org.freedesktop.UDisks2", [](const QDBusMessage&) { return QDBusMessage(); });
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(UDisks(200ms).mount("sdb1", "ro"));
    EXPECT_EQ(UDisks(200ms).health("sdb"), SMARTStatus::unknown);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
}

TEST(UDisks, SaysSoWhenThereIsNoService) {
    FakeService service("org.example.Other", [](const QDBusMessage&) { return QDBusMessage(); });
    EXPECT_TRUE(UDisks(10s).mount("sdb1", "ro")->contains("UDisks2"));
    // Now the bus itself cannot be reached, not just the service.
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nowhere");
    EXPECT_TRUE(UDisks(10s).mount("sdb1", "ro"));
}
