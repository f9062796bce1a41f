#pragma once

#include <functional>
#include <memory>

#include "Support/CancelToken.h"
#include "Support/Observable.h"

class BackgroundWork;

// Work that takes hours and tells in one text how it gets on, and at last what came of it. It goes on
// whatever page is shown; its last text stays until the next one or forget().
class LongWork : public Observable {
public:
    using Tell = std::function<void(const QString&)>;  // may be called on any thread
    using Task = std::function<QString(const Tell& tell, const std::shared_ptr<CancelToken>& cancel)>;

    explicit LongWork(BackgroundWork& backgroundWork) : backgroundWork(backgroundWork) {}

    bool isRunning() const { return work != nullptr; }
    const QString& text() const { return text_; }

    // Runs the task on a thread of its own; it gives the last text. Does nothing while one runs.
    void run(Task task);
    void stop() { cancel->cancel(); }
    void say(const QString& text);  // without any work
    void forget();                  // what has ended

private:
    BackgroundWork& backgroundWork;
    QString text_;
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    std::shared_ptr<void> work;  // while it runs
};
