#include "Model/PhoneToken.h"

#include <QFile>
#include <QTimer>

#include "Files/AppLog.h"
#include "Files/AppPaths.h"
#include "Files/WholeFile.h"
#include "Platform/Preferences.h"
#include "Support/MainThread.h"
#include "Support/ReadFile.h"
#include "Support/WorkQueue.h"
#include "TallowmereRemote/RemoteAuth.h"

namespace {

// Never destroyed, since the keyring may be stuck when the program ends.
WorkQueue& keyring() {
    static auto* const queue = new WorkQueue(u"tallowmere.phone-token"_s);
    return *queue;
}

}  // namespace

// Shared with the queue, which alone touches what is not said to be the main thread's.
struct PhoneToken::State : std::enable_shared_from_this<State> {
    State(const QString& service, std::chrono::duration<double> retryAfter)
        : store(service),
          retryAfter(std::chrono::duration_cast<std::chrono::milliseconds>(retryAfter)),
          fileName(service + u".token"_s) {}

    TokenStore store;
    const std::chrono::milliseconds retryAfter;
    const QString fileName;                    // for where there is no keyring
    std::optional<QString> token;              // of this run
    std::function<void(const QString&)> done;  // main thread
    int replaced = 0;                          // main thread

    QString filePath() const { return AppPaths::support() + u'/' + fileName; }

    QString inFile() const {
        try {
            return QString::fromLatin1(readFile(filePath(), 1000));
        } catch (const TMError&) {
            return {};
        }
    }

    bool saveInFile() const {
        try {
            const HeldFolder folder(AppPaths::support());
            WholeFile file(folder, fileName, 0600);
            file.write(token->toLatin1());
            file.putInPlace(true);
            return true;
        } catch (const TMError& error) {
            AppLog::write(u"The phones' token can't be saved: "_s + errorDescription(error));
            return false;
        }
    }

    // Whether the token of this run will still be there after a restart.
    bool find() {
        const bool isReplaced = store.isDistrusted();  // its successor could not be stored
        const auto stored = store.read();
        const QString saved = inFile();
        if (saved.isEmpty() && stored.outcome == Secrets::Reading::found && !stored.secret.isEmpty()) {
            token = stored.secret;
            return true;
        }
        if (!saved.isEmpty()) token = saved;
        if (!token) {
            const QString legacy = Preferences::remoteToken.value();
            token = legacy.isEmpty() ? RemoteAuth::generateToken() : legacy;
        }
        // A locked keyring may hold the token of all phones. To replace it would lock them out for good.
        const bool mayStore = stored.outcome != Secrets::Reading::refused || isReplaced;
        if (mayStore && store.write(*token)) {
            Preferences::remoteToken.remove();
            QFile::remove(filePath());
            return true;
        }
        return Secrets::isMissing() && (saved == *token || saveInFile());
    }

    // `isAsked`: somebody waits for an answer, also if it is no news.
    void settle(int known, bool isAsked = false) {
        const auto before = token;
        const bool isStored = find();
        const auto tell = [self = shared_from_this(), found = *token, known,
                           isNews = isAsked || token != before] {
            if (isNews && self->done && self->replaced == known) self->done(found);
        };
        MainThread::post(tell);
        if (!isStored) MainThread::post([weak = weak_from_this()] { tryAgain(weak); });
    }

    static void tryAgain(const std::weak_ptr<State>& weak) {
        const auto self = weak.lock();
        if (!self) return;
        QTimer::singleShot(self->retryAfter, [weak] {
            if (const auto self = weak.lock())
                keyring().async([self, known = self->replaced] { self->settle(known); });
        });
    }
};

PhoneToken::PhoneToken(const QString& service, std::chrono::duration<double> retryAfter)
    : state(std::make_shared<State>(service, retryAfter)) {}

void PhoneToken::load(std::function<void(const QString& token)> done) {
    state->done = std::move(done);
    keyring().async([state = state, known = state->replaced] { state->settle(known, true); });
}

void PhoneToken::replace(const QString& token) {
    ++state->replaced;
    Preferences::remoteToken.remove();
    state->store.distrust();  // in case the program ends before the keyring has answered
    QFile::remove(state->filePath());
    keyring().async([state = state, token, known = state->replaced] {
        QFile::remove(state->filePath());  // it may just have been written
        state->token = token;
        state->settle(known);
    });
}
