/*
 * Renders card and day reports to HTML and searches the text of the page for what a reader would
 * see. The reports come from TestReports and are changed field by field before rendering. A page
 * is a snapshot, so a change to the report shows up after the next call of card() or day(). The
 * tests cover escaping, number formats, language, and the order and grouping of problems.
 */
#include "Reports/ReportHTML.h"

#include <gtest/gtest.h>

#include <QRegularExpression>

#include "Kit/TestReports.h"
#include "Support/IssueCode.h"

using enum ReportLanguage;

// Clip names come from cameras, and from whoever renames files.
TEST(ReportHTML, NamesStayText) {
    // The trailing &amp; looks escaped already and must be escaped again, or the page would show a
    // bare & instead of the name.
    const QString evil = "<img src=x onerror=\"alert('1')\">&amp;";
    EXPECT_EQ(ReportHTML::esc(evil), "&lt;img src=x onerror=&quot;alert(&#39;1&#39;)&quot;&gt;&amp;amp;");
    // An accent or a joining sign makes one character with its neighbour.
    EXPECT_EQ(ReportHTML::esc(u"<\u0301\u0600<\"\u0308"_s), u"&lt;\u0301\u0600&lt;&quot;\u0308"_s);

    // Every text field set below carries the tag, so a single one written without esc() brings
    // "<img src=x" into the page. A new text field in the report belongs in these lists too.
    CardReport report = TestReports::card(1);
    CardReport::Clip& clip = report.clips[0];
    for (QString* text : {&report.project, &report.production, &report.dit, &report.notes, &report.cardName,
                          &report.roll, &report.cameraName, &clip.meta.name,
                          &report.destinations[0].volumeName, &report.destinations[0].path})
        *text = evil;
    for (std::optional<QString>* text :
         {&report.model, &report.serial, &clip.meta.codec, &clip.meta.lens, &clip.meta.iso,
          &clip.meta.whiteBalance, &clip.meta.shutter, &clip.meta.colorProfile, &clip.hash,
          &report.destinations[0].mhlFile})
        *text = evil;
    report.colorProfiles = {evil};
    clip.note = ClipNote{.comment = evil};
    clip.test = ClipTestResult{.status = ClipTestStatus::defective, .reasons = {{evil, evil}}};
    report.stillComparisons << StillComparison{
        .clip = evil, .stills = {{evil, evil}}, .checksums = {{evil, evil}}};
    report.issues << Issue(Severity::error, "conflict", {evil, evil}, evil);
    report.issues.last().acknowledgedBy = evil;
    EXPECT_FALSE(ReportHTML::card(report).contains("<img src=x"));

    DayReport day = TestReports::day(1);
    for (QString* text : {&day.project, &day.production, &day.dit, &day.day, &day.cards[0].roll,
                          &day.cards[0].cardName, &day.cards[0].cameraName, &day.cards[0].copies[0]})
        *text = evil;
    day.cards[0].model = evil;
    day.drives = {{evil, evil}};
    day.missingRolls = {evil};
    day.plan << DayReport::PlanLine{.label = evil, .copied = {evil}};
    EXPECT_FALSE(ReportHTML::day(day).contains("<img src=x"));
}

TEST(ReportHTML, WritesValuesAsPeopleReadThem) {
    EXPECT_EQ(ReportHTML::fmtDuration(59.4), "0:00:59");
    // Rounding comes before the split into hours and minutes: 3599.5 s become 3600 and carry to
    // 1:00:00, not 0:59:60. Hours run on past 24.
    EXPECT_EQ(ReportHTML::fmtDuration(3599.5), "1:00:00");
    EXPECT_EQ(ReportHTML::fmtDuration(90'000), "25:00:00");
    EXPECT_EQ(ReportHTML::fmtDuration(std::nan("")), "–");
    EXPECT_EQ(ReportHTML::fmtDuration({}), "–");
    EXPECT_EQ(ReportHTML::fmtDay("2026-03-01", de), "01.03.2026");
    EXPECT_EQ(ReportHTML::fmtDay("2026-03-01", en), "2026-03-01");
    EXPECT_EQ(ReportHTML::fmtRate(24000.0 / 1001), "23.976");

    CardReport report = TestReports::card(2, false, en);
    report.clips[0].meta.whiteBalance = "Daylight";
    // A copy that took no time shows 0:00:00 and a dash for the figure after it.
    report.copyEnded = report.copyStarted;
    const QString page = ReportHTML::card(report);
    EXPECT_TRUE(page.contains("ISO 800 · Daylight · 1/50"));
    EXPECT_TRUE(page.contains("ISO 800 · 5600K · 1/50"));
    EXPECT_TRUE(page.contains("(0:00:00, –)"));

    // Nobody can measure one of the clips. One that is broken has no length.
    const auto total = [&] {
        // Renders anew on each call, then takes the text of the table cell that follows the label.
        return ReportHTML::card(report).section("Total duration", 1).section("</td>", 1, 1).section('>', -1);
    };
    EXPECT_EQ(total(), "–") << "most clips are not in the report";
    // The total appears once the clip count matches the two clips listed. After that, an
    // untestable clip without a length makes the sum unknown, while a defective one is left out of
    // it.
    report.clipCount = 2;
    EXPECT_EQ(total(), "0:02:04");
    report.clips[0].meta.durationSeconds.reset();
    report.clips[0].test->status = ClipTestStatus::untestable;
    EXPECT_EQ(total(), "–");
    report.clips[0].test->status = ClipTestStatus::defective;
    EXPECT_EQ(total(), "0:02:04");
    // This page was rendered before the lengths and states were changed above.
    EXPECT_TRUE(page.contains("23.976 fps"));
    EXPECT_TRUE(page.contains("(ch 3)"));
}

// Its pictures were compared when the reports were in German.
TEST(ReportHTML, ShowsTheCardFirstInAnyLanguage) {
    CardReport report = TestReports::card(1, false, en);
    report.stillComparisons << StillComparison{.clip = "C1", .stills = {{"A", {}}, {"Karte", {}}}};
    // "Karte" is second in the list and in the wrong language, yet must come first as "Card". The
    // dot matches no line break, so both captions have to stand on one line.
    EXPECT_TRUE(ReportHTML::card(report).contains(QRegularExpression("<figcaption>Card<.*<figcaption>A<")));
}

TEST(ReportHTML, ShowsTheWorstProblemsFirst) {
    using enum Severity;
    QList<Issue> issues{Issue(info, "clip-gap", {"d1", "e1"}),
                        Issue(error, "clip-gap", {"d2", "e2"}, std::nullopt, true),
                        Issue(warning, "clip-gap", {"d3", "e3"}), Issue(error, "clip-gap", {"d4", "e4"})};
    issues[3].acknowledgedBy = "Jana";
    const QString table = ReportHTML::issuesTable(issues, en);
    const QList<qsizetype> places{table.indexOf("e2"),      table.indexOf("open"), table.indexOf("e4"),
                                  table.indexOf("Jana, –"), table.indexOf("e3"),   table.indexOf("e1")};
    // indexOf() gives -1 for a missing text, and a -1 in front would still pass as sorted.
    EXPECT_FALSE(places.contains(-1));
    EXPECT_TRUE(std::is_sorted(places.begin(), places.end()));
    EXPECT_EQ(ReportHTML::issuesTable({}, de), "<p class=\"ok\">✓ Keine Fehler oder Warnungen</p>");
}

TEST(ReportHTML, StaysReadableWithAnErrorForEachFile) {
    QList<Issue> issues{Issue(Severity::warning, "battery", {"Akku", "Battery"})};
    for (int file = 0; file < 4000; ++file)
        issues << Issue(Severity::error, "source-read", {"weg", "gone"}, u"IMG_%1.JPG"_s.arg(file));
    const QString table = ReportHTML::issuesTable(issues, en);
    EXPECT_LT(table.count("<tr"), 30);
    // Files with the same error share rows: 20 of the 4000 come before this line, which gathers
    // the other 3980.
    EXPECT_TRUE(table.contains("More files (3980):"));
    // Skips the battery warning, which has no path to dereference. Counting is exact because "_"
    // and ".JPG" enclose the number, so IMG_1.JPG is not found inside IMG_1000.JPG.
    for (const Issue& issue : std::as_const(issues).mid(1)) ASSERT_EQ(table.count(*issue.path), 1);
    EXPECT_LT(table.indexOf("IMG_3999.JPG"), table.indexOf("Battery"));
}
