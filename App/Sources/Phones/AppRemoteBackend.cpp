/*
 * Answers the phones' requests from other threads by letting the main thread do what touches the
 * application's state. Commands, the state and the list of report files go through onMainThread(),
 * which waits and hands back the result or the exception. Stills and clip metadata are asked of
 * clips directly on the calling thread, and report files are looked up on disk away from the main
 * thread.
 */
#include "Phones/AppRemoteBackend.h"

#include <QFile>
#include <future>

#include "Phones/PhoneCommands.h"
#include "Support/MachineName.h"
#include "Support/MainThread.h"
#include "Support/Program.h"
#include "Support/TimedCall.h"

AppRemoteBackend::AppRemoteBackend(QObject* owner, const PhoneParts& app)
    : owner(owner),
      app(app),
      state(std::make_shared<PhoneState>(app)),
      revision(std::make_shared<RemoteRevision>()) {}

template <class Work>
std::invoke_result_t<Work&> AppRemoteBackend::onMainThread(Work work) const {
    using Result = std::invoke_result_t<Work&>;
    // Shared by this call and the posted work, so the promise lasts as long as either needs it.
    const auto answer = std::make_shared<std::promise<Result>>();
    auto result = answer->get_future();
    MainThread::post([answer, owner = owner, work]() mutable {
        try {
            if constexpr (std::is_void_v<Result>) {
                // The owner is looked at when the work runs, not when it is posted. If it is gone,
                // the work is skipped and a default result given, so that the caller does not wait
                // for ever.
                if (owner) work();
                answer->set_value();
            } else {
                answer->set_value(owner ? work() : Result());
            }
        } catch (...) {
            answer->set_exception(std::current_exception());
        }
    });
    return result.get();
}

RemoteState AppRemoteBackend::snapshot() {
    // Host name and version are read before posting, so the main thread only copies them.
    RemoteState empty{.serverTime = currentDate(),
                      .hostName = MachineName::computerName(),
                      .appVersion = Program::version()};
    // Its revision too is given on the main thread: a state that was overtaken must not count as the newer
    // one, and bring back a "safe" that has ended.
    const auto now = onMainThread([state = state, revision = revision, empty] {
        RemoteState now = state->now();
        now.hostName = empty.hostName;
        now.appVersion = empty.appVersion;
        // The optional tells a missing owner apart from a real state: without an owner the result
        // is none, and the caller gets the state prepared above.
        return std::optional(revision->stamp(now));
    });
    return now.value_or(empty);
}

void AppRemoteBackend::startCard(const QString& volumeID, const RemoteStartOptions& options) {
    onMainThread([app = app, volumeID, options] { PhoneCommands::startCard(app, volumeID, options); });
}

void AppRemoteBackend::cancelJob(const QString& id) {
    onMainThread([app = app, id] { PhoneCommands::cancelJob(app, id); });
}

void AppRemoteBackend::stopCountdown(const QString& jobID) {
    onMainThread([app = app, jobID] { PhoneCommands::stopCountdown(app, jobID); });
}

void AppRemoteBackend::startNow(const QString& jobID) {
    onMainThread([app = app, jobID] { PhoneCommands::startNow(app, jobID); });
}

void AppRemoteBackend::retryJob(const QString& id) {
    onMainThread([app = app, id] { PhoneCommands::retryJob(app, id); });
}

void AppRemoteBackend::setAutomatik(bool on) {
    onMainThread([app = app, on] { app.settings.setAutomationOn(on); });
}

QList<RemoteBrowseRoot> AppRemoteBackend::browseRoots() {
    return onMainThread([app = app] { return PhoneCommands::browseRoots(app); });
}

std::optional<QByteArray> AppRemoteBackend::still(const QString& path, int maxPixel) {
    return clips.still(path, maxPixel);
}

QList<RemoteMetadataField> AppRemoteBackend::clipMetadata(const QString& path) {
    return clips.metadata(path);
}

std::optional<QString> AppRemoteBackend::reportHTML(const QString& jobID) {
    const auto files = onMainThread([app = app, jobID] { return PhoneCommands::reportFiles(app, jobID); });
    // Holds its own copy of the list, so it does not depend on this call still waiting. Of a.pdf,
    // b.html and c.html, with b.html gone from the disk, it gives c.html.
    const auto find = [files]() -> QString {
        for (const QString& file : files)
            if (file.endsWith(".html"_L1) && QFile::exists(file)) return file;
        return {};
    };
    // A drive that does not respond holds the request up for 20 seconds at most; the result is
    // then the same as for no report.
    const QString found = callWithin(std::chrono::seconds(20), find).value_or(QString());
    return found.isEmpty() ? std::nullopt : std::optional(found);
}
