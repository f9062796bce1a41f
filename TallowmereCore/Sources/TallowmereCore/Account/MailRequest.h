#pragma once

#include "Support/Record.h"

// A mail that the account's server is asked to send.
struct MailRequest {
    struct Attachment {
        QString name;
        QString mime;       // "application/pdf"
        QByteArray base64;  // the file itself; the JSON holds it as base64
        JSON_FIELDS(Attachment, name, mime, base64)
        bool operator==(const Attachment&) const = default;
    };

    std::optional<QList<QString>> to, cc;
    QString subject;
    QString text;
    std::optional<QString> html;
    std::optional<QList<Attachment>> attachments;
    std::optional<QList<QString>> links;

    JSON_FIELDS(MailRequest, to, cc, subject, text, html, attachments, links)
    bool operator==(const MailRequest&) const = default;
};
