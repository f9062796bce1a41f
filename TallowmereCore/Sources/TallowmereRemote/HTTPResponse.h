#pragma once

#include <QByteArray>
#include <QList>
#include <variant>

#include "TallowmereRemote/ByteRange.h"
#include "TallowmereRemote/RemoteFile.h"
#include "TallowmereRemote/RemoteJSON.h"

struct HTTPResponse {
    struct Header {
        QString name;
        QString value;
        bool operator==(const Header&) const = default;
    };
    struct FileBody {  // read only while it is sent
        RemoteFile file;
        ByteRange range;
        bool operator==(const FileBody&) const = default;
    };
    using Body = std::variant<QByteArray, FileBody>;

    int status = 200;
    QList<Header> headers;  // without Content-Length and Connection, which every answer gets
    Body body;

    qint64 bodyLength() const;
    QByteArray serializedHead(bool keepAlive) const;

    // A value that has no JSON form is sent as "{}".
    template <class Value>
    static HTTPResponse json(const Value& value, int status = 200) {
        QByteArray text;
        try {
            text = RemoteJSON::encode(value);
        } catch (const std::exception&) {
            text = "{}";
        }
        return jsonText(text, status);
    }
    // {"error": message}
    static HTTPResponse error(int status, const QString& message);
    static HTTPResponse text(int status, const QString& text, const QString& type);

    bool operator==(const HTTPResponse&) const = default;

private:
    static HTTPResponse jsonText(const QByteArray& text, int status);
};
