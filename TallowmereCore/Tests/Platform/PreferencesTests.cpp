/*
 * Checks that preferences keep their type in memory and in the settings file, that defaults step
 * in where no fitting value is stored, and that a failed save is reported until it works. Values
 * are set through Preferences, flushed, and then read back from the INI file with a separate
 * QSettings. The tests share that one file, so each removes its keys when it is done.
 */
#include "Platform/Preferences.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QSettings>

#include "Files/SaveProblems.h"

namespace {

QString fileOf() {
    return QSettings(QSettings::IniFormat, QSettings::UserScope, "Tallowmere", "Vasterline").fileName();
}

}  // namespace

TEST(Preferences, KeepTheirTypes) {
    // Each optional holds what the reader of that type should return after store has run. An empty
    // one means that this reader finds nothing it can use.
    struct Case {
        std::function<void()> store;
        std::optional<QString> string;
        std::optional<QStringList> strings;
        std::optional<bool> boolean;
        std::optional<qint64> integer;
    };
    // A comma, quotes, an empty entry and a leading @ all have a meaning of their own in the INI
    // format of QSettings, so they come back intact only if they are escaped.
    const QStringList several{"FX6", "a, \"b\"", "", "@Ü"};
    // A single value can also be read as a list of one, and a list of one as a single string. A
    // list of several, or of none, has no single string.
    for (const Case& test : {
             Case{[] { Preferences::set("test.key", true); }, "true", {{"true"}}, true, {}},
             Case{[] { Preferences::set("test.key", qint64(-7)); }, "-7", {{"-7"}}, {}, -7},
             Case{[] { Preferences::set("test.key", QString("abc, d")); }, "abc, d", {{"abc, d"}}, {}, {}},
             Case{[&] { Preferences::set("test.key", several); }, {}, several, {}, {}},
             Case{[] { Preferences::set("test.key", QStringList("FX6")); }, "FX6", {{"FX6"}}, {}, {}},
             Case{[] { Preferences::set("test.key", QStringList()); }, {}, QStringList(), {}, {}},
             Case{[] { Preferences::remove("test.key"); }, {}, {}, {}, {}},
         }) {
        test.store();
        EXPECT_EQ(Preferences::string("test.key"), test.string);
        EXPECT_EQ(Preferences::strings("test.key"), test.strings);
        EXPECT_EQ(Preferences::boolean("test.key"), test.boolean);
        EXPECT_EQ(Preferences::integer("test.key"), test.integer);
        Preferences::flush();
        const QSettings file(fileOf(), QSettings::IniFormat);
        // A removed key reads as an empty list too, so only contains tells it from a stored empty
        // list.
        EXPECT_EQ(file.contains("test.key"), test.strings.has_value());
        EXPECT_EQ(file.value("test.key").toStringList(), test.strings.value_or(QStringList()));
    }
}

TEST(Preferences, DefaultsCountWhileNothingOfTheTypeIsStored) {
    constexpr Preference<bool> asked{u"test.asked.", true};
    constexpr Preference<qint64> seconds{u"test.seconds", 10};
    constexpr Preference<QString> colour{u"test.colour", "dark"_L1};

    // The name is appended to the key, which is why that ends with a dot: the value lands in
    // test.asked.Monday, and Tuesday keeps the default.
    asked.set(false, "Monday");
    EXPECT_EQ(Preferences::boolean("test.asked.Monday"), false);
    EXPECT_FALSE(asked.value("Monday"));
    EXPECT_TRUE(asked.value("Tuesday"));
    asked.remove("Monday");
    EXPECT_TRUE(asked.value("Monday"));

    // Text is no integer, so stored() finds nothing and value() falls back to 10, although the key
    // exists.
    Preferences::set("test.seconds", QString("soon"));
    EXPECT_EQ(seconds.stored(), std::nullopt);
    EXPECT_EQ(seconds.value(), 10);
    seconds.set(7);
    EXPECT_EQ(seconds.value(), 7);
    seconds.remove();

    EXPECT_EQ(colour.value(), "dark");
    colour.set("light");
    EXPECT_EQ(colour.value(), "light");
    colour.remove();
}

TEST(Preferences, AFailedSaveIsShownUntilItSucceeds) {
    SaveProblems::setObserver([] {});
    Preferences::flush();
    const QString file = fileOf();
    QFile::remove(file);
    // A folder with something in it at the path of the file makes the save fail even for root,
    // whom missing permissions would not stop.
    ASSERT_TRUE(QDir().mkpath(file + "/in the way"));
    Preferences::set("test.key", QString("kept"));
    Preferences::flush();
    ASSERT_EQ(SaveProblems::all().size(), 1);
    EXPECT_EQ(SaveProblems::all()[0].path, file);
    EXPECT_EQ(Preferences::string("test.key"), "kept");

    ASSERT_TRUE(QDir(file).removeRecursively());
    // Nothing has changed since the failed save, so this flush must still know that there is
    // something to write.
    Preferences::flush();
    EXPECT_TRUE(SaveProblems::all().isEmpty());
    EXPECT_EQ(QSettings(file, QSettings::IniFormat).value("test.key"), "kept");
    Preferences::remove("test.key");
    SaveProblems::setObserver(nullptr);
}
