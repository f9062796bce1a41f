/*
 * Turns measured outcomes into a verdict and messages, and checks both case by case in one table.
 * The helpers reading and writing make outcomes of a wanted speed and can be nested, so that a
 * case has both speeds. A second test checks how the speed of a USB link is written.
 */
#include "Workflow/DeviceVerdict.h"

#include <gtest/gtest.h>

namespace {

using namespace DeviceTest;

// So many MB/s, measured long enough.
Outcome reading(double speed, Outcome outcome = {}) {
    // Speed times 10,000,000 bytes in 10 seconds gives back the speed: 180 becomes 1,800,000,000
    // bytes, or 180 MB/s. The other fields of the outcome handed in are kept.
    outcome.readBytes = quint64(speed * 1e7);
    outcome.readSeconds = 10;
    return outcome;
}
Outcome writing(double speed, Outcome outcome = {}) {
    outcome.writeBytes = quint64(speed * 1e7);
    outcome.writeSeconds = 10;
    return outcome;
}

TEST(DeviceVerdict, SaysWhatToSuspectAndWhatToDo) {
    // At 480 Mbit/s the second value decides the message: with false the device "is connected at
    // USB 2 only", with true it "runs at USB 2 only although" more would be possible.
    const USBLink usb2{480, false}, slowed{480, true}, usb3{5000, true};
    // Some cases sit close to a limit. Reading at 59 against a usual 100.4 warns, while 60 against
    // 100 does not. Writing 100 GB at 20 MB/s takes 5,000 s, about 83 min; at 10 MB/s it takes
    // 10,000 s, told as about 3 h. A drive used to 0.957 is called 95 % full, rounded down; at 0.9
    // nothing is said of it, nor at 0.99 when writing is fast.
    const struct {
        Outcome outcome;
        Kind kind;
        Verdict verdict;
        QStringList messages;  // how they begin; the German ones with "de:"
        bool builtInSlot = false;
    } cases[] = {
        {{}, Kind::card, Verdict::notMeasured, {"Not enough data on the card"}},
        {{}, Kind::drive, Verdict::notMeasured, {"Not enough data to read. If the drive"}},
        {{.fromMemory = true}, Kind::drive, Verdict::notMeasured, {"How fast reading is cannot be measured"}},
        {reading(180), Kind::drive, Verdict::ok, {}},
        {{.errors = 3, .stalled = true},
         Kind::card,
         Verdict::failed,
         {"Does not answer.", "3 read errors. Test the card"}},
        {{.errors = 5, .vanished = true}, Kind::drive, Verdict::failed, {"The connection dropped"}},
        {reading(30, {.errors = 1, .wrongData = true}),
         Kind::drive,
         Verdict::failed,
         {"The drive returned different data", "1 read or write errors.", "Reading only 30 MB/s, as slow"}},
        {reading(180, {.previousErrors = 2}),
         Kind::card,
         Verdict::warning,
         {"This reader had 2 read errors"}},
        {reading(180, {.previousErrors = 2}), Kind::drive, Verdict::ok, {}},
        {reading(30, {.link = usb2}), Kind::card, Verdict::warning, {"Is connected at USB 2 only."}},
        {reading(180, {.link = slowed}), Kind::card, Verdict::warning, {"Runs at USB 2 only although"}},
        {reading(30), Kind::card, Verdict::warning, {"de:Lesen nur 30 MB/s, so langsam wie USB 2."}},
        {reading(9.46),
         Kind::card,
         Verdict::warning,
         {"de:Lesen nur 9,5 MB/s, obwohl der Anschluss schnell genug ist. Langsam ist also die Karte oder der Leser."},
         true},
        {reading(9.46, {.link = usb3}),
         Kind::drive,
         Verdict::warning,
         {"Reading only 9.5 MB/s although the connection is fast enough. So the drive itself is slow."}},
        {reading(59, {.usualRead = 100.4}),
         Kind::card,
         Verdict::warning,
         {"Reading 59 MB/s instead of the usual 100 MB/s. Check cable, hub or card."}},
        {reading(60, {.usualRead = 100}), Kind::card, Verdict::ok, {}},
        {writing(20, reading(180, {.link = usb3, .used = 0.957})),
         Kind::drive,
         Verdict::warning,
         {"de:Schreiben nur 20 MB/s, obwohl",
          "This drive slows down every copy: 100 GB take about 83 min like", "It is 95 % full."}},
        {writing(10, reading(180, {.link = usb2, .used = 0.9})),
         Kind::drive,
         Verdict::warning,
         {"Is connected", "This drive slows down every copy: 100 GB take about 3 h like"}},
        {writing(180, reading(180, {.used = 0.99})), Kind::drive, Verdict::ok, {}},
    };
    for (const auto& entry : cases) {
        const Judgement judgement = judge(entry.outcome, entry.kind, entry.builtInSlot);
        EXPECT_EQ(judgement.verdict, entry.verdict) << entry.messages.value(0).toStdString();
        // The number of messages must match exactly, so an extra one fails too. It is an ASSERT
        // because the loop below uses the same index for both lists.
        ASSERT_EQ(judgement.messages.size(), entry.messages.size()) << entry.messages.value(0).toStdString();
        for (qsizetype i = 0; i < entry.messages.size(); ++i) {
            // The prefix "de:" picks the German text and is cut off, 3 characters, before
            // comparing. Only the beginning of a message is compared.
            const bool isGerman = entry.messages[i].startsWith("de:");
            const QString& message = isGerman ? judgement.messages[i].de : judgement.messages[i].en;
            EXPECT_TRUE(message.startsWith(entry.messages[i].mid(isGerman ? 3 : 0))) << message.toStdString();
        }
    }
}

TEST(DeviceVerdict, NamesTheLink) {
    // The unit changes at 1000: 999 is still given in Mbit/s, and 1000 becomes 1 Gbit/s.
    const std::pair<qint64, const char*> cases[] = {
        {480, "USB 480 Mbit/s"}, {999, "USB 999 Mbit/s"}, {1000, "USB 1 Gbit/s"}, {10000, "USB 10 Gbit/s"}};
    for (const auto& [megabits, label] : cases) EXPECT_EQ((USBLink{megabits, true}.label()), label);
}

}  // namespace
