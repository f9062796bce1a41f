/*
 * Builds responses and writes out their heads. A body is either bytes in memory or a FileBody, a
 * part of a file; serializedHead() needs only its length, so the content has to be sent
 * separately.
 */
#include "TallowmereRemote/HTTPResponse.h"

namespace {

QString reason(int status) {
    switch (status) {
        case 200:
            return u"OK"_s;
        case 204:
            return u"No Content"_s;
        case 206:
            return u"Partial Content"_s;
        case 302:
            return u"Found"_s;
        case 304:
            return u"Not Modified"_s;
        case 400:
            return u"Bad Request"_s;
        case 401:
            return u"Unauthorized"_s;
        case 403:
            return u"Forbidden"_s;
        case 404:
            return u"Not Found"_s;
        case 405:
            return u"Method Not Allowed"_s;
        case 409:
            return u"Conflict"_s;
        case 413:
            return u"Payload Too Large"_s;
        case 416:
            return u"Range Not Satisfiable"_s;
        case 431:
            return u"Request Header Fields Too Large"_s;
        case 500:
            return u"Internal Server Error"_s;
        case 501:
            return u"Not Implemented"_s;
        case 503:
            return u"Service Unavailable"_s;
        default:
            // Clients go by the number, so a status without a phrase of its own still gives a
            // well-formed line.
            return u"Status"_s;
    }
}

}  // namespace

qint64 HTTPResponse::bodyLength() const {
    // The length comes from the range alone, without touching the file: 500 to 999 gives 500.
    if (const auto* part = std::get_if<FileBody>(&body)) return part->range.length();
    return std::get<QByteArray>(body).size();
}

QByteArray HTTPResponse::serializedHead(bool keepAlive) const {
    // A copy, so that the response stays as it is and its head can be written again with another
    // keepAlive.
    QList<Header> all = headers;
    all << Header{u"Content-Length"_s, QString::number(bodyLength())};
    // Every answer is safe by itself, unless its route knows better.
    for (const Header& safe : {Header{u"X-Content-Type-Options"_s, u"nosniff"_s},
                               {u"Referrer-Policy"_s, u"no-referrer"_s},
                               {u"X-Frame-Options"_s, u"DENY"_s}}) {
        // Header names are compared without regard to case, as HTTP treats them. A route that sets
        // one of these itself keeps its value, and the header is not sent twice.
        const bool isOwn = std::any_of(headers.begin(), headers.end(), [&](const Header& own) {
            return own.name.compare(safe.name, Qt::CaseInsensitive) == 0;
        });
        if (!isOwn) all << safe;
    }
    all << Header{u"Connection"_s, keepAlive ? u"keep-alive"_s : u"close"_s};

    QString head = u"HTTP/1.1 %1 %2\r\n"_s.arg(status).arg(reason(status));
    for (const Header& header : all) head += header.name + ": "_L1 + header.value + "\r\n"_L1;
    // The empty line ends the head; the body follows directly after it.
    return (head + "\r\n"_L1).toUtf8();
}

// Takes JSON that is already serialized. With no-store, neither browser nor proxy keeps the
// answer, so each request sees the current state.
HTTPResponse HTTPResponse::jsonText(const QByteArray& text, int status) {
    return {status,
            {{u"Content-Type"_s, u"application/json; charset=utf-8"_s}, {u"Cache-Control"_s, u"no-store"_s}},
            text};
}

HTTPResponse HTTPResponse::error(int status, const QString& message) {
    return json(QMap<QString, QString>{{u"error"_s, message}}, status);
}

HTTPResponse HTTPResponse::text(int status, const QString& text, const QString& type) {
    return {status, {{u"Content-Type"_s, type}, {u"Cache-Control"_s, u"no-store"_s}}, text.toUtf8()};
}
