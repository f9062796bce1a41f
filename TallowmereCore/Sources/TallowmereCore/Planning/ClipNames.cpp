/*
 * Tells from clip names whether a camera numbered them and which numbers are missing on a card.
 * isNumbered() builds on isCameras(), and that on parse(), so the stricter rule has its say before
 * the looser one. gaps() sorts the clips into series by what precedes their number and collects
 * the holes inside each; describe() shortens such a list for display. Nothing is kept between
 * calls but the compiled patterns.
 */
#include "Planning/ClipNames.h"

#include <QMap>
#include <QRegularExpression>
#include <set>

#include "Cards/CinemaFormats.h"

namespace {

constexpr qint64 widestSeries = 4999;  // numbers further apart count something else
constexpr qsizetype mostGaps = 100'000;
constexpr qsizetype mostDescribed = 8;

// What counts the clips, and the name before it.
QRegularExpressionMatch trailingNumber(const QString& name) {
    // The lazy prefix leaves as many digits as it can to the number, but five at most: "DSC00012"
    // gives "DSC" and "00012", while "1234567" gives "12" and "34567".
    static const QRegularExpression number(u"\\A(.*?)([0-9]{3,5})\\z"_s,
                                           QRegularExpression::DotMatchesEverythingOption);
    return number.match(name);
}

// The time at the end of "VID_20261231_120001" or "261231_1200": perhaps no running number. But "261231_0001"
// is the first one of a day, and not recorded a minute after midnight.
QString timeAtEnd(const QString& name) {
    // The captured part has four digits without seconds, and six or nine with them. It is empty
    // when no date stands before it. gaps() tells these cases apart by the length alone.
    static const QRegularExpression time(
        u"(?<![0-9])(?:20)?[0-9]{2}[-_]?(?:0[1-9]|1[0-2])[-_]?(?:0[1-9]|[12][0-9]|3[01])[-_ ]?"
        "((?:[01][0-9]|2[0-3])[0-5][0-9][0-5][0-9](?:[0-9]{3})?|(?:0[1-9]|1[0-9]|2[0-3])[0-5][0-9])\\z"_s);
    return time.match(name).captured(1);
}

// Minutes end at 59 and the day at 2359, so 160 and 2400 both give away a running number.
bool isNoTime(qint64 number) {
    return number % 100 > 59 || number % 10'000 > 2359;
}

// A folder of Canon's XF cameras, or one of a P2 card.
bool liesInContents(const QString& path, const QString& folder) {
    // The slash put in front lets a path match that itself begins with "CONTENTS/".
    return (u'/' + path).contains(u"/CONTENTS/"_s + folder, Qt::CaseInsensitive);
}

}  // namespace

std::optional<ParsedClipName> ClipNames::parse(const QString& name) {
    static const QRegularExpression sony(u"\\A([A-Z])([0-9]{3})[CR]([0-9]{3,4})_[0-9]{6}[A-Z0-9]{2}\\z"_s);
    const auto match = sony.match(name);
    if (!match.hasMatch()) return CinemaFormats::parse(name);
    return ParsedClipName{match.captured(1), match.captured(2).toInt(), match.captured(3).toInt()};
}

bool ClipNames::isNumbered(const QString& name) {
    static const QRegularExpression year(u"(?:\\A|[^0-9])(?:19|20)[0-9]{2}\\z"_s);
    static const QRegularExpression lens(u"\\ADJI_.*[0-9]_[A-Z]\\z"_s);  // "DJI_20261220120001_0001_D"
    // isCameras() goes first, so "IMG_2024" is numbered although it ends like a year, while "Film
    // 2024" is not.
    return isCameras(name) || lens.match(name).hasMatch() ||
           (trailingNumber(name).hasMatch() && !year.match(name).hasMatch());
}

bool ClipNames::isCameras(const QString& name) {
    static const QRegularExpression patterns[] = {
        QRegularExpression(u"\\A(?:C|Capture|DSC0|DSCF|GOPR|G[HX][0-9]{2}|P[0-9]{3}|"
                           "(?:DJI|DSC|HyperDeck|IMG|MVI|PIX|VideoAssist)_)[0-9]{4}\\z"_s),
        QRegularExpression(u"[-_]T[0-9]{3}\\z"_s),  // "NINJAV_S001_S001_T001"
        QRegularExpression(u"_C[0-9]{4}\\z"_s),     // "Blackmagic Cinema Camera_1_2026-03-01_1200_C0001"
        QRegularExpression(u"\\A(?:20)?[0-9]{6}_(?:[01][0-9]|2[0-3])(?:[0-5][0-9]){2}\\z"_s),
    };
    return parse(name) || std::ranges::any_of(patterns, [&](const QRegularExpression& pattern) {
               return pattern.match(name).hasMatch();
           });
}

QList<qint64> ClipNames::gaps(const QList<ClipRef>& clips) {
    static const QRegularExpression canonPart(u"\\A(.*[0-9]{3})([0-9]{2})\\z"_s);  // "AA000102": 2 of clip 1
    QMap<QString, std::set<qint64>> series, perhapsTimes;
    for (const ClipRef& clip : clips) {
        QString name = clip.name;
        if (const auto parsed = parse(name)) {
            // Keyed by roll, so that a clip missing on one roll is not hidden by the same number
            // on another.
            series[u"reel "_s + parsed->roll()].insert(parsed->clip);
            continue;
        }
        if (liesInContents(clip.mediaPath, u"CLIPS"_s)) {
            const auto part = canonPart.match(name);
            if (part.hasMatch()) {
                // "AA000102" puts 2 into the parts of "AA0001", then goes on below as "AA0001" and
                // puts 1 into the series "AA". So both a missing part and a missing clip are
                // found.
                name = part.captured(1);
                series[u"parts "_s + name].insert(part.captured(2).toInt());
            }
        } else if (liesInContents(clip.mediaPath, {})) {
            continue;  // on P2 cards, "00018T" and "000212" follow each other
        }
        const qsizetype timeDigits = timeAtEnd(name).size();
        const auto match = trailingNumber(name);
        // A time with seconds is dropped at once. One of four digits waits in perhapsTimes until
        // all numbers with the same prefix are known.
        if (timeDigits > 4 || !match.hasMatch()) continue;
        (timeDigits > 0 ? perhapsTimes : series)[u"name "_s + match.captured(1)].insert(
            match.captured(2).toInt());
    }
    // "261220_0159" is no time beside "261220_0160".
    for (auto numbers = perhapsTimes.begin(); numbers != perhapsTimes.end(); ++numbers)
        if (std::ranges::any_of(series.value(numbers.key()), isNoTime)) series[numbers.key()].merge(*numbers);
    QList<qint64> missing;
    for (const std::set<qint64>& numbers : std::as_const(series)) {
        // A series is only created together with its first number, so both ends exist.
        if (*numbers.rbegin() - *numbers.begin() > widestSeries) continue;
        if (missing.size() > mostGaps) break;  // no camera numbers its clips like that
        qint64 expected = *numbers.begin();
        for (const qint64 number : numbers) {
            // With 3, 5 and 8 this adds 4, then 6 and 7. What may be missing before the first clip
            // or after the last cannot be told.
            for (; expected < number; ++expected) missing << expected;
            expected = number + 1;
        }
    }
    // Two series can lack the same number, which is then listed twice.
    std::ranges::sort(missing);
    return missing;
}

QString ClipNames::describe(const QList<qint64>& numbers) {
    QStringList shown;
    for (const qint64 number : numbers.first(std::min(numbers.size(), mostDescribed)))
        shown << QString::number(number);
    const QString list = shown.join(u", "_s);
    return numbers.size() <= mostDescribed ? list : u"%1 … (%2)"_s.arg(list).arg(numbers.size());
}
