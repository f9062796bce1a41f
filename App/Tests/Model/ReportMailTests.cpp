/*
 * Checks the mail that reportMail makes of a project, a day and its cards: recipients, subject and
 * the lines of the text.
 */
#include "Model/ReportMail.h"

#include <gtest/gtest.h>

#include "Design/Fmt.h"
#include "SampleCards.h"

TEST(ReportMail, TellsWhatTheProductionWantsToKnow) {
    // The line break must become a space, as a subject is a single line.
    Project project("Nordlicht\nBcc: x");
    project.dit = "Ada";
    // Semicolon, comma and line break all separate recipients. An entry without an @ is dropped.
    project.reportRecipients = "a@set.example; b@set.example, nobody\n-c@set.example";
    // Deliberately out of order: the mail lists A001 before A002. The subject's DT03 comes from
    // A001, the card given this project and day, not from the 9 of the first card.
    QList<CardRecord> cards{SampleCards::done("A002"), SampleCards::done("A001"), SampleCards::done("B001")};
    cards[0].dayNumber = 9;  // of another day, by its camera's clock
    cards[1].projectID = project.id;
    cards[1].day = "2026-12-26";
    cards[1].dayNumber = 3;
    // With one copy fewer, A001 is the card missing from "2 of 3".
    cards[1].copies.removeLast();
    const Desktop::Mail mail = reportMail(project, "2026-12-26", cards, false);
    EXPECT_EQ(mail.to, QStringList({"a@set.example", "b@set.example", "-c@set.example"}));
    EXPECT_EQ(mail.subject, ui("Kopierbericht Nordlicht Bcc: x DT03 26.12.2026",
                               "Copy report Nordlicht Bcc: x DT03 2026-12-26"));
    const QStringList lines = mail.text.split('\n');
    ASSERT_EQ(lines.size(), 10);
    EXPECT_TRUE(lines[4].contains(ui("2 von 3 Karten", "2 of 3 cards"))) << lines[4].toStdString();
    EXPECT_TRUE(lines[5].startsWith("• A001 A-Cam: 38 Clips, "));
    EXPECT_TRUE(lines[5].endsWith(ui("nicht vollständig gesichert", "not fully backed up")));
    EXPECT_TRUE(lines[6].startsWith("• A002 ") && !lines[6].contains(u'–'));
    EXPECT_EQ(lines.last(), "Ada");
    EXPECT_EQ(reportMail(project, "2026-12-26", cards, true).text.split('\n').size(), 12);
}
