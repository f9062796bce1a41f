/*
 * Checks how records are turned into JSON and read back. sampleCard supplies a filled record; the
 * tests send it through text and back, look at single stored values, or spoil one value and expect
 * a TMError. Reading is strict about known fields but lets unknown ones pass, so files with
 * additional fields can still be read.
 */
#include "Support/JSON.h"

#include <gtest/gtest.h>

#include <limits>

#include "Engine/JobState.h"
#include "History/HistoryData.h"
#include "Projects/Project.h"
#include "Support/IssueCode.h"

namespace {

// Holds values that are easily lost on the way: umlauts, a slash, the largest quint64, which a
// double cannot hold exactly, and fractions of a second.
CardRecord sampleCard() {
    CardRecord card{.projectID = QUuid::createUuid(),
                    .cardName = "Ä/001",
                    .fingerprint = "fp",
                    .kind = CardKind::video,
                    .family = CardFamily::red,
                    .serial = "123",
                    .letter = "A",
                    .cameraName = "A-Cam",
                    .roll = "A001",
                    .day = "2026-12-31",
                    .dayNumber = 3};
    card.files = {{"a.mov", std::numeric_limits<quint64>::max()}, {"ü.mov", 0}};
    card.createdAt = dateFromSeconds(1798723406.1234567);
    card.issues = {Issue(Severity::error, "clip-gap", {"eins", "one"}, "a.mov", true)};
    return card;
}

TEST(JSON, RecordsComeBackUnchanged) {
    const CardRecord card = sampleCard();
    EXPECT_EQ(fromJSON<CardRecord>(parseJSON(jsonText(toJSON(card)))), card);

    Project project("Was nun?");
    project.dayNumbers["2026-12-31"] = 4;
    project.driveFormat = DriveFormat();
    project.settings.algorithms = {HashAlgorithm::blake3, HashAlgorithm::c4};
    EXPECT_EQ(fromJSON<Project>(parseJSON(jsonText(toJSON(project), false))), project);
}

TEST(JSON, WritesTheStoredForm) {
    CardRecord card = sampleCard();
    const Json json = toJSON(card);
    EXPECT_EQ(json["id"], card.id.toString(QUuid::WithoutBraces).toUpper().toStdString());
    // Severity is stored as a number and the family as a name, so changing the number of a
    // severity would change the meaning of stored files.
    EXPECT_EQ(json["issues"][0]["severity"], 2);
    EXPECT_EQ(json["family"], "red");
    EXPECT_FALSE(json.contains("model"));  // absent, never null
    EXPECT_EQ(json["files"]["a.mov"], std::numeric_limits<quint64>::max());
    const QMap<HashAlgorithm, QString> hashes{{HashAlgorithm::xxh64, "b"}, {HashAlgorithm::c4, "a"}};
    // A map with these keys becomes a flat list of key and value in turn, in the order of the map
    // and not of the initializer.
    EXPECT_EQ(toJSON(hashes), Json({"c4", "a", "xxh64", "b"}));
    // The additional parentheses keep the macro from splitting the type at its comma.
    EXPECT_EQ((fromJSON<QMap<HashAlgorithm, QString>>(toJSON(hashes))), hashes);
    // JSON has no way to write infinity, so this must fail before anything is stored.
    EXPECT_THROW(toJSON(std::numeric_limits<double>::infinity()), TMError);
}

TEST(JSON, ReadingIsStrict) {
    const Json good = toJSON(sampleCard());
    EXPECT_NO_THROW(fromJSON<CardRecord>(good));

    struct Case {
        const char* pointer;
        Json value;  // discarded: the key is removed
    };
    // Each case breaks one rule: wrong type, unknown name, out of range, null or absent where a
    // value is required. Severity 3 is one above the highest, and 0 does not stand for false.
    const Case bad[] = {
        {"/status", "Verified"},   {"/dayNumber", "3"},         {"/dayNumber", 3.5},
        {"/totalBytes", -1},       {"/projectID", "{}"},        {"/secondReadDone", 0},
        {"/issues/0/severity", 3}, {"/copies", Json::object()}, {"/files/a.mov", 1e300},
        {"/cardName", nullptr},    {"/createdAt", "today"},     {"/secondReadDone", Json::value_t::discarded},
    };
    for (const Case& test : bad) {
        // A fresh copy each time, so that an error can only come from this one change.
        Json json = good;
        const Json::json_pointer place(test.pointer);
        if (test.value.is_discarded())
            json[place.parent_pointer()].erase(place.back());
        else
            json[place] = test.value;
        EXPECT_THROW(fromJSON<CardRecord>(json), TMError) << test.pointer << " " << test.value;
    }

    Json lenient = good;
    lenient["somethingNew"] = 1;
    // For an optional field, null reads like an absent key, although it is never written that way.
    lenient["model"] = nullptr;
    EXPECT_NO_THROW(fromJSON<CardRecord>(lenient));
}

TEST(JSON, ErrorsNameThePlace) {
    Json json = toJSON(HistoryData{.cards = {sampleCard(), sampleCard()}});
    json["cards"][1]["status"] = "lost";
    try {
        fromJSON<HistoryData>(json);
        // Reached only if nothing was thrown.
        FAIL();
    } catch (const TMError& error) {
        EXPECT_EQ(error.text().en, "Invalid JSON: cards[1].status: unknown value \"lost\"");
    }
}

TEST(JSON, HostileTextIsRefused) {
    // Deep nesting has to end in an error and not exhaust the stack. Brackets inside a string, as
    // in the last check, are plain text and do not count.
    EXPECT_THROW(parseJSON(QByteArray(10'000'000, '[')), TMError);
    EXPECT_THROW(parseJSON("{\"a\": 1"), TMError);
    EXPECT_THROW(parseJSON("\"\xff\""), TMError);
    EXPECT_EQ(parseJSON("\"" + QByteArray(1000, '[') + "\"").get<std::string>().size(), 1000u);
}

}  // namespace
