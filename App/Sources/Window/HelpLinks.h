#pragma once

#include <QList>
#include <QUrl>

// The pages about the program, on the account's server.
namespace HelpLinks {

struct Link {
    QString title;
    QUrl url;
};

QList<Link> all();  // none without a server

}  // namespace HelpLinks
