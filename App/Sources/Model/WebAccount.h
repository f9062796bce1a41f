#pragma once

#include <QTimer>

#include "Account/CloudUploadQueue.h"
#include "History/CardRecord.h"
#include "Model/Notifier.h"
#include "Projects/Project.h"
#include "Support/Observable.h"
#include "Support/WorkQueue.h"

// The user's account on the web, as the screens see it: reports go into its storage, mails and messages for
// phones through it. Nothing here waits for the server, except mail().
class WebAccount : public Observable {
    Q_OBJECT
public:
    WebAccount();
    ~WebAccount() override;

    void start();  // once, with the application: from now on a stored sign-in counts
    void flush();  // waits until the reports that wait are written down

    bool isLinked() const { return client->isLinked(); }
    // What the server last told of the account. Any thread.
    std::optional<AccountProfile> profile() const;
    // One line about signing in, or why the account can't be reached.
    const std::optional<LText>& status() const { return status_; }
    qsizetype uploadsWaiting() const { return uploads.waiting(); }
    const std::optional<LText>& uploadError() const { return uploadError_; }

    void signIn();                      // in the browser, which comes back with an address
    void openAddress(const QUrl& url);  // one that the desktop has led here
    void signOut();
    void refresh();  // asks the server for the profile

    // Brings the card's reports into the account's storage, now or as soon as that is possible.
    void uploadReports(const CardRecord& record, const Project& project);
    // Gives the reason when it was not sent. Blocks; not for the main thread.
    std::optional<LText> mail(const QStringList& to, const QString& subject, const QString& body,
                              const QString& pdf) const;
    // A message for the user's phones, if they want any. The same one goes out once in ten minutes.
    void push(Notifier::Push kind, const QString& title, const QString& body, const QString& tag);

    const std::shared_ptr<AccountClient> client;  // shared with the requests under way
    CloudUploadQueue uploads;

signals:
    void linkChanged();  // an account was linked, or is no longer
    void answered();     // the server knows this computer, whatever it said before

private:
    void linked();
    void noteToken();
    void setProfile(const std::optional<AccountProfile>& profile);
    void setStatus(const std::optional<LText>& status);

    mutable std::mutex lock;  // guards the profile
    std::optional<AccountProfile> profile_;
    std::optional<LText> status_, uploadError_;
    std::optional<QString> token;  // by which the account is linked
    int links = 0;                 // tells an answer that belongs to an earlier one
    QSet<QString> codes;           // from the browser: being exchanged, or used
    int exchanges = 0;
    QTimer keyringTimer;
    QMap<QString, std::chrono::steady_clock::time_point> pushed;
    WorkQueue pushQueue{u"tallowmere.push"_s};
};
