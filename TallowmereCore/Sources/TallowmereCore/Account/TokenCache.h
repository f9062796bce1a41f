#pragma once

#include "Account/TokenStore.h"
#include "Support/WorkQueue.h"

// What is known of the device token. The keyring is only asked on a thread of its own, since it may take
// seconds. The main thread never waits for it, all others do. Any thread.
class TokenCache {
public:
    explicit TokenCache(std::unique_ptr<TokenStore> store,
                        std::chrono::duration<double> retryAfter = std::chrono::seconds(60));

    // On the main thread: what is known by now. The observer is called once there is more.
    std::optional<QString> token();
    // The keyring refused when it was last asked. It is asked again after a while.
    bool isRefused() const;

    void set(const std::optional<QString>& token);
    void forget(const QString& token);  // unless there is another one by now

    // Called on the main thread whenever a token has come or gone.
    void setObserver(std::function<void()> observer);

private:
    using Moment = std::chrono::steady_clock::time_point;
    struct Known {
        std::optional<QString> token;
        std::optional<Moment> retryAt;  // when the keyring refused
    };

    bool isDue() const;  // under the lock
    void ask();          // on the queue
    void replace(const std::optional<QString>& token, std::unique_lock<std::mutex>& guard);
    void announce();

    const std::unique_ptr<TokenStore> store;
    const std::chrono::duration<double> retryAfter;
    const std::shared_ptr<std::function<void()>> observer = std::make_shared<std::function<void()>>();

    mutable std::mutex lock;  // guards what follows, never during a call to the keyring
    std::optional<Known> known;
    int changes = 0;
    bool isAsking = false;  // for the main thread

    WorkQueue queue;  // all calls to the keyring, in the order in which the changes were made
};
