#pragma once

#include <QList>
#include <QUrl>
#include <optional>

// The pages about the program, on the account's server.
namespace HelpLinks {

struct Link {
    QString title;
    QUrl url;
};

QList<Link> all();  // none without a server

std::optional<QUrl> page(const QString& name);

}  // namespace HelpLinks
