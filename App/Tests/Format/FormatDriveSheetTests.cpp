/*
 * Plays through the life of a FormatDriveSheet without any drive: the sheet opens in its checking
 * state, then offer() or refuse() gives the verdict, and fail() reports an erasing that did not
 * work. The fixture notes the new name from each eraseRequested in a list, so the tests can tell a
 * request from a mere key press. No formatter is connected, hence the sheet stays in its erasing
 * state until a test calls fail(). The last test calls the static volumeName() directly.
 */
#include "Format/FormatDriveSheet.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>

#include "Design/Label.h"
#include "Platform/Preferences.h"

namespace {

class FormatDriveSheetTests : public testing::Test {
protected:
    FormatDriveSheetTests() {
        Preferences::set("app.language", QString("en"));
        QObject::connect(sheet, &FormatDriveSheet::eraseRequested, sheet,
                         [this](const DriveFormatter::Plan& plan) { erased << plan.newName; });
        sheet->open();
    }
    ~FormatDriveSheetTests() override {
        // The sheet may have deleted itself on closing; the QPointer is null then, and deleting
        // null does nothing.
        delete sheet;
        Preferences::remove("app.language");
    }

    Button* button(const QString& name) const {
        // Hidden buttons are passed over, so null means that the user can't see such a button,
        // even if the widget exists.
        for (auto* button : sheet->findChildren<Button*>())
            if (button->accessibleName() == name && button->isVisible()) return button;
        return nullptr;
    }
    static void press(QWidget* widget, Qt::Key key) {
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            // sendEvent delivers at once, so the effect can be checked as soon as press() returns.
            // A key the widget ignores goes on to its parents, up to the sheet.
            QKeyEvent event(type, key, Qt::NoModifier);
            QApplication::sendEvent(widget, &event);
        }
    }
    bool isOpen() const { return sheet && sheet->isVisible(); }

    const VolumeInfo volume{.mountPath = "/media/OLD", .name = "OLD"};
    // Declared after volume, because members are initialized in this order and the sheet is built
    // from it.
    const QPointer<FormatDriveSheet> sheet = new FormatDriveSheet(volume, nullptr);
    QStringList erased;
};

// The sheet is small while it checks the drive.
TEST_F(FormatDriveSheetTests, ShowsAllOfWhatWillBeErased) {
    // Lets the sheet be laid out in its small state first; otherwise the test would not see
    // whether offer() makes it grow.
    QApplication::processEvents();
    sheet->offer({.volume = volume,
                  .wholeDisk = "sdb",
                  .newName = "FILM_A",
                  .sample = {"Costumes and props.pdf", "Photos of the locations",
                             "Script, seventh version.pdf", "notes.txt"}});
    QApplication::processEvents();
    EXPECT_GE(sheet->width(), 560);
    // heightForWidth() is what the wrapped text needs at the label's present width. A lower label
    // would cut off lines.
    for (const auto* label : sheet->findChildren<Label*>())
        if (label->isVisible()) EXPECT_GE(label->height(), label->heightForWidth(label->width()));
}

TEST_F(FormatDriveSheetTests, ErasesOnlyWhatWasUnderstood) {
    EXPECT_FALSE(button("Erase and format"));
    sheet->offer({.volume = volume, .wholeDisk = "sdb", .newName = "FILM_A"});
    Button* erase = button("Erase and format");
    ASSERT_TRUE(erase);
    EXPECT_FALSE(erase->isEnabled());
    sheet->findChild<QCheckBox*>()->click();
    EXPECT_TRUE(erase->isEnabled());
    auto* name = sheet->findChild<QLineEdit*>();
    // A name of nothing but white space counts as empty, even with the box ticked.
    name->setText(" \t ");
    EXPECT_FALSE(erase->isEnabled());
    name->setText("  NORTHERN LIGHT A ");

    // Return must not erase, neither from the name field nor with the erase button itself as the
    // target; it takes a click.
    for (QWidget* widget : std::initializer_list<QWidget*>{name, erase}) press(widget, Qt::Key_Return);
    EXPECT_EQ(erased, QStringList());
    EXPECT_TRUE(isOpen());
    erase->click();
    // The blanks around the name go first, then it is cut to 11 characters: "NORTHERN" and the
    // space make 9, "LI" the rest.
    EXPECT_EQ(erased, QStringList("NORTHERN LI"));
    EXPECT_FALSE(erase->isEnabled() || button("Cancel")->isEnabled());
    // While the erasing runs, Escape may not close the sheet either.
    press(sheet, Qt::Key_Escape);
    EXPECT_TRUE(isOpen());

    sheet->fail("in use");
    EXPECT_TRUE(erase->isEnabled());
    // After a failure Return closes the sheet from wherever the focus is and does not ask for a
    // second erasing.
    press(sheet->focusWidget(), Qt::Key_Return);
    EXPECT_FALSE(isOpen());
    EXPECT_EQ(erased.size(), 1);
}

TEST_F(FormatDriveSheetTests, CanBeClosedWhileItChecksAndAfterARefusal) {
    EXPECT_TRUE(button("Cancel")->isEnabled());
    sheet->refuse("This is a card.");
    EXPECT_FALSE(button("Erase and format"));
    button("Close")->click();
    EXPECT_FALSE(isOpen());
}

TEST(FormatDriveName, IsCutToWhatTheFileSystemTakes) {
    const QString flags = u"🇩🇪🇫🇷"_s;  // four characters of Unicode's, two of people's
    // Twelve flags go in and eleven come out, each whole: the cut counts what people see as one
    // character, not the four UTF-16 units of a flag.
    EXPECT_EQ(FormatDriveSheet::volumeName(flags.repeated(6), DriveFormat::FileSystem::exfat),
              flags.repeated(5) + flags.left(4));
    // The 20 digits stay whole, though exfat would have cut them at 11.
    EXPECT_EQ(FormatDriveSheet::volumeName(" 12345678901234567890\t", DriveFormat::FileSystem::apfs),
              "12345678901234567890");
}

}  // namespace
