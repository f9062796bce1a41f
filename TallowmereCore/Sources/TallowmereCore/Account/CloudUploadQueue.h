#pragma once

#include "Account/AccountClient.h"
#include "Files/StoreSaver.h"

// Brings reports into the account's cloud storage, one after the other. What waits is kept in a file, so it
// also survives the end of the program. Any thread.
//
// A run begins when a file is added or somebody calls process(), and ends with the first failure. Nothing is
// given up because the network or the server is away.
class CloudUploadQueue {
public:
    struct Item {
        QString file;         // on this computer
        QString path;         // in the cloud
        qint64 attempts = 0;  // that failed for a reason which will not pass by itself
        // Whom it is for, and nobody else. None: whoever signs in next.
        std::optional<QString> account = std::nullopt;
        JSON_FIELDS(Item, file, path, attempts, account)
        bool operator==(const Item&) const = default;
    };
    // How many wait for the present account, and the error that ended the last run, if any. Called on the
    // queue's thread.
    using Observer = std::function<void(qsizetype waiting, const std::optional<LText>& error)>;

    // The client has to outlive the queue. Whoever quits stops the client first, or waits for the upload
    // under way.
    CloudUploadQueue(AccountClient& client, const QString& path, Observer onChange = nullptr);

    qsizetype waiting() const;  // for the present account
    void add(const QString& file, const QString& path);
    void process();
    void flush();  // waits until the file holds what waits

private:
    void run();
    std::optional<LText> uploadAll();  // gives the error that ended it
    std::optional<Item> next();
    void assignTo(const QString& account);
    void deliver(const Item& item);
    void failed(const Item& item, const std::exception& error);
    void save() { saver.save(); }

    AccountClient& client;
    const QString path;
    const Observer onChange;

    mutable std::mutex lock;  // guards what follows
    QList<Item> items;        // the next one first
    bool isRunning = false;
    bool isWanted = false;  // process() was called since the run began

    StoreSaver saver;
    WorkQueue queue;
};
