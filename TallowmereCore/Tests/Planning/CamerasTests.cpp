/*
 * Lets the simulated cameras of the test kit write cards and checks that the application's own
 * code recognises them. Other tests build on these cameras, so a wrong layout would make them
 * prove nothing. The first test inspects a card after each take, thoroughly and with the quick
 * check. The second follows a camera through inserting, erasing, renumbering and formatting, and
 * makes sure that content depends on the camera and on what it has shot so far.
 */
#include "Kit/Cameras.h"

#include <gtest/gtest.h>

#include <QFile>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Planning/CardInspector.h"
#include "Planning/QuickCardCheck.h"
#include "Scan/FileScanner.h"

// What the kit's cameras write is what the application knows as cards.
namespace {

// Issues that merely inform are left out, as a good card may have them.
QStringList warnings(const CardInfo& card) {
    QStringList codes;
    for (const Issue& issue : card.issues)
        if (issue.severity != Severity::info) codes << issue.code;
    return codes;
}

TEST(Cameras, TheirCardsAreRecognised) {
    struct Case {
        Camera::Model model;
        CardFamily family;
        const char* device;  // the model, or else the maker
        const char* roll;
        qsizetype clips;  // of three takes
    };
    using enum Camera::Model;
    const Case cases[] = {
        {fx6, CardFamily::sonyXDCAM, "FX6", "A001", 3},
        {fx3, CardFamily::sonyXAVCS, "FX3", "", 3},
        {arri, CardFamily::arri, "ARRI", "A001", 3},
        {red, CardFamily::red, "RED", "A001", 3},
        {blackmagic, CardFamily::braw, "Blackmagic Design", "A001", 3},
        {canon, CardFamily::canon, "", "", 3},
        {dji, CardFamily::dji, "DJI", "", 3},
        {olderDJI, CardFamily::dji, "DJI", "", 3},
        {gopro, CardFamily::gopro, "GoPro", "", 3},
        {recorder, CardFamily::sound, "Mixer 8", "", 3},
        {pocketRecorder, CardFamily::sound, "SoundDev: Mixer 8 4FA3B2C1", "", 3},
        {photo, CardFamily::photo, "", "", 0},
    };
    // A model added to the kit needs a row here, or the test stops.
    ASSERT_EQ(std::size(cases), Camera::all().size());
    for (const Case& test : cases) {
        Camera camera(test.model);
        SCOPED_TRACE(camera.name());
        const TemporaryFolder card;
        // After the first clip already: what a card is called then stays.
        for (int takes = 1; takes <= 3; ++takes) {
            // The takes add up on one card: after the second call there are two.
            camera.shoot(card.path());
            // Scanned anew after each take, since the inspector works on the list of files it is
            // given.
            const CardInfo info = CardInspector::inspect(card.path(), FileScanner().scan(card.path()));
            EXPECT_EQ(info.family, test.family);
            // The model if it is known, else the manufacturer, else an empty text, which is what
            // the table has for canon and photo.
            EXPECT_EQ(info.model.value_or(info.manufacturer.value_or(QString())), test.device);
            EXPECT_EQ(info.rollFromNames.value_or(QString()), test.roll);
            // With 3 in the table this expects 1, 2 and 3 clips in turn, and with 0, for photos,
            // none each time.
            EXPECT_EQ(info.clips.size(), std::min<qsizetype>(takes, test.clips));
            EXPECT_EQ(warnings(info), QStringList());
            EXPECT_EQ(quickCardCheck(card.path(), false), CardAnswer::card);
        }
    }
}

TEST(Cameras, GoOnWithACard) {
    for (const Camera::Model model : Camera::all()) {
        Camera camera(model);
        SCOPED_TRACE(camera.name());
        const TemporaryFolder card;
        const QStringList first = camera.shoot(card.path(), 2);
        EXPECT_EQ(camera.footage(card.path()).size(), first.size());
        // The listing has an entry for each path that changes with the content. It is the measure
        // for the rest of the test.
        const auto before = TestFiles::listing(card.path());

        // Footage never changes, and some small file does.
        camera.insert(card.path());
        const QStringList more = camera.shoot(card.path());
        const auto after = TestFiles::listing(card.path());
        int rewritten = 0;
        for (auto file = before.begin(); file != before.end(); ++file) {
            // Nothing may vanish while the camera goes on. The test ends here, as the next line
            // reads the entry.
            ASSERT_TRUE(after.contains(file.key()));
            if (after[file.key()] == *file) continue;
            ++rewritten;
            // A file that was rewritten may be one of the camera's small files, but not a take
            // from before.
            EXPECT_FALSE(first.contains(file.key()));
        }
        // Without a rewritten file the kit would not show the application what happens on real
        // cards.
        EXPECT_GT(rewritten, 0);

        camera.erase(card.path(), more.first());
        EXPECT_FALSE(camera.footage(card.path()).contains(more.first()));

        // The same names again, and other content.
        camera.renumber();
        camera.format(card.path());
        // The numbers start over, so the names are those of the first two takes.
        EXPECT_EQ(camera.shoot(card.path(), 2), first);
        const auto again = TestFiles::listing(card.path());
        // A clip of the same name is another recording; whoever compares names alone would miss
        // it.
        for (const QString& clip : first) EXPECT_NE(again[clip], before[clip]);

        // A fresh camera of the same model and number writes the same bytes for the same takes, so
        // tests can be repeated. One with number 2 must differ.
        Camera same(model), other(model, {.number = 2});
        const TemporaryFolder second, third;
        same.shoot(second.path(), 2);
        EXPECT_EQ(TestFiles::listing(second.path()), before);
        other.shoot(third.path(), 2);
        // Names may differ between two cameras, too. value() then gives an empty entry, which is
        // unequal as well.
        for (const QString& clip : other.footage(third.path()))
            EXPECT_NE(TestFiles::listing(third.path())[clip], before.value(clip));
    }
}

}  // namespace
