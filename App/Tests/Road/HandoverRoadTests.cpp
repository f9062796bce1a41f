/*
 * Builds a shooting day on two drives, then starts the application on the same Support folder and
 * reads the lists it writes for the editors. Three records of one production lie there beside a
 * card of another. Each list is turned into clip names and start timecodes and compared with what
 * ffprobe reads from the copied files. The stores are flushed first, because the application
 * starts from what is on disk.
 */
#include <gtest/gtest.h>

#include <QDir>

#include "Automation/ReportRebuild.h"
#include "DrivenApp.h"
#include "Kit/CameraFiles.h"
#include "Kit/Command.h"
#include "Kit/OtherPrograms.h"
#include "Kit/TestClips.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestProduction.h"
#include "Support/Paths.h"

// A shooting day with its usual turns: an analysis that somebody skipped, a project whose name was corrected,
// reports in another language, a card that was copied twice, and drives that another computer uses too. The
// editors get every clip once, and know when it begins.
namespace {

// All four strings must describe the same clip, since ffmpeg gets two of them and the camera's
// metadata the others.
struct Speed {
    QString rate;     // of pictures, as ffmpeg is told
    QString sony;     // as the camera calls it
    QString start;    // of the timecode
    // The value has two digits each for frames, seconds, minutes and hours, in that order:
    // 00000010 is 10:00:00:00.
    QString changes;  // the same, as the camera writes it
};

const Speed film{
    u"24000/1001"_s, u"23.98p"_s, u"10:00:00:00"_s,
    u"<LtcChangeTable tcFps=\"24\" halfStep=\"false\"><LtcChange frameCount=\"0\" value=\"00000010\"/></LtcChangeTable>"_s};
// With halfStep a count covers two pictures, and a flag marks the second. In 23050080 the 80 is
// that flag, so 23 becomes 2 × 23 + 1 = 47, at 5 seconds.
const Speed fast{
    u"50"_s, u"50p"_s, u"00:00:05:47"_s,
    u"<LtcChangeTable tcFps=\"25\" halfStep=\"true\"><LtcChange frameCount=\"0\" value=\"23050080\"/></LtcChangeTable>"_s};
// Here the flag sits in the seconds, 83 being 80 plus 3, and 54 is frame 14 plus 40 for drop
// frame: 2 × 14 + 1 = 29. The semicolon tells ffmpeg the same.
const Speed slowed{
    u"60000/1001"_s, u"59.94p"_s, u"00:00:03;29"_s,
    u"<LtcChangeTable tcFps=\"30\" halfStep=\"true\"><LtcChange frameCount=\"0\" value=\"54830000\"/></LtcChangeTable>"_s};

void shoot(const TestDrive& card, const QString& clip, const Speed& speed, const QString& serial = u"1"_s) {
    CameraFiles::makeSonyClip(card.path(), clip,
                              {.serial = serial, .rate = speed.sony, .timecode = speed.changes});
    TestClips::make(
        u"%1/XDROOT/Clip/%2.MXF"_s.arg(card.path(), clip),
        u"-f lavfi -i testsrc2=s=320x180:r=%1:d=2 -f lavfi -i sine=r=48000:d=2"_s.arg(speed.rate),
        u"-c:v mpeg2video -b:v 4M -c:a pcm_s16le -metadata comment=%1 -timecode %2"_s.arg(clip, speed.start));
}

// What the clip itself says, to another program.
QString timecodeOf(const QString& clip) {
    // nk=1 and nw=1 leave out the key and the section lines, so only the value remains.
    return QString::fromUtf8(
               runTool(u"ffprobe"_s, {u"-v"_s, u"error"_s, u"-show_entries"_s, u"format_tags=timecode"_s,
                                      u"-of"_s, u"default=nk=1:nw=1"_s, clip}))
        .trimmed();
}

QStringList reportsOn(const TestDrive& drive) {
    // Both endings count, because the name of a report follows the project's language. find
    // promises no order, hence the sort below.
    const QString found = QString::fromUtf8(runTool(
        u"find"_s, {drive.path(), u"-name"_s, u"*Report.pdf"_s, u"-o"_s, u"-name"_s, u"*bericht.pdf"_s}));
    QStringList names;
    for (const QString& file : found.split(u'\n', Qt::SkipEmptyParts)) names << Paths::name(file);
    names.sort();
    return names;
}

TEST(HandoverRoad, EditorsGetEveryClipOfTheDayOnce) {
    NEEDS_DISKS();
    const TestDrive one({.name = "FILM_A"}), two({.name = "FILM_B", .fileSystem = "exfat"});
    const QStringList drives{one.path(), two.path()};
    {
        // The block ends this card's life before the production's own A001 is made.
        const TestDrive card({.name = "A001", .fileSystem = "exfat"});
        shoot(card, "A001C009_260301XY", film, "9");
        TestProduction other;
        ASSERT_FALSE(other.offload(card.path(), drives).record.reportFiles.isEmpty());
    }
    const QStringList theirs = reportsOn(one);
    ASSERT_EQ(theirs.size(), 1);

    TestProduction production(TestFolder::path() + "/Support");
    QList<QUuid> cards;
    const TestDrive first({.name = "A001", .fileSystem = "exfat"});
    shoot(first, "A001C001_260301AB", film);
    cards << production.offload(first.path(), drives).record.id;

    production.context->projects->mutate(production.project().id,
                                         [](Project& project) { project.name = "Was nun, Anna"; });
    const TestDrive second({.name = "B001", .fileSystem = "exfat"});
    shoot(second, "B001C001_260301AB", fast, "2");
    shoot(second, "B001C002_260301AB", slowed, "2");
    // Stops a run when its analysis begins. Both copies of the second card go through it, and its
    // clips must reach the editors all the same.
    const auto skip = [](CardPipeline& pipeline, const PipelineEvent& event) {
        if (event.stage == PipelineStage::analysing) pipeline.cancel->cancel();
    };
    const CardRecord skipped = production.offload(second.path(), drives, skip).record;
    EXPECT_TRUE(skipped.clipTests.isEmpty());
    cards << skipped.id;

    production.context->projects->mutate(
        production.project().id, [](Project& project) { project.settings.language = ReportLanguage::en; });
    // The same card comes back with one more clip, and its record has to go on under the same id.
    shoot(first, "A001C002_260301AB", film);
    EXPECT_EQ(production.offload(first.path(), drives).record.id, cards[0]);
    // freshCopy gives a record of its own to clips that were already copied. The three records now
    // hold 2 + 2 + 2 clips, four of them different.
    const PreparedCard again = production.prepare(second.path(), drives, {.freshCopy = true});
    cards << production.run(again, {}, skip).record.id;
    ASSERT_NE(cards[2], cards[1]);
    // This record's report is older than the change of language, and no later run writes it again.
    ASSERT_TRUE(ReportRebuild::run(*production.context, cards[1]));

    // One report for each record, and theirs.
    for (const TestDrive* drive : {&one, &two}) {
        // An old report left beside its translation would make five.
        QStringList reports = reportsOn(*drive);
        EXPECT_EQ(reports.size(), 4) << reports.join(u' ').toStdString();
        EXPECT_EQ(reports.filter(u"Card_Report"_s).size(), 3) << reports.join(u' ').toStdString();
        EXPECT_TRUE(reports.contains(theirs.first()));
    }

    production.context->history->flush();
    production.context->projects->flush();

    DrivenApp app;
    const auto comes = [&](const QString& text) { return app.shows(text, std::chrono::seconds(200)); };
    CLICKS("Day close");
    SEES("3 cards from today on 2 drives.");
    CLICKS("Quick check");
    ASSERT_TRUE(comes("All copies are unchanged and match each other.")) << app.texts().toStdString();
    CLICKS("Write day report");
    ASSERT_TRUE(comes("Make editing handover …")) << app.texts().toStdString();
    const TemporaryFolder editors;
    CLICKS("Make editing handover …");
    ASSERT_TRUE(app.type(editors.path()));
    ASSERT_TRUE(app.press("Return"));
    ASSERT_TRUE(comes("Done: Was nun, Anna_DT")) << app.texts().toStdString();
    EXPECT_TRUE(app.texts().contains("4 clips")) << app.texts().toStdString();
    // The folder was empty before, so the handover is its only entry, once the dot entries are
    // left out.
    const QString folder = editors.path(QDir(editors.path()).entryList(QDir::Dirs | QDir::NoDotAndDotDot)[0]);
    const auto text = [&](const QString& name) {
        return QString::fromUtf8(TestFiles::read(folder + u'/' + name));
    };

    QMap<QString, QString> starts;  // by clip, as the clips themselves say
    const auto resolve = OtherPrograms::readCSV(text("Resolve.csv"));
    ASSERT_EQ(resolve.size(), 5);
    for (const QStringList& line : resolve.mid(1)) {
        const QString name = line[0].chopped(4);
        EXPECT_FALSE(starts.contains(name)) << name.toStdString();
        // Column 1 is the folder, so ffprobe reads the very file that the list leads to.
        starts[name] = timecodeOf(line[1] + u'/' + line[0]);
        EXPECT_EQ(line[13], starts[name]) << name.toStdString();
        EXPECT_EQ(line[7], name.startsWith('A') ? "1" : "2");  // the camera's serial number
    }
    // QMap sorts its keys. A001C009, from the other production, must not appear.
    EXPECT_EQ(starts.keys(), QStringList({"A001C001_260301AB", "A001C002_260301AB", "B001C001_260301AB",
                                          "B001C002_260301AB"}));
    EXPECT_EQ(starts["B001C001_260301AB"], fast.start);
    EXPECT_EQ(starts["B001C002_260301AB"], slowed.start);

    QMap<QString, QString> listed;
    for (const QStringList& line : OtherPrograms::readCSV(text("Clipliste.csv")))
        if (line[0] != "Clip") {
            EXPECT_FALSE(listed.contains(line[0]));
            EXPECT_FALSE(line[3].isEmpty());  // the checksum
            listed[line[0]] = line[8];
        }
    EXPECT_EQ(listed, starts);

    // Shared by all three files, so that a clip listed under two rates is noticed.
    QMap<QString, QString> logged;
    for (const auto& [name, rate] :
         {std::pair{"Avid.ale", "23.976"}, {"Avid_50fps.ale", "50"}, {"Avid_59.94fps.ale", "59.94"}}) {
        const QStringList lines = text(name).trimmed().split('\n');
        EXPECT_TRUE(lines.contains(u"FPS\t%1"_s.arg(rate))) << name;
        // The rows follow the line Data. Without the trim above, the last line break would leave
        // an empty row that has no rate.
        for (const QString& line : lines.mid(lines.indexOf("Data") + 1)) {
            const QStringList cells = line.split('\t');
            EXPECT_EQ(cells.last(), rate);
            EXPECT_FALSE(logged.contains(cells[0]));
            logged[cells[0]] = cells[3];
        }
    }
    EXPECT_EQ(logged, starts);

    const QString xml = text("Premiere_FCP7.xml");
    EXPECT_EQ(OtherPrograms::readXML(xml, "count(//clip)"), "4");
    for (auto start = starts.begin(); start != starts.end(); ++start)
        EXPECT_EQ(OtherPrograms::readXML(xml, u"//clip[name='%1']//timecode/string"_s.arg(start.key())),
                  *start);
}

}  // namespace
