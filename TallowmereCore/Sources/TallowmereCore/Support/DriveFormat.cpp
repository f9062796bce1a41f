/*
 * Makes volume names from a project's pattern, and gives the words for each file system. The
 * placeholders are filled in first, then the whole text is brought down to ASCII letters, digits,
 * "_" and "-", and only then is it cut to the length that the file system allows.
 */
#include "Support/DriveFormat.h"

#include "Support/Text.h"

namespace {

QString withoutUmlauts(QString text) {
    static const std::pair<QChar, QLatin1String> spellings[] = {
        {u'ä', QLatin1String("ae")}, {u'ö', QLatin1String("oe")}, {u'ü', QLatin1String("ue")},
        {u'Ä', QLatin1String("Ae")}, {u'Ö', QLatin1String("Oe")}, {u'Ü', QLatin1String("Ue")},
        {u'ß', QLatin1String("ss")}};
    // A "u" with a separate diaeresis must first become one "ü", or the table would miss it. This
    // also has to run before withoutAccents(), which would leave "Muller" of "Müller" instead of
    // "Mueller".
    text = Text::composed(text);
    for (const auto& [letter, spelling] : spellings) text.replace(letter, spelling);
    return text;
}

QString withoutAccents(const QString& text) {
    QString plain = text.normalized(QString::NormalizationForm_D);
    plain.removeIf([](QChar c) { return c.isMark(); });
    return plain;
}

bool isKept(const QString& character) {
    // Whatever takes more than one UTF-16 unit, such as an emoji, is replaced as a whole by a
    // single "_".
    if (character.size() != 1) return false;
    const char16_t c = character.front().unicode();
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') || c == u'_' ||
           c == u'-';
}

}  // namespace

QString label(DriveFormat::FileSystem fileSystem) {
    switch (fileSystem) {
        case DriveFormat::FileSystem::apfs:
            return u"APFS"_s;
        case DriveFormat::FileSystem::hfs:
            return u"Mac OS Extended (Journaled)"_s;
        case DriveFormat::FileSystem::exfat:
            break;
    }
    return u"exFAT"_s;
}

QString diskutil(DriveFormat::FileSystem fileSystem) {
    switch (fileSystem) {
        case DriveFormat::FileSystem::apfs:
            return u"APFS"_s;
        case DriveFormat::FileSystem::hfs:
            return u"JHFS+"_s;
        case DriveFormat::FileSystem::exfat:
            break;
    }
    return u"ExFAT"_s;
}

QString DriveFormat::name(const QString& project, qint64 number) const {
    const QString copy = number % 2 == 1 ? u"A"_s : u"B"_s;
    QString text = namePattern;
    text.replace(QLatin1String("{project}"), project)
        .replace(QLatin1String("{n}"), QString::number(number))
        .replace(QLatin1String("{copy}"), copy);

    QString name;
    for (const QString& character : Text::characters(withoutAccents(withoutUmlauts(text))))
        name += isKept(character) ? character : u"_"_s;

    // The end tells the copies of a production apart, so it survives the cut.
    const qsizetype longest = fileSystem == FileSystem::exfat ? 11 : 63;
    // For exFAT 9 characters from the start and 2 from the end remain: "Summerfilm_A" has 12 and
    // becomes "Summerfil_A".
    if (name.size() > longest) name = name.left(longest - 2) + name.right(2);
    return name.isEmpty() ? u"KOPIE_"_s + copy : name;
}
