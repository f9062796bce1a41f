#pragma once

#include "History/CardRecord.h"
#include "Projects/Project.h"
#include "Proxies/ProxyMaker.h"
#include "Support/Observable.h"

// Makes proxies of the clips of backed-up cards in the background, one at a time, and tells how it gets on.
// It lives on the main thread, for as long as the application.
class ProxyQueue : public Observable {
public:
    explicit ProxyQueue(QObject* parent = nullptr);
    ~ProxyQueue() override;

    // For screens.
    int waiting() const { return waiting_; }                            // not yet started
    int finished() const { return finished_; }                          // since the start of the application
    const std::optional<QString>& current() const { return current_; }  // "A001 · A001C001.MOV"
    const QList<QString>& errors() const { return errors_; }            // one line for each that failed
    bool isBusy() const { return current_ || waiting_ > 0; }

    // Queues the proxies of a card, if its project wants any. Gives the reason when it can't. Reads the
    // project's look-up table, so never on the main thread; any other will do.
    std::optional<QString> add(const CardRecord& record, const Project& project);

    // Drops what waits and ends the proxy that is being made. From any thread.
    void cancelAll();

    // Where the proxies of a card lie. `rollPath` is its copy beside which they may be.
    static QString folder(const Project& project, const CardRecord& card, const QString& rollPath);

private:
    struct State;
    const std::shared_ptr<State> state;

    int waiting_ = 0;
    int finished_ = 0;
    std::optional<QString> current_;
    QList<QString> errors_;
};
