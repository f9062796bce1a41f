/*
 * Checks the header in two steps: todayHeader turns the day, the projects and the records into
 * texts, and the widget displays such content. For the widget, the point is when a half-typed
 * place survives a new display and when it gives way to the stored one.
 */
#include "Today/TodayHeader.h"

#include <gtest/gtest.h>

#include <QLineEdit>

#include "Platform/Preferences.h"
#include "Support/IssueCode.h"

TEST(TodayHeader, SaysWhatWasBackedUpAndWhere) {
    // The texts are compared word for word, so the language is fixed here and removed again at the
    // end.
    Preferences::set(u"app.language"_s, u"en"_s);
    const QString day = "2026-12-31";
    TodayHeaderContent header = todayHeader({day, std::nullopt, {Project("A")}, {}});
    EXPECT_EQ(header.day, "2026-12-31");
    EXPECT_EQ(header.projectName, "Choose project");
    EXPECT_EQ(header.counts, "0 cards · 0 KB · 0 notices");

    Project project("B");
    project.dayNumbers[day] = 5;
    project.location = "Berlin";
    project.dayLocations = {{"2026-12-29", "Berlin"}, {"2026-12-30", "Hamburg"}, {"2026-12-28", ""}};
    const CardRecord record{
        .totalBytes = 1'000'000'000,
        .issues = {Issue(Severity::info, "copy-resumed", {}), Issue(Severity::error, "source-read", {}),
                   Issue(Severity::warning, "clip-gap", {})}};
    // The same record is passed twice: 2 × 1 GB makes 2 GB. The info issue is no notice, so 2 × 2
    // makes 4.
    header = todayHeader({day, project, {Project("A"), project}, {record, record}});
    EXPECT_EQ(header.day, "DT05 · 2026-12-31");
    EXPECT_EQ(header.counts, "2 cards · 2 GB · 4 notices");
    EXPECT_EQ(header.place, "Berlin");
    // Berlin is both the project's place and that of a day but is offered once, and the empty
    // place is dropped.
    EXPECT_EQ(header.places, (QStringList{"Berlin", "Hamburg"}));
    EXPECT_TRUE(header.projects.last().isActive);
    Preferences::remove(u"app.language"_s);
}

TEST(TodayHeader, KeepsWhatIsTypedUntilTheStoredPlaceChanges) {
    TodayHeader header;
    auto* place = header.findChild<QLineEdit*>();
    QStringList chosen;
    QObject::connect(&header, &TodayHeader::placeChosen, [&](const QString& text) { chosen += text; });

    TodayHeaderContent content{.project = QUuid::createUuid(), .place = "Berlin"};
    header.display(content);
    EXPECT_EQ(place->text(), "Berlin");
    place->setText(" Mün");
    // Only the counts differ, and the stored place is still Berlin, so the typed text stays.
    content.counts = "1 card";
    header.display(content);  // a drive has arrived
    EXPECT_EQ(place->text(), " Mün");
    // Return trims the text, in the signal as well as in the field.
    emit place->returnPressed();
    EXPECT_EQ(chosen, QStringList{"Mün"});
    EXPECT_EQ(place->text(), "Mün");

    place->setText("Ham");
    // The stored place is Berlin again, but the typed text belonged to another project and has to
    // go.
    content.project = QUuid::createUuid();
    header.display(content);
    EXPECT_EQ(place->text(), "Berlin");

    place->setText("Ham");
    header.show();  // after another page
    EXPECT_EQ(place->text(), "Berlin");
}
