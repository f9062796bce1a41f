/*
 * Links the program to a web account and sends reports, mails and phone messages through one
 * shared client. A link begins in signIn(), comes back through openAddress() and is completed by
 * linked(); noteToken() follows tokens that come or go in other ways. Each of these changes raises
 * links, by which refresh() drops a profile that was asked for under an earlier link. Requests run
 * in the background or on a queue, except mail(), which blocks its caller and reads the profile
 * under a lock.
 */
#include "Model/WebAccount.h"

#include <errno.h>

#include "Automation/TestProfile.h"
#include "Files/AppLog.h"
#include "Files/AppPaths.h"
#include "Platform/Desktop.h"
#include "Platform/Preferences.h"
#include "Projects/FolderTemplate.h"
#include "Support/InBackground.h"
#include "Support/MachineName.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/ScreenshotDemo.h"
#include "Workflow/Archive.h"

using namespace std::chrono_literals;

namespace {

constexpr auto pushInterval = 10min;

// The user's own sign-in is not for tests and demonstrations.
std::unique_ptr<TokenStore> tokenStore() {
    if (TestProfile::isOn() || ScreenshotDemo::isOn())
        return std::make_unique<TokenStore>(u"vasterline.account.test"_s);
    return std::make_unique<TokenStore>();
}

template <class Value>
struct Answer {
    // Without a value, the error says why.
    std::optional<Value> value;
    LText error;
};

// Work for inBackground(), which throws nothing.
template <class Work>
auto answerOf(Work work) {
    // The work has to return something, because its type is what the answer holds. That is why
    // openAddress() returns true from work that has no result of its own.
    Answer<decltype(work())> answer;
    try {
        answer.value = work();
    } catch (const std::exception& error) {
        answer.error = errorText(error);
    }
    return answer;
}

// The form in which mail() compares addresses: case and surrounding blanks make no difference.
QString asAddress(const QString& text) {
    return text.trimmed().toLower();
}

}  // namespace

WebAccount::WebAccount()
    : client(std::make_shared<AccountClient>(AccountClient::defaultServer(), HTTPClient(), tokenStore())),
      uploads(*client, AppPaths::support() + u"/cloud-queue.json"_s,
              [self = QPointer<WebAccount>(this)](qsizetype, const std::optional<LText>& error) {
                  // The error is stored on the main thread, where the screens read it. A call
                  // without one clears the error shown before.
                  MainThread::post(self, [self, error] {
                      self->uploadError_ = error;
                      emit self->changed();
                  });
              }) {}

WebAccount::~WebAccount() {
    // The observer holds a bare pointer to this object, while background work may keep the client
    // alive for longer. It has to go first.
    client->setTokenObserver(nullptr);
    client->stop();
}

void WebAccount::start() {
    client->setTokenObserver([this] { noteToken(); });
    // Brings in a stored sign-in: token is still empty here, so one that the client already has
    // leads to linked().
    noteToken();
    // A keyring that is locked at login opens later. The client asks it once a minute at most.
    connect(&keyringTimer, &QTimer::timeout, this, [this] { client->token(); });
    keyringTimer.start(10s);
}

void WebAccount::flush() {
    uploads.flush();
}

std::optional<AccountProfile> WebAccount::profile() const {
    const std::lock_guard guard(lock);
    return profile_;
}

void WebAccount::setProfile(const std::optional<AccountProfile>& profile) {
    {
        const std::lock_guard guard(lock);
        profile_ = profile;
    }
    // Emitted after the lock is released: a listener that calls profile() on this thread would
    // otherwise lock the same mutex twice.
    emit changed();
}

void WebAccount::setStatus(const std::optional<LText>& status) {
    status_ = status;
    emit changed();
}

// --- linking ---

void WebAccount::signIn() {
    const auto page = client->beginLink(MachineName::computerName());
    if (!page) return setStatus(text(u"Kein Server eingestellt."_s, u"No server is set."_s));
    setStatus(text(
        u"Anmeldung im Browser geöffnet … Prüfcode im Browser: %1. Nur bestätigen, wenn dort derselbe Code steht."_s,
        u"Sign-in opened in the browser … Check code in the browser: %1. Only confirm if it shows the same code."_s,
        client->linkCheckCode().value_or(QString())));
    // The addresses are claimed before the browser opens, so that it can lead back here. If that
    // fails, the page is opened all the same.
    inBackground(
        this, [] { return Desktop::takeAddresses(AccountClient::schemes); },
        [this, page](const std::optional<QString>& failure) {
            if (failure) AppLog::write(u"The browser may not find back: "_s + *failure);
            if (!Desktop::open(*page))
                setStatus(text(u"Es lässt sich kein Browser öffnen."_s, u"No browser can be opened."_s));
        });
}

void WebAccount::openAddress(const QUrl& url) {
    const auto code = AccountClient::linkCode(url);
    // A second click or a reload in the browser brings the same address again.
    if (!code || codes.contains(*code)) return;
    // So does a browser that opens its last pages again.
    if (isLinked() && !client->linkCheckCode()) return;
    // A code is remembered while it is exchanged and after success. Only a failed exchange removes
    // it, so that the same address can be tried again.
    codes << *code;
    // While this is above zero, noteToken() only emits changed(). The token that finishLink()
    // brings is thus handled once, by the callback below.
    ++exchanges;
    setStatus(text(u"Verknüpfe …"_s, u"Linking …"_s));
    inBackground(
        this,
        [client = client, code] {
            return answerOf([&] {
                client->finishLink(*code);
                return true;
            });
        },
        [this, code](const Answer<bool>& answer) {
            --exchanges;
            if (answer.value) return linked();
            codes.remove(*code);
            setStatus(answer.error);
            noteToken();  // another one may have come or gone meanwhile
        });
}

void WebAccount::linked() {
    // Taken over before anything is emitted, so that noteToken() finds no difference and does not
    // link a second time. links must be raised before refresh(), which remembers its value for the
    // request.
    token = client->token();
    ++links;
    status_.reset();
    uploadError_.reset();
    setProfile(std::nullopt);
    refresh();
    uploads.process();
    emit linkChanged();
}

// A token appears when the keyring has given it, and goes when the server knows it no longer.
void WebAccount::noteToken() {
    const auto now = client->token();
    if (exchanges > 0 || now == token) return emit changed();
    if (now) return linked();
    // Reached only when there was a token and the client has none now.
    token.reset();
    ++links;
    setStatus(AccountError(AccountError::Reason::revoked).text());
    emit linkChanged();
}

void WebAccount::signOut() {
    client->signOut();
    token.reset();
    // Makes refresh() ignore a profile that is still on its way for the account just left.
    ++links;
    status_.reset();
    setProfile(std::nullopt);
    emit linkChanged();
}

void WebAccount::refresh() {
    if (!isLinked()) return;
    inBackground(
        this, [client = client] { return answerOf([&] { return client->profile(); }); },
        [this, link = links](const Answer<AccountProfile>& answer) {
            // Asked under link 3 and answered under link 4, the answer belongs to an earlier link:
            // neither its profile nor its error may be shown.
            if (link != links) return;
            if (!answer.value) return setStatus(answer.error);
            status_.reset();
            // Filled in only where the client knows no address yet, and not during an exchange,
            // which may be about to change the account.
            if (!client->email() && exchanges == 0) {
                client->noteEmail(answer.value->email);
                uploads.process();  // now it is known whose reports they are
            }
            setProfile(answer.value);
            emit answered();
        });
}

// --- reports ---

void WebAccount::uploadReports(const CardRecord& record, const Project& project) {
    inBackground(
        this, [project, record] { return Archive::localReportPDFs(project, {record}); },
        [this, name = project.name, roll = record.roll](const QList<Archive::LocalReport>& reports) {
            // The underscore keeps rolls apart whose names begin alike: if sanitize() leaves A001
            // as it is, A001_x.pdf is taken and A0012_x.pdf is not.
            for (const auto& [day, file] : reports)
                if (Paths::name(file).startsWith(FolderTemplate::sanitize(roll) + u'_'))
                    uploads.add(file, Archive::cloudPath(name, day, file));
            emit changed();
        });
}

std::optional<LText> WebAccount::mail(const QStringList& to, const QString& subject, const QString& body,
                                      const QString& pdf) const {
    if (!isLinked()) return text(u"Nicht angemeldet"_s, u"Not signed in"_s);
    MailRequest request{.subject = subject, .text = body};
    // An empty list leaves the recipients of the request unset, and the check of addresses further
    // down has nothing to refuse.
    if (!to.isEmpty()) request.to = to;
    try {
        request.attachments = {{.name = Paths::name(pdf),
                                .mime = u"application/pdf"_s,
                                .base64 = readFile(pdf, AccountClient::mailAttachmentLimit)}};
    } catch (const TMError& error) {
        // Being too large is the one read error that does not stop the mail: it goes out without
        // the attachment and says so in its text.
        if (error.errorNumber() != EFBIG) return text(u"Bericht nicht lesbar"_s, u"Report not readable"_s);
        request.text += text(u"\n\nDer Bericht ist zu groß für eine Mail und liegt deshalb nicht bei.\n"_s,
                             u"\n\nThe report is too large for a mail and therefore not attached.\n"_s)
                            .current();
    }
    // The account's own address is allowed even if no recipients are listed. A single address
    // outside the list refuses the whole mail. Without a profile there is no list to compare with.
    if (const auto account = profile()) {
        QStringList allowed{asAddress(account->email)};
        for (const QString& address : account->reportRecipients.value_or(QList<QString>()))
            allowed << asAddress(address);
        for (const QString& address : to)
            if (!allowed.contains(asAddress(address)))
                return text(u"Adresse nicht in den Berichtsempfängern des Kontos"_s,
                            u"Address not in the account's report recipients"_s);
    }
    try {
        client->mail(request);
        return std::nullopt;
    } catch (const std::exception& error) {
        return errorText(error);
    }
}

// --- phones ---

void WebAccount::push(Notifier::Push kind, const QString& title, const QString& body, const QString& tag) {
    const bool isWanted = Preferences::remoteFromAnywhere.value() && Preferences::remotePush.value();
    if (!isWanted || !isLinked()) return;
    const auto now = std::chrono::steady_clock::now();
    // The body is not part of the key, so a message that differs only there counts as the same.
    // One held back does not move the time: sent at minute 0, held back at 9, sent again from 10
    // on.
    const QString key = rawValue(kind) + u'|' + tag + u'|' + title;
    if (const auto last = pushed.constFind(key); last != pushed.constEnd() && now - *last < pushInterval)
        return;
    pushed[key] = now;  // a message that did not arrive is not repeated either
    // The time is taken here, so a message that waits in the queue still carries the moment it was
    // about.
    pushQueue.async([client = client, kind, title, body, tag, at = currentDate()] {
        try {
            client->notify(kind, title, body, tag, at);
        } catch (const std::exception&) {
            // The window says the same.
        }
    });
}
