#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>
#include <atomic>
#include <chrono>

// A phone as the remote's server sees it: one connection that speaks HTTP, well or badly. Answers have 20 s.
class Phone {
public:
    explicit Phone(quint16 port, const QString& token = {},
                   int device = 1);  // each has an address of its own
    ~Phone();
    Phone(const Phone&) = delete;
    Phone& operator=(const Phone&) = delete;

    struct Answer {
        int status = 0;                  // 0: the server has closed the connection
        QMap<QString, QString> headers;  // names in lower case
        QByteArray body;
    };
    Answer get(const QString& path, const QByteArray& headers = {});
    Answer post(const QString& path, const QByteArray& body = {});
    // Asks for each new state until it is over, as the page does. Counts the answers.
    void follow(const std::atomic<bool>& isOver, std::atomic<int>& answers,
                std::chrono::milliseconds pause = {});

    void ask(const QByteArray& method, const QString& path, const QByteArray& headers = {},
             const QByteArray& body = {});
    bool send(const QByteArray& bytes);
    void endSending();
    Answer receive(bool isHead = false);
    QByteArray receiveBytes(qsizetype count);  // less when the connection ends
    bool isClosed();                           // waits for it

private:
    const QString token;
    int socket;
    QByteArray buffer;
};
