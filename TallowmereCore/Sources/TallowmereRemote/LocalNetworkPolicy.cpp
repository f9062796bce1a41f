/*
 * Decides from the text alone whether an address is local, without looking anything up.
 */
#include "TallowmereRemote/LocalNetworkPolicy.h"

#include "Support/Numbers.h"

bool LocalNetworkPolicy::isLocal(const QString& address) {
    // The zone has to go first: "fe80::1%eth0" becomes "fe80::1".
    QString text = address.toLower().section(u'%', 0, 0);
    const auto mapped = "::ffff:"_L1;  // an IPv4 address in IPv6
    if (text.startsWith(mapped)) text = text.mid(mapped.size());

    if (text.contains(u':')) {
        // "fe8" to "feb" cover fe80::/10, "fc" and "fd" cover fc00::/7.
        static const QStringList prefixes{u"fe8"_s, u"fe9"_s, u"fea"_s, u"feb"_s, u"fc"_s, u"fd"_s};
        return text == "::1"_L1 || std::any_of(prefixes.begin(), prefixes.end(), [&](const QString& prefix) {
                   return text.startsWith(prefix);
               });
    }
    QList<qint64> numbers;
    for (const QString& piece : text.split(u'.', Qt::SkipEmptyParts))
        if (const auto number = Numbers::whole(piece)) numbers << *number;
    // A name such as "phone.local" yields no numbers and is refused here.
    if (numbers.size() != 4 ||
        std::any_of(numbers.begin(), numbers.end(), [](qint64 number) { return number < 0 || number > 255; }))
        return false;
    const qint64 a = numbers[0];
    const qint64 b = numbers[1];
    return a == 10 || a == 127 || (a == 100 && b >= 64 && b <= 127) || (a == 169 && b == 254) ||
           (a == 172 && b >= 16 && b <= 31) || (a == 192 && b == 168);
}
