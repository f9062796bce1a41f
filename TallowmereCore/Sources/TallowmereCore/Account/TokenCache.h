#pragma once

#include "Account/TokenStore.h"

// What is known of the device token. The keyring is only asked on a thread of its own, since it may take
// seconds. The main thread never waits for it, also not when the program ends; all others do. Any thread.
class TokenCache {
public:
    explicit TokenCache(std::unique_ptr<TokenStore> store,
                        std::chrono::duration<double> retryAfter = std::chrono::seconds(60));

    ~TokenCache();  // on the main thread, like setObserver()
    TokenCache(const TokenCache&) = delete;
    TokenCache& operator=(const TokenCache&) = delete;

    // On the main thread: what is known by now. The observer is called once there is more.
    std::optional<QString> token();
    // The keyring refused when it was last asked. It is asked again after a while.
    bool isRefused() const;
    bool isMissing() const;  // the keyring has none: nobody is signed in

    void set(const std::optional<QString>& token);
    void forget(const QString& token);  // unless there is another one by now

    // Called on the main thread whenever a token has come or gone.
    void setObserver(std::function<void()> observer);

private:
    struct State;
    const std::shared_ptr<State> state;
};
