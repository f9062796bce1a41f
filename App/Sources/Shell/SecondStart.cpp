/*
 * Lets a second start reach the process that already runs, through a local socket whose name comes
 * from the support folder. The caller sends one line with address and token; the listener raises
 * its window, passes the address on and answers with an empty line. That answer is what
 * showFirst() waits for, so a mere connection does not count as success.
 */
#include "Shell/SecondStart.h"

#include <QCryptographicHash>
#include <QLocalSocket>
#include <QStandardPaths>

#include "Files/AppLog.h"

namespace {

constexpr int patience = 10'000;  // while the first one is busy
constexpr qint64 longestToken = 2048;
// The longest regular call, 2048 + 1 + 2048 bytes and the line end, is 4098 and fits into these
// 6144.
constexpr qint64 longestCall = 3 * longestToken;  // the address, a space, the token

// A folder of the user's own, since the name of a socket has to be short.
QString socketPath(const QString& supportFolder) {
    // The same folder always gives the same name, and 16 hex digits keep it short.
    const QByteArray name =
        QCryptographicHash::hash(supportFolder.toUtf8(), QCryptographicHash::Sha256).toHex();
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + u"/vasterline-"_s +
           QString::fromLatin1(name.left(16));
}

}  // namespace

SecondStart::SecondStart(const QString& supportFolder) {
    const QString path = socketPath(supportFolder);
    QLocalServer::removeServer(path);  // a dead process may have left it
    server.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&server, &QLocalServer::newConnection, this, [this] {
        while (QLocalSocket* caller = server.nextPendingConnection()) {
            connect(caller, &QLocalSocket::disconnected, caller, &QObject::deleteLater);
            connect(caller, &QLocalSocket::readyRead, this, [this, caller] { answer(caller); });
            // The line may have arrived before readyRead was connected, so it is looked for at
            // once.
            answer(caller);
        }
    });
    if (!server.listen(path)) AppLog::write(u"Vasterline can't be raised: "_s + server.errorString());
}

void SecondStart::answer(QLocalSocket* caller) {
    // An incomplete line stays in the buffer until more arrives.
    if (!caller->canReadLine()) {
        if (caller->bytesAvailable() > longestCall) caller->abort();
        return;
    }
    const QByteArray call = caller->readLine(longestCall);
    // Without an address the call starts with the space, so `address` is empty and only the window
    // is requested.
    const qsizetype space = call.indexOf(' ');
    const QByteArray address = call.left(space), token = call.mid(space + 1).trimmed();
    // Qt takes it from here when a window is activated.
    if (!token.isEmpty()) qputenv("XDG_ACTIVATION_TOKEN", token);
    emit windowRequested();
    if (!address.isEmpty()) emit addressOpened(QUrl::fromEncoded(address));
    caller->write("\n");
    caller->disconnectFromServer();
}

bool SecondStart::showFirst(const QString& supportFolder, const QByteArray& token, const QUrl& address) {
    QLocalSocket first;
    first.connectToServer(socketPath(supportFolder));
    if (!first.waitForConnected(patience)) return false;
    const QByteArray encoded = address.toEncoded();  // without spaces
    // Too long an address is left out, and the window is still raised.
    first.write((encoded.size() > longestToken ? QByteArray() : encoded) + ' ' + token + '\n');
    return first.waitForReadyRead(patience);
}

QByteArray SecondStart::takeToken() {
    const QByteArray token = qgetenv("XDG_ACTIVATION_TOKEN");
    return (token.isEmpty() ? qgetenv("DESKTOP_STARTUP_ID") : token).left(longestToken);
}
