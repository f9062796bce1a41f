#include "Window/HelpLinks.h"

#include <QUrlQuery>

#include "Account/AccountClient.h"
#include "Design/Fmt.h"

QList<HelpLinks::Link> HelpLinks::all() {
    const auto server = AccountClient::defaultServer();
    if (!server) return {};
    const auto link = [&](const QString& title, const QString& page) {
        QUrl url = *server;
        url.setPath(url.path().endsWith(u'/') ? url.path() + page : url.path() + u'/' + page);
        url.setQuery(QUrlQuery({{u"lang"_s, rawValue(uiLanguage())}}));
        return Link{title, url};
    };
    return {link(ui(u"Was ist neu in Vasterline"_s, u"What’s new in Vasterline"_s), u"neu"_s),
            link(ui(u"Impressum"_s, u"Legal notice"_s), u"impressum"_s),
            link(ui(u"Datenschutz"_s, u"Privacy policy"_s), u"datenschutz"_s),
            link(ui(u"Nutzungsbedingungen und Lizenz"_s, u"Terms of use and licence"_s), u"nutzung"_s)};
}
