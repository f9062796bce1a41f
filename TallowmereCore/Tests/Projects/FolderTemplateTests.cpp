/*
 * Follows a folder template from checking to the finished path. validate() lists what is wrong
 * with the text, path() fills in the values level by level, sanitize() makes a name fit for a file
 * system, and resolve() joins names to a base folder and refuses those that could lead elsewhere.
 * preview() and tree() draw the result as indented text. One test creates the cleaned names on
 * real file systems to back up the rules.
 */
#include "Projects/FolderTemplate.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/TestDrive.h"
#include "Support/TMError.h"

namespace {

using Kind = FolderTemplate::ValidationError::Kind;

TEST(FolderTemplate, RendersLevels) {
    const TemplateValues example = TemplateValues::example();
    TemplateValues gaps = example;
    gaps.camname = gaps.location = "";
    gaps.date.reset();
    TemplateValues odd = example;
    odd.project = "Dreh: Teil 1/2";
    odd.roll = "{project}";
    odd.date.reset();
    odd.dateString = "heute";

    struct Case {
        const char* folderTemplate;
        TemplateValues values;
        QString path;
    };
    // An empty value takes its separators along: with no date, "DT{day}_{date}" becomes "DT03",
    // and a level with nothing left disappears. Once a value is empty, the remaining runs of
    // separators shrink too, so "A__{roll}--{location} _" gives "A_A001". Values are not expanded
    // a second time, which is why a roll named "{project}" stays as it is. {Project} and {foo}
    // count as empty placeholders, while {roll2} is plain text.
    const Case cases[] = {
        {"{project}/DT{day}_{date}/{camname}_{model}/{roll}", example,
         "Terra Explore/DT03_2026-12-20/A-Cam_FX6/A001"},
        {"{project}/DT{day}_{date}/{camname}_{model}/{roll}", gaps, "Terra Explore/DT03/FX6/A001"},
        {"{camname}_{location}/{roll}", gaps, "A001"},
        {"DT{day}_{date:yyyyMMdd}/{date:HH:mm}/{date:EEE d. MMM ''yy}", example,
         "DT03_20261220/00-00/Sun 20. Dec '26"},
        {"{date:}_{roll:x}", example, "A001"},
        {"{date:yyyy}/{Project}/{foo}/{roll2}", odd, "heute/{roll2}"},
        {"A__{roll}/_{roll}-", example, "A__A001/_A001-"},  // no value was empty
        {"A__{roll}--{location} _", gaps, "A_A001"},
        {"//{project}//{roll}/", odd, "Dreh- Teil 1-2/{project}"},
        {" . /a..b/", example, "a.b"},
    };
    for (const Case& test : cases)
        EXPECT_EQ(FolderTemplate::path(test.folderTemplate, test.values), test.path) << test.folderTemplate;
}

TEST(FolderTemplate, SanitizesNames) {
    // Invisible characters go before dots are merged, otherwise "a.\t.b" would keep two dots.
    // Names of up to 200 bytes stay whole and longer ones are cut to 120 characters. 120 times "ä"
    // may then keep its 240 bytes, but 360 bytes are too many and are cut to whole characters
    // within 200: 66 times 3 makes 198.
    const std::pair<QString, QString> cases[] = {
        {"...", ""},
        {"a..b", "a.b"},
        {"a.\t.b\u200b", "a.b"},
        {"a:b\\c/d", "a-b-c-d"},
        {"Was nun?", "Was nun-"},
        {"*\"<>|", "-----"},
        {" .x. ", "x"},
        {"a\u0308", "ä"},
        {QString(201, 'a'), QString(120, 'a')},
        {QString(200, 'a'), QString(200, 'a')},
        {QString(100, u'ä'), QString(100, u'ä')},
        {QString(101, u'ä'), QString(101, u'ä')},   // 202 bytes, within 120 characters
        {QString(121, u'ä'), QString(120, u'ä')},   // 240 bytes
        {QString(120, u'語'), QString(66, u'語')},  // 360 bytes become 198
        {QString("👍🏽").repeated(40),
         QString("👍🏽").repeated(25)},  // 8 bytes each, never cut inside
    };
    for (const auto& [name, expected] : cases) EXPECT_EQ(FolderTemplate::sanitize(name), expected);

    // One endless character is still a name.
    const QString stacked = FolderTemplate::sanitize("a" + QString(500, QChar(0x0323)));
    // All 500 marks belong to one visible character of about 1000 bytes. Cutting between whole
    // characters would leave nothing, so here the cut has to go inside.
    EXPECT_FALSE(stacked.isEmpty());
    EXPECT_LE(stacked.toUtf8().size(), 200);

    // Half a surrogate pair must not switch the cleaning off.
    EXPECT_FALSE(FolderTemplate::sanitize(QString("a/") + QChar(0xd800)).contains('/'));
}

TEST(FolderTemplate, RealDrivesTakeTheNames) {
    NEEDS_DISKS();
    QString everything;
    // Starts at 1, which leaves out the null character.
    for (char16_t c = 1; c < 256; ++c) everything += QChar(c);
    const QStringList texts{
        "Was nun?",         "a*?\"<>|:/\\b",   everything, QString(250, u'語'),
        QString(250, u'ä'), "e\u0301te\u0301", " . x . ",  QString("👍🏽").repeated(99)};
    for (const char* fileSystem : {"exfat", "ext4"}) {
        const TestDrive drive({.fileSystem = fileSystem});
        for (const QString& text : texts) {
            const QString name = FolderTemplate::sanitize(text);
            // mkdir() fails for a folder that exists, so the texts must also give names that
            // differ from each other.
            EXPECT_TRUE(QDir().mkdir(FolderTemplate::resolve(drive.path(), {name})))
                << fileSystem << name.toStdString();
            // The drive must list the name exactly as it was written, since a changed spelling
            // would not be found again by comparison.
            EXPECT_TRUE(QDir(drive.path()).entryList().contains(name)) << fileSystem << name.toStdString();
        }
    }
}

TEST(FolderTemplate, ResolvesBelowTheBaseOnly) {
    EXPECT_EQ(FolderTemplate::resolve("/Volumes/A/", {"Projekt", "A001"}), "/Volumes/A/Projekt/A001");
    EXPECT_EQ(FolderTemplate::resolve("/Volumes/A", {}), "/Volumes/A");
    EXPECT_EQ(FolderTemplate::resolve("/", {"x"}), "/x");
    EXPECT_THROW(FolderTemplate::resolve("", {"x"}), TMError);
    // Unlike sanitize(), resolve() repairs nothing. The bad name stands between two good ones, so
    // checking just the first or the last would not be enough.
    for (const QString& name : {QString(), QString("."), QString(".."), QString("a/b"), QString(QChar(0))}) {
        try {
            FolderTemplate::resolve("/Volumes/A", {"Projekt", name, "x"});
            // Reached when nothing was thrown, which would otherwise pass unnoticed.
            ADD_FAILURE() << name.toStdString();
        } catch (const TMError& error) {
            EXPECT_EQ(error.text().en, "Invalid folder name: " + name);
        }
    }
}

TEST(FolderTemplate, ReportsEveryProblem) {
    using Errors = QList<FolderTemplate::ValidationError>;
    // Blank text gives one error and not a second one about the roll. Placeholders are reported by
    // name without their argument, "foo" for {foo:1}, and {roll:1} does not pass for the plain
    // {roll} that the last folder needs.
    const std::pair<const char*, Errors> cases[] = {
        {" \t ", {{Kind::empty}}},
        {"{project}/{roll}", {}},
        {"/x/../{roll}/y", {{Kind::absolute}, {Kind::parentTraversal}, {Kind::rollNotInLastFolder}}},
        {"{project}/{Roll}/{foo:1}/{roll}",
         {{Kind::unknownPlaceholder, "Roll"}, {Kind::unknownPlaceholder, "foo"}}},
        {"{roll:1}", {{Kind::rollNotInLastFolder}}},
        {"/", {{Kind::absolute}, {Kind::rollNotInLastFolder}}},
    };
    for (const auto& [folderTemplate, errors] : cases)
        EXPECT_EQ(FolderTemplate::validate(folderTemplate, true), errors) << folderTemplate;
    // The flag says whether {roll} is required, which it is not for an extra folder.
    EXPECT_TRUE(FolderTemplate::validate("{project}/Export", false).isEmpty());
}

TEST(FolderTemplate, PreviewsAProject) {
    FolderTemplates templates;
    EXPECT_EQ(FolderTemplate::preview(templates, ""),
              "Projekt/\n"
              "  DT03_2026-12-20/\n"
              "    A-Cam_FX6/\n"
              "      A001/\n"
              "      A002/\n"
              "    B-Cam_Burano/\n"
              "      B001/\n"
              "    Ton/\n"
              "      T001/\n"
              "    Z_Kopierbericht/\n");
    EXPECT_EQ(FolderTemplate::tree({"a/b", "a/c", "d"}), "a/\n  b/\n  c/\nd/\n");

    // Each level is indented two spaces deeper, so 100,000 nested folders would draw about ten
    // billion characters. The preview has to stop early.
    templates.extra = {QString("x/").repeated(100'000)};  // from an imported project
    EXPECT_LT(FolderTemplate::preview(templates, "").size(), 200'000);
}

}  // namespace
