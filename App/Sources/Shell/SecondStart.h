#pragma once

#include <QLocalServer>
#include <QUrl>

// Only one process may own the support folder. A second start asks the first one to show its window, hands
// over the address that it was started with, and ends.
class SecondStart : public QObject {
    Q_OBJECT
public:
    // For the process that owns the folder: begins to listen.
    explicit SecondStart(const QString& supportFolder);

    // For the other one: whether the first has answered. It does not while it starts or ends. `token` is the
    // desktop's permission to raise a window, which belongs to the start that the user asked for.
    static bool showFirst(const QString& supportFolder, const QByteArray& token, const QUrl& address = {});
    // Takes the token that the desktop gave this process.
    static QByteArray takeToken();

signals:
    void windowRequested();
    void addressOpened(const QUrl& address);

private:
    void answer(QLocalSocket* caller);

    QLocalServer server;
};
