/*
 * Passes notices, speech, launcher states and sounds on to the desktop without making the caller
 * wait. post(), speak() and showOnLauncher() put their work on one shared queue, where it is done
 * in the background. Sounds go to a Player with its own thread instead, so that a stuck sound
 * server doesn't hold up the notices. The queued work captures its arguments by value, because it
 * may run after the caller has returned.
 */
#include "Platform/Notices.h"

#include <pulse/simple.h>

#include <QDBusConnection>
#include <QProcess>
#include <QtEndian>
#include <condition_variable>

#include "Platform/Buses.h"
#include "Support/Program.h"
#include "Support/WorkQueue.h"

using namespace std::chrono_literals;

namespace {

// Neither is ever destroyed: their threads may be stuck with the desktop's programs.
WorkQueue& queue() {
    static auto* const queue = new WorkQueue(u"notices"_s);
    return *queue;
}

void postNow(const QString& title, const QString& body, bool critical) {
    const QString service = u"org.freedesktop.Notifications"_s;
    const auto request = [&](const QString& method) {
        return QDBusMessage::createMethodCall(service, u"/org/freedesktop/Notifications"_s, service, method);
    };
    SessionBus::converse(5s, [=](const SessionBus::Ask& ask) {
        // Asked before the notice is sent, since the answer decides how the body is written: where
        // markup is understood, "a < b" has to go out as "a &lt; b" to appear as plain text.
        // Without an answer the list is empty and the body goes out unchanged.
        const QStringList abilities = ask(request(u"GetCapabilities"_s)).arguments().value(0).toStringList();
        // The urgency has to travel as a byte, hence the uchar: 2 is critical, 1 is normal.
        const QVariantMap hints{{u"urgency"_s, QVariant::fromValue(uchar(critical ? 2 : 1))},
                                {u"desktop-entry"_s, Program::identifier()},
                                {u"suppress-sound"_s, true}};
        auto notice = request(u"Notify"_s);
        // The order is fixed by the notification interface: program, notice to replace, icon,
        // title, body, actions, hints, duration. 0 replaces none, and -1 leaves the duration to
        // the desktop.
        notice << Program::name() << 0u << Program::identifier() << title
               << (abilities.contains(u"body-markup"_s) ? body.toHtmlEscaped() : body) << QStringList()
               << hints << -1;
        return ask(notice).type() == QDBusMessage::ReplyMessage;
    });
}

// Plays on a thread of its own: a stuck sound server holds it for ever.
class Player {
public:
    void play(const QByteArray& wave) {
        const std::lock_guard guard(lock);
        // Overwrites a sound that is still waiting. One that is already playing has left this
        // field and goes on.
        next = Sound{wave, std::chrono::steady_clock::now()};
        // The thread starts with the first sound. The exchange happens under the lock, so two
        // callers can't start two threads.
        if (!std::exchange(isStarted, true)) std::thread([this] { run(); }).detach();
        wake.notify_one();
    }

private:
    struct Sound {
        QByteArray wave;
        std::chrono::steady_clock::time_point moment;
    };

    [[noreturn]] void run() {
        for (;;) {
            std::unique_lock guard(lock);
            // The condition is tested before waiting, so a sound set before the thread got here is
            // not missed.
            wake.wait(guard, [&] { return next.has_value(); });
            const Sound sound = *std::exchange(next, std::nullopt);
            // Unlocked before playing: otherwise play() would block its callers for as long as the
            // sound server takes.
            guard.unlock();
            // A tone that comes much later than what it tells of only confuses.
            if (std::chrono::steady_clock::now() - sound.moment < 3s) playNow(sound.wave);
        }
    }

    static void playNow(const QByteArray& wave) {
        // The samples must begin right at byte 44, behind a plain WAVE header. The sample rate is
        // read from byte 24, which the size check below also covers. Channel count and sample
        // width are not read but taken as one and 16 bits.
        constexpr qsizetype header = 44;
        if (wave.size() <= header) return;
        const pa_sample_spec format{PA_SAMPLE_S16LE, qFromLittleEndian<quint32>(wave.constData() + 24), 1};
        const QByteArray name = Program::name().toUtf8();
        pa_simple* const stream = pa_simple_new(nullptr, name.constData(), PA_STREAM_PLAYBACK, nullptr,
                                                name.constData(), &format, nullptr, nullptr, nullptr);
        if (!stream) return;
        // Writing only fills the buffer. Draining waits until it has been played; freeing the
        // stream at once could cut off the end.
        if (pa_simple_write(stream, wave.constData() + header, size_t(wave.size() - header), nullptr) == 0)
            pa_simple_drain(stream, nullptr);
        pa_simple_free(stream);
    }

    std::mutex lock;  // guards what follows
    std::condition_variable wake;
    std::optional<Sound> next;
    bool isStarted = false;
};

// The desktop forgets the state when the connection ends, so this one stays open.
void showNow(const Notices::LauncherState& state) {
    const QString name = u"vasterline-launcher"_s;
    callWithin(5s, [=] {
        QDBusConnection bus(name);
        if (!bus.isConnected()) {
            // A name that is still registered would only give back the old, dead connection, so it
            // is removed before connecting again.
            QDBusConnection::disconnectFromBus(name);
            bus = QDBusConnection::connectToBus(SessionBus::address(), name);
        }
        auto update = QDBusMessage::createSignal(u"/com/canonical/unity/launcherentry/1"_s,
                                                 u"com.canonical.Unity.LauncherEntry"_s, u"Update"_s);
        // The launcher finds the program by the name of its desktop file. Values that aren't to be
        // seen are sent as well, with their "visible" entry set to false, so that an earlier
        // progress or count disappears.
        update << u"application://%1.desktop"_s.arg(Program::identifier())
               << QVariantMap{{u"progress"_s, state.progress.value_or(0)},
                              {u"progress-visible"_s, state.progress.has_value()},
                              {u"count"_s, state.count},
                              {u"count-visible"_s, state.count > 0},
                              {u"urgent"_s, state.urgent}};
        bus.send(update);
    });
}

}  // namespace

void Notices::post(const QString& title, const QString& body, bool critical) {
    queue().async([=] { postNow(title, body, critical); });
}

void Notices::play(const QByteArray& wave) {
    static auto* const player = new Player;
    player->play(wave);
}

void Notices::speak(const QString& text, const QString& language) {
    // The "--" ends the options, so a text that begins with a dash is spoken and not taken for
    // one. The process is detached, and the queue doesn't wait for the speech to end.
    queue().async([=] {
        // Messages wait for one another; anything less important would cut them off.
        QProcess::startDetached(u"spd-say"_s, {u"-P"_s, u"message"_s, u"-l"_s, language, u"--"_s, text});
    });
}

void Notices::showOnLauncher(const LauncherState& state) {
    queue().async([=] { showNow(state); });
}
