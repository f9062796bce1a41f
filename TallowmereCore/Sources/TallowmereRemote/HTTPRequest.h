#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>
#include <optional>

struct HTTPRequest {
    QString method;  // upper case
    QString path;    // decoded
    QMap<QString, QString> query;
    QMap<QString, QString> headers;  // names in lower case; of several with one name, the last
    QByteArray body;

    std::optional<QString> header(const QString& name) const;
    std::optional<QString> queryItem(const QString& name) const;
    QMap<QString, QString> cookies() const;
    bool keepAlive() const;

    bool operator==(const HTTPRequest&) const = default;
};
