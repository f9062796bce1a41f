#pragma once

#include <QList>
#include <QUrl>
#include <optional>

// The pages about the program, on the account's server.
namespace HelpLinks {

struct Link {
    QString title;
    QString name;
    QUrl url() const;  // in the language of the interface
};

QList<Link> all();  // none without a server

std::optional<QUrl> page(const QString& name);

}  // namespace HelpLinks
