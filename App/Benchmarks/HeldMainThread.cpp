// Copies a card in the real application, with a short and with a long history, and while a drive hangs, looks
// things up in the history meanwhile, and checks the drives. Prints the longest time for which the main
// thread was held: for so long the window does not answer. Run by hand, as root, on a computer that does
// nothing else.
#include <time.h>

#include <QApplication>
#include <QDeadlineTimer>
#include <QProcess>
#include <QTimer>
#include <cstdio>

#include "Automation/TestProfile.h"
#include "Cards/ShootDay.h"
#include "DayCloseUser.h"
#include "Design/Look.h"
#include "DriveCheckUser.h"
#include "HistoryReader.h"
#include "Kit/Keyring.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestProduction.h"
#include "MediaReader.h"
#include "Platform/Host.h"
#include "ProjectEditing.h"
#include "SettingsUser.h"
#include "WaitingPhones.h"

using namespace std::chrono_literals;
using Milliseconds = std::chrono::duration<double, std::milli>;

namespace {

// CPU time the calling thread has used so far. It stands still while the thread waits, so beside
// the steady clock it tells whether a long event computed or was blocked.
Milliseconds workOfThisThread() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

// Measures each event from outside.
class MeasuredApplication : public QApplication {
public:
    using QApplication::QApplication;

    // Times the outermost delivery alone. An event sent from inside a handler goes straight
    // through and counts towards the one that sent it: a layout of 5 ms inside a click of 30 ms
    // gives one time of 30 ms, not two.
    bool notify(QObject* receiver, QEvent* event) override {
        if (!measures || isInside) return QApplication::notify(receiver, event);
        isInside = true;
        // Read before delivery, since the receiver may delete itself or its parent while it
        // handles the event.
        QByteArray name = receiver->metaObject()->className();
        if (receiver->parent()) name += QByteArray(" of ") + receiver->parent()->metaObject()->className();
        const int type = event->type();
        const auto start = std::chrono::steady_clock::now();
        const Milliseconds workBefore = workOfThisThread();
        const bool result = QApplication::notify(receiver, event);
        const Milliseconds time = std::chrono::steady_clock::now() - start;
        const Milliseconds worked = workOfThisThread() - workBefore;
        if (time > 20ms && qEnvironmentVariableIsSet("ALL"))
            std::printf("%6.1f ms (%.1f ms of work): %s, event %d\n", time.count(), worked.count(),
                        name.constData(), type);
        if (time > longest) {
            longest = time;
            work = worked;
            where = name + ", event " + QByteArray::number(type);
        }
        isInside = false;
        return result;
    }

    // Off until the preparations are over, so that starting up and filling the history do not
    // count.
    bool measures = false;
    Milliseconds longest{0};
    Milliseconds work{0};  // of which the thread did something itself
    QByteArray where;

private:
    bool isInside = false;
};

// Thirty cards a day, on the drives of the project.
void fillHistory(AppModel& model, int count) {
    const Project project = *model.projects.active();
    model.context->history->update([&](HistoryData& data) {
        for (int number = 0; number < count; ++number) {
            // Number 0 is the newest; number 65 is dated two days (65 / 30) and five minutes (65 %
            // 30) before now.
            const Date date = currentDate() - 24h * (number / 30) - 60s * (number % 30);
            CardRecord card{.projectID = project.id,
                            .kind = CardKind::video,
                            .letter = u"A"_s,
                            .cameraName = u"A-Cam"_s,
                            .roll = u"A%1"_s.arg(number, 4, 10, QChar(u'0')),
                            .day = ShootDay::day(date),
                            .createdAt = date,
                            .status = CardStatus::verified,
                            .totalBytes = 100'000'000'000,
                            .clipCount = 40,
                            .secondReadDone = true};
            card.cardName = card.fingerprint = card.roll;
            // Forty clips of 2.5 GB make up the 100 GB and the clip count set above; clip 3 of
            // A0007 is XDROOT/Clip/A0007C3.MXF.
            for (int clip = 0; clip < 40; ++clip) {
                const QString path = u"XDROOT/Clip/%1C%2.MXF"_s.arg(card.roll).arg(clip);
                card.files[path] = 2'500'000'000;
                card.fileHashes[path] = u"0123456789abcdef"_s;
                card.clipTests << ClipTestResult{.path = path};
            }
            for (const ProjectDestination& drive : project.destinations)
                card.copies << VerifiedCopy{.volumeUUID = drive.volumeUUID,
                                            .volumeName = drive.name,
                                            .physicalIdentity = drive.physicalIdentity,
                                            .rollPath = u"/nowhere/"_s + card.roll,
                                            .pathInVolume = card.roll,
                                            .verifiedAt = date};
            data.cards << card;
        }
    });
}

// Runs the event loop in this place until the condition holds or the time is up, and tells which
// it was. A condition that is never true makes it a plain pause in which the application goes on
// working.
template <class Condition>
bool comes(Condition holds, std::chrono::milliseconds limit) {
    const QDeadlineTimer deadline(limit);
    // Wakes the loop at least every 50 ms. Without it WaitForMoreEvents could sleep on when
    // nothing happens, and neither the condition nor the deadline would be looked at.
    QTimer clock;
    clock.start(50ms);
    while (!holds() && !deadline.hasExpired()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return holds();
}

int fail(const char* reason) {
    std::printf("Nothing was measured: %s\n", reason);
    return 1;
}

// One run: prepares card, drives, history and phones, then measures while the copy and the
// simulated users work side by side. The preparations build on each other, so a stage that does
// not come in time ends the run through fail().
int measure(MeasuredApplication& app, int cards, bool withHangingDrive) {
    Keyring keyring;
    keyring.hang();  // all the time
    TestDrive card({.name = u"A001"_s, .size = 600 << 20});
    QList<TestFile> files;
    for (int number = 1; number <= 200; ++number)
        files << TestFile{
            .path = u"XDROOT/General/%1.BIN"_s.arg(number), .size = 2'000'000, .seed = quint64(number)};
    TestProduction::shoot(card.path(), u"A001C001_260301AB"_s);
    TestFiles::make(card.path(), files);
    // Taken out again, so that the application starts without it and first meets it once the
    // history is filled.
    card.eject();

    AppModel model;
    model.settings.setAutomationOn(false);
    model.projects.newProject(u"Film"_s);
    AppShell shell(model);
    shell.showWindow();
    model.start();
    // Both appear after start(), and the loop has to run until the project has them as
    // destinations: fillHistory() writes one copy for each of these into every record.
    const TestDrive one({.name = u"FILM_A"_s, .size = 4LL << 30});
    TestDrive two({.name = u"FILM_B"_s, .size = 4LL << 30, .faulty = withHangingDrive});
    if (!comes([&] { return model.projects.active()->destinations.size() == 2; }, 60s))
        return fail("no drives");
    fillHistory(model, cards);
    model.projects.noteChange();
    card.connect();
    const auto item = [&] { return model.controller.items().value(0); };
    if (!comes([&] { return item() && item()->state().readyToStart(); }, 120s)) return fail("no card");

    if (withHangingDrive) fillWithClips(two.path());
    WaitingPhones phones(model);
    if (!comes([&] { return phones.isReady(); }, 60s)) return fail("no phone access");
    phones.follow(10);

    app.measures = true;
    if (withHangingDrive) {
        comes([&] { return openClips(model, two.path()); }, 60s);
        comes([&] { return !model.browser.state().loading; }, 60s);
        playClip(model, comes<std::function<bool()>>);
    }
    model.controller.startNow(item());
    if (withHangingDrive) {
        // The drive hangs from the middle of the copy on: struck earlier, the copy might not get
        // as far as this stage.
        comes([&] { return item()->state().stage == PipelineStage::copying; }, 60s);
        for (const Transfer transfer : {Transfer::Write, Transfer::Read})
            two.faults().strike(Fault::Hang, transfer);
        std::printf("%lld clips\n", model.browser.state().listing.entries.size());
        goThroughClips([] { comes([] { return false; }, 100ms); });
        const auto& player = model.browser.player();
        std::printf("%.1f s of one played\n",
                    player && player->playback() ? player->playback()->position : 0);
        model.browser.stopPlaying();
    }
    readHistory(model, [] { comes([] { return false; }, 400ms); });
    editProject(model, [] { comes([] { return false; }, 100ms); });
    useSettings(model, shell, [] { comes([] { return false; }, 200ms); });
    // With the hanging drive the answer is taken after about 40 s at most, before the drive is
    // healed. `isDone` keeps it, so the printed line tells whether the copy ended in spite of the
    // drive, even if it ends in the 120 s that follow.
    const bool isDone = comes([&] { return item()->state().isFinished(); }, withHangingDrive ? 40s : 300s);
    if (withHangingDrive) {
        two.faults().heal();
        comes([&] { return item()->state().isFinished(); }, 120s);
    }
    checkDrives(model, withHangingDrive ? &two : nullptr, comes<std::function<bool()>>);
    closeDay(model, withHangingDrive ? &two : nullptr, comes<std::function<bool()>>);
    app.measures = false;
    std::printf("%5d cards%s: %5.1f ms (%.1f ms of work) in %s%s\n", cards,
                withHangingDrive ? ", a drive hangs" : "", app.longest.count(), app.work.count(),
                app.where.constData(), isDone ? "" : "; the copy has not ended");
    phones.report();
    // Looked at only if the copy ended in time. The reason comes from the record if there is a
    // result, else from the message of the card.
    if (isDone && !(item()->state().result && item()->state().result->record.safeToFormat()))
        std::printf("The card is not safe: %s\n",
                    qPrintable(item()->state().result
                                   ? item()->state().result->record.notSafeReason().value_or(LText()).en
                                   : item()->state().message.value_or(LText()).en));
    std::fflush(stdout);
    return 0;
}

}  // namespace

// Without two arguments it runs itself three times: 30 cards, 3,000 cards, and 3,000 cards with a
// hanging drive. The longest time is kept for the life of a process, so each case needs its own.
int main(int argc, char** argv) {
    if (argc < 3) {  // each time in a new process
        for (const QStringList& arguments : {QStringList{u"30"_s, u"no"_s}, QStringList{u"3000"_s, u"no"_s},
                                             QStringList{u"3000"_s, u"hangs"_s}})
            QProcess::execute(QString::fromLocal8Bit(argv[0]), arguments);
        return 0;
    }
    if (const auto missing = TestDrive::missing()) {
        std::fprintf(stderr, "%s\n", qPrintable(*missing));
        return 1;
    }
    // Set before the application object exists, so that what it creates finds the test folder as
    // its home and no address of a session bus.
    const QString home = TestFolder::path() + u"/home"_s;
    for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(name, home.toUtf8());
    qunsetenv("DBUS_SESSION_BUS_ADDRESS");
    TestProfile::setDirectory(TestFolder::path());
    MeasuredApplication app(argc, argv);
    Look::apply();
    const int result = measure(app, QByteArray(argv[1]).toInt(), QByteArray(argv[2]) == "hangs");
    // The model and the drives lived in measure() and are gone by now, so the folder can go too.
    TestFolder::remove();
    Host::leave(result);
}
