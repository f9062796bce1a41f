/*
 * Builds the addresses of the program's pages from the account's default server; without a server
 * there are no links and page() returns nothing.
 */
#include "Window/HelpLinks.h"

#include <QUrlQuery>

#include "Account/AccountClient.h"
#include "Design/Fmt.h"

std::optional<QUrl> HelpLinks::page(const QString& name) {
    auto url = AccountClient::defaultServer();
    // Exactly one slash joins the two: both "/app" and "/app/" become "/app/neu", and an empty
    // path becomes "/neu".
    if (url) url->setPath(url->path().endsWith(u'/') ? url->path() + name : url->path() + u'/' + name);
    return url;
}

QUrl HelpLinks::Link::url() const {
    QUrl url = page(name).value_or(QUrl());
    url.setQuery(QUrlQuery({{u"lang"_s, rawValue(uiLanguage())}}));
    return url;
}

QList<HelpLinks::Link> HelpLinks::all() {
    if (!AccountClient::defaultServer()) return {};
    return {{ui(u"Was ist neu in Vasterline"_s, u"What’s new in Vasterline"_s), u"neu"_s},
            {ui(u"Impressum"_s, u"Legal notice"_s), u"impressum"_s},
            {ui(u"Datenschutz"_s, u"Privacy policy"_s), u"datenschutz"_s},
            {ui(u"Nutzungsbedingungen und Lizenz"_s, u"Terms of use and licence"_s), u"nutzung"_s}};
}
