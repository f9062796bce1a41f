#include "Window/HelpLinks.h"

#include <QUrlQuery>

#include "Account/AccountClient.h"
#include "Design/Fmt.h"

std::optional<QUrl> HelpLinks::page(const QString& name) {
    auto url = AccountClient::defaultServer();
    if (url) url->setPath(url->path().endsWith(u'/') ? url->path() + name : url->path() + u'/' + name);
    return url;
}

QList<HelpLinks::Link> HelpLinks::all() {
    if (!AccountClient::defaultServer()) return {};
    const auto link = [&](const QString& title, const QString& name) {
        QUrl url = *page(name);
        url.setQuery(QUrlQuery({{u"lang"_s, rawValue(uiLanguage())}}));
        return Link{title, url};
    };
    return {link(ui(u"Was ist neu in Vasterline"_s, u"What’s new in Vasterline"_s), u"neu"_s),
            link(ui(u"Impressum"_s, u"Legal notice"_s), u"impressum"_s),
            link(ui(u"Datenschutz"_s, u"Privacy policy"_s), u"datenschutz"_s),
            link(ui(u"Nutzungsbedingungen und Lizenz"_s, u"Terms of use and licence"_s), u"nutzung"_s)};
}
