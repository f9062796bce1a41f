// What the parts of the page say.
#include <gtest/gtest.h>

#include "Platform/Preferences.h"
#include "Today/DayPlanBox.h"
#include "Today/DrivesRow.h"
#include "Today/EmptyToday.h"
#include "Today/ProxyStatusLine.h"
#include "Today/TodayNotices.h"

namespace {

// The tests compare texts word for word, so the language is English for each of them. It is
// removed afterwards, or later tests in the same process would inherit it.
class TodayTexts : public testing::Test {
protected:
    TodayTexts() { Preferences::set(u"app.language"_s, u"en"_s); }
    ~TodayTexts() override { Preferences::remove(u"app.language"_s); }
};

// Drives made here have 4 TB of capacity, and only the free space in bytes varies. The name also
// serves as the id.
DriveTileState drive(const QString& name, quint64 available) {
    return {.id = name,
            .name = name,
            .volume = VolumeInfo{.name = name, .capacity = 4'000'000'000'000, .available = available}};
}

}  // namespace

TEST_F(TodayTexts, NamesTheDrivesThatAreNearlyFull) {
    const auto full = [](const QList<DriveTileState>& drives) {
        return drivesRow({.destinations = drives}).full.text;
    };
    // On these 4 TB drives exactly 100 GB free is still enough, and one byte less is not. The
    // destination without a volume is not named, as nothing is known of its space.
    EXPECT_EQ(full({drive("A", 100'000'000'000), {.id = "away"}}), "");
    EXPECT_EQ(full({drive("A", 99'999'999'999), drive("B", 0)}),
              "“A”, “B” is full. Connect two new drives; Vasterline takes them for this project.");
}

TEST_F(TodayTexts, AsksForDrivesUntilThereAreTwo) {
    EXPECT_FALSE(drivesRow({}).hint.isEmpty());
    EXPECT_FALSE(drivesRow({.destinations = {drive("A", 0)}}).hint.isEmpty());
    EXPECT_EQ(drivesRow({.destinations = {drive("A", 0), drive("B", 0)}}).hint, "");
    // Neither drive is a destination yet, but two that could be used are there, so the hint falls
    // silent.
    DriveTileState blank = drive("BLANK", 63'990'000'000);
    blank.isBlank = true;
    const DrivesRowContent row = drivesRow({.others = {blank, drive("B", 0)}});
    EXPECT_EQ(row.hint, "");
    EXPECT_EQ(row.drives[0].kind, "empty, only by click");
    EXPECT_EQ(row.drives[1].kind, "other drive");
    DriveTileState camera = drive("SSD", 1'000'000'000'000);
    // A drive with clips does not count as one of the two, so the hint stays. What may be done
    // with it depends on its list: in withClips it can only be copied, in others it can also be
    // used as a destination. Neither allows formatting.
    camera.holdsClips = true;
    const DrivesRowContent alone = drivesRow({.others = {camera}});
    EXPECT_FALSE(alone.hint.isEmpty());
    const auto readOnly = drivesRow({.withClips = {camera}}).drives.first();
    EXPECT_TRUE(readOnly.canCopy && !readOnly.canUse && !readOnly.canFormat);
    const auto shown = alone.drives.first();
    EXPECT_EQ(shown.kind, "has clips, only by click");
    EXPECT_TRUE(shown.canUse);
    EXPECT_EQ(shown.tile.location, "Its clips are not copied");
    // Once ofCamera is set, the location names it in place of the general sentence about the
    // clips.
    camera.ofCamera = u"DCIM"_s;
    EXPECT_EQ(driveTile(camera).location, "Not copied: DCIM");
    EXPECT_TRUE(shown.canCopy && !shown.canFormat);
    // A drive with the identifier of another cannot be used or copied, only formatted. It is still
    // listed, with the name of its twin as the reason.
    DriveTileState clone = drive("B", 0);
    clone.twin = "A";
    const auto twin = drivesRow({.twins = {clone}}).drives.first();
    EXPECT_EQ(twin.kind, "same identifier as “A”") << "or it is nowhere to be seen";
    EXPECT_TRUE(twin.canFormat && !twin.canUse && !twin.canCopy);
}

// Whoever has put two drives on the table is not told to connect two drives.
TEST_F(TodayTexts, AsksForNoDriveThatIsThere) {
    // The wording depends on whether the drives on the table would do. With no destination, one
    // other drive still means "connect" and two mean "choose"; with one destination and three
    // others, it is "choose a second".
    const struct {
        qsizetype destinations, others;
        const char* text;
    } cases[] = {
        {0, 0, "Connect two destination drives"},    {0, 1, "Connect a second destination drive"},
        {0, 2, "Choose two destination drives"},     {1, 0, "Connect a second destination drive"},
        {1, 3, "Choose a second destination drive"}, {2, 1, "Insert a card. Vasterline does the rest."},
    };
    for (const auto& one : cases) {
        Project project(u"Film"_s);
        // Default-made destinations will do, since the expected texts differ only by their number.
        project.destinations.resize(one.destinations);
        const EmptyTodayContent content = emptyToday(project, one.others);
        EXPECT_EQ(content.text, one.text);
        // The button is mentioned only when a destination is missing and there is a drive to click
        // on: for 0 and 1, 0 and 2, and 1 and 3.
        EXPECT_EQ(content.detail.contains("Use as destination"), one.destinations < 2 && one.others > 0);
    }
    EXPECT_TRUE(drivesRow({.destinations = {drive("A", 0)}}).hint.contains("second"));
    // If drives are not taken by themselves, the hint must not promise it.
    EXPECT_FALSE(drivesRow({.takesDrives = false}).hint.contains("automatically"));
}

TEST_F(TodayTexts, WarnsBeforeTheSpaceRunsOut) {
    // Each drive entry holds a name, the free bytes and whether they are enough. The flag decides
    // and not the number: "A" has 1 byte free here and still passes.
    SpaceForecast::Result forecast{
        .cardsExpected = 2, .bytesNeeded = 200'000'000'000, .drives = {{"A", 1, true}}};
    EXPECT_EQ(spaceForecast(forecast).text,
              "Enough space for the rest of the day: 2 card(s) expected, about 200 GB per drive.");
    // Only the drives whose flag is false are named, so "C" does not appear in the warning.
    forecast.drives = {{"A", 1'000'000'000, false}, {"B", 2'000'000'000, false}, {"C", 1, true}};
    const QString tight =
        "Space is getting tight: 2 expected card(s) need about 200 GB per drive. “A” has only 1 GB, “B” has only 2 GB free. Bring another drive today.";
    EXPECT_EQ(spaceForecast(forecast).text, tight + " (rough estimate, no cards in this project yet)");
    // The note about a rough estimate goes away once the forecast rests on the history; the rest
    // of the sentence stays the same.
    forecast.fromHistory = true;
    EXPECT_EQ(spaceForecast(forecast).text, tight);
    // The drives are still marked as too small, but with no card expected there is nothing to warn
    // about.
    forecast.cardsExpected = 0;
    EXPECT_EQ(spaceForecast(forecast).text, "");
}

TEST_F(TodayTexts, ListsTheLastProxyErrors) {
    QStringList errors;
    for (int number = 1; number <= 12; ++number) errors += QString::number(number);
    const ProxyStatus status = proxyStatus(3, 0, {}, errors);
    EXPECT_EQ(status.text, "Proxies done (3)");
    EXPECT_EQ(status.errors, "12 errors");
    // All 12 errors are counted but only the last ten are listed: mid(2) skips "1" and "2" and
    // leaves "3" to "12" in their order.
    EXPECT_EQ(status.errorList.split('\n'), errors.mid(2));
    EXPECT_EQ(proxyStatus(3, 2, {}, {}).text, "Proxies: 3 done, 2 waiting");
    // The counts are those of the first call. With nothing waiting and no errors, the line has
    // nothing to say and stays empty.
    EXPECT_EQ(proxyStatus(3, 0, {}, {}).text, "");
}

TEST_F(TodayTexts, SaysOfAFinishedCardWhetherItMayBeFormatted) {
    const VerifiedCopy copy{.physicalIdentity = "A", .mhlFile = "list"}, other{.physicalIdentity = "B"};
    CardRecord record{.roll = "A004", .copies = {copy, copy, copy}};
    // The three copies get identities of their own, so they stand for three different drives.
    record.copies[1].physicalIdentity = "B";
    record.copies[2].physicalIdentity = "C";
    // A damaged copy no longer counts as verified but stays in the total, hence 2 of 3 below.
    record.copies[2].damagedAt = Date();
    const auto banner = [&](CardSituation situation) {
        return resultBanner(record, {situation, text("Darum.", "That is why.")});
    };
    EXPECT_EQ(banner(CardSituation::safe).title, "A004 is safe to format");
    EXPECT_EQ(banner(CardSituation::safe).detail, "2 of 3 copies verified · checksum list written");
    // The second copy has no list file, and one such copy is enough for the list to be called
    // missing.
    record.copies = {copy, other};
    EXPECT_EQ(banner(CardSituation::safe).detail, "2 of 2 copies verified · checksum list missing");
    EXPECT_EQ(banner(CardSituation::notices).title, "A004 is backed up");
    // In these four situations the detail gives the reason that was passed in, where a good card
    // has its number of copies.
    for (const auto situation : {CardSituation::copyMissing, CardSituation::incomplete,
                                 CardSituation::holdsMore, CardSituation::doubtful}) {
        EXPECT_EQ(banner(situation).title, "Do not format A004");
        EXPECT_EQ(banner(situation).detail, "That is why.");
    }
}
