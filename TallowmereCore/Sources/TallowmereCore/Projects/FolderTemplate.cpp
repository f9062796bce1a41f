/*
 * Turns folder templates into folder names, checks them and draws them as a tree. A template is
 * first split at "/" and each level is then filled in by itself, so a "/" inside a value cannot
 * create another folder. renderLevel() looks up the values, cleans them with sanitize() and closes
 * the gaps that empty ones leave. resolve() joins finished names to a base folder and throws on a
 * bad one instead of repairing it. One table of fields serves both the lookup and the list of
 * names that validate() accepts.
 */
#include "Projects/FolderTemplate.h"

#include <unicode/smpdtfmt.h>

#include <QDir>
#include <QRegularExpression>
#include <cstring>

#include "Support/TMError.h"
#include "Support/Text.h"

namespace {

using Field = QString TemplateValues::*;

// "date" is worked out from two fields.
const QList<std::pair<QString, Field>>& fields() {
    static const QList<std::pair<QString, Field>> list{
        {u"project"_s, &TemplateValues::project},   {u"production"_s, &TemplateValues::production},
        {u"day"_s, &TemplateValues::day},           {u"date"_s, nullptr},
        {u"cam"_s, &TemplateValues::cam},           {u"camname"_s, &TemplateValues::camname},
        {u"model"_s, &TemplateValues::model},       {u"roll"_s, &TemplateValues::roll},
        {u"cardname"_s, &TemplateValues::cardname}, {u"type"_s, &TemplateValues::type},
        {u"dit"_s, &TemplateValues::dit},           {u"location"_s, &TemplateValues::location}};
    return list;
}

const QRegularExpression& placeholderForm() {
    // The second group takes part only when there is a colon, which is how valueOf() notices a
    // pattern.
    static const QRegularExpression form(u"\\{([a-zA-Z]+)(?::([^}]*))?\\}"_s);
    return form;
}

QString formatted(Date date, const QString& pattern) {
    UErrorCode status = U_ZERO_ERROR;
    // The fixed locale keeps digits and month names the same whatever language the computer is set
    // to.
    icu::SimpleDateFormat format(
        icu::UnicodeString(reinterpret_cast<const char16_t*>(pattern.utf16()), int32_t(pattern.size())),
        icu::Locale::createFromName("en_US_POSIX"), status);
    if (U_FAILURE(status)) return {};
    // The date is read in UTC so that the computer's time zone cannot shift it to another day. The
    // format takes ownership of the zone.
    format.adoptTimeZone(icu::TimeZone::createTimeZone("UTC"));
    icu::UnicodeString text;
    // UDate counts milliseconds, hence the factor.
    format.format(UDate(secondsSince1970(date) * 1000), text);
    return QString::fromUtf16(text.getBuffer(), text.length());
}

QString valueOf(const QRegularExpressionMatch& placeholder, const TemplateValues& values) {
    const QString name = placeholder.captured(1);
    // The date must be dealt with before the table is searched: its entry holds a null member
    // pointer, which must not be followed.
    if (name == QLatin1String("date")) {
        // Without a real date the ready-made text is used, and a pattern has no effect on it.
        if (!values.date) return values.dateString.value_or(QString());
        const bool hasPattern = placeholder.capturedStart(2) >= 0;
        return formatted(*values.date, hasPattern ? placeholder.captured(2) : u"yyyy-MM-dd"_s);
    }
    for (const auto& [known, field] : fields())
        if (known == name) return values.*field;
    return {};
}

// An empty value leaves separators behind: "_FX6", "A__001".
QString withoutGaps(QString text) {
    // One replacement halves a run at best, so it is repeated: "A___001" becomes "A__001" and then
    // "A_001".
    for (const QString& separator : {u"_"_s, u"-"_s, u" "_s})
        while (text.contains(separator + separator)) text.replace(separator + separator, separator);
    const auto isSeparator = [](QChar c) { return c == u'_' || c == u'-' || c == u' '; };
    while (!text.isEmpty() && isSeparator(text.front())) text.remove(0, 1);
    while (!text.isEmpty() && isSeparator(text.back())) text.chop(1);
    return text;
}

QString renderLevel(const QString& level, const TemplateValues& values) {
    QString text;
    bool emptyValue = false;
    qsizetype literal = 0;
    for (auto matches = placeholderForm().globalMatch(level); matches.hasNext();) {
        const auto placeholder = matches.next();
        // Cleaning comes before the test for emptiness, so a value of nothing but dots also counts
        // as empty.
        const QString value = FolderTemplate::sanitize(valueOf(placeholder, values));
        emptyValue = emptyValue || value.isEmpty();
        // Copies the literal text since the previous placeholder, then the value.
        text += level.mid(literal, placeholder.capturedStart() - literal) + value;
        literal = placeholder.capturedEnd();
    }
    text += level.mid(literal);
    // Gaps are closed only if a value was empty; otherwise doubled separators are taken as
    // intended and stay. The second cleaning covers the literal text and the length of the whole
    // name.
    return FolderTemplate::sanitize(emptyValue ? withoutGaps(text) : text);
}

QList<QString> levelsOf(const QString& folderTemplate) {
    return folderTemplate.split(u'/', Qt::SkipEmptyParts);
}

qsizetype byteCount(const QString& text) {
    return text.toUtf8().size();
}

// The first characters that fit into so many bytes. Only a single character that is larger is cut itself.
QString fitting(const QStringList& characters, qsizetype bytes) {
    QString text;
    for (const QString& character : characters) {
        // Stops before the first character that would exceed the limit, so none is cut in half.
        if (byteCount(text) + byteCount(character) > bytes) break;
        text += character;
    }
    if (text.isEmpty()) {
        // A UTF-16 unit needs at most three bytes in UTF-8, so a limit of 200 allows 66 units, or
        // 198 bytes at most.
        text = characters.front().left(bytes / 3);
        // The cut may have split a surrogate pair; its lone first half has to go.
        if (text.back().isHighSurrogate()) text.chop(1);
    }
    return text;
}

struct Node {
    QString name;
    std::vector<Node> children;  // in the order in which they were first seen
};

void draw(const std::vector<Node>& nodes, int depth, QString& lines) {
    for (const Node& node : nodes) {
        lines += QString(2 * depth, u' ') + node.name + u"/\n"_s;
        draw(node.children, depth + 1, lines);
    }
}

}  // namespace

LText FolderTemplate::ValidationError::text() const {
    switch (kind) {
        case Kind::unknownPlaceholder:
            // The leading colons are needed because the member function of the same name hides the
            // global one.
            return ::text("unbekannter Platzhalter {%1}", "unknown placeholder {%1}", name);
        case Kind::rollNotInLastFolder:
            return {u"{roll} muss im letzten Ordner stehen"_s, u"{roll} must be in the last folder"_s};
        case Kind::parentTraversal:
            return {u"„..“ ist nicht erlaubt"_s, u"“..” is not allowed"_s};
        case Kind::empty:
            return {u"Vorlage ist leer"_s, u"template is empty"_s};
        case Kind::absolute:
            break;
    }
    return {u"Vorlage darf nicht mit / beginnen"_s, u"template must not start with /"_s};
}

const QList<QString>& FolderTemplate::placeholders() {
    static const QList<QString> names = [] {
        QList<QString> names;
        for (const auto& [name, field] : fields()) names.append(name);
        return names;
    }();
    return names;
}

QList<QString> FolderTemplate::render(const QString& folderTemplate, const TemplateValues& values) {
    QList<QString> names;
    for (const QString& level : levelsOf(folderTemplate))
        if (const QString name = renderLevel(level, values); !name.isEmpty()) names.append(name);
    return names;
}

QList<QString> FolderTemplate::renderReports(const QString& folderTemplate, const TemplateValues& values,
                                             ReportLanguage language) {
    QList<QString> names = render(folderTemplate, values);
    // Only a known report folder name is exchanged: "Kopierbericht" becomes "Z_Copy_Report" for
    // English, while a name of the user's own stays.
    if (!names.isEmpty() && FolderTemplates::reportFolderNames().contains(names.last()))
        names.last() = FolderTemplates::reportFolderName(language);
    return names;
}

QString FolderTemplate::path(const QString& folderTemplate, const TemplateValues& values) {
    return render(folderTemplate, values).join(u'/');
}

QString FolderTemplate::sanitize(const QString& text) {
    QString name;
    // Going by code points rather than UTF-16 units lets characters outside the basic plane be
    // classified whole.
    for (const char32_t c : Text::composed(text).toUcs4()) {
        const QChar::Category category = QChar::category(c);
        // This also removes the null character, which strchr() below would otherwise find as the
        // end of its list.
        if (category == QChar::Other_Control || category == QChar::Other_Format) continue;
        // Skipping leading and repeated dots means that no result is "." or contains "..", both of
        // which matter to resolve().
        if (c == U'.' && (name.isEmpty() || name.back() == u'.')) continue;
        if (c == U' ' && name.isEmpty()) continue;
        // "/" and what exFAT refuses.
        const bool refused = c < 128 && std::strchr("/:\\*?\"<>|", char(c));
        name += QChar::fromUcs4(refused ? U'-' : c);
    }
    while (name.endsWith(u'.') || name.endsWith(u' ')) name.chop(1);

    if (byteCount(name) <= 200) return name;
    // Longer names are cut to 120 characters first: 250 plain letters become 120. If 120
    // characters of three bytes each still take 360 bytes, fitting() keeps 66 of them, or 198
    // bytes.
    const QStringList characters = Text::characters(name).mid(0, 120);
    name = characters.join(QString());
    // File systems take 255 bytes.
    return byteCount(name) <= 240 ? name : fitting(characters, 200);
}

QString FolderTemplate::resolve(const QString& base, const QList<QString>& components) {
    // Folds any ".." in the base and removes a trailing slash. The base itself is not restricted
    // otherwise, except that it must be absolute.
    const QString root = QDir::cleanPath(base);
    QString folder = root;
    for (const QString& name : components) {
        if (name.isEmpty() || name == QLatin1String(".") || name == QLatin1String("..") ||
            name.contains(u'/') || name.contains(QChar(0)))
            throw TMError::message(text("Ungültiger Ordnername: %1", "Invalid folder name: %1", name));
        // A base of "/" already ends with the separator.
        if (!folder.endsWith(u'/')) folder += u'/';
        folder += name;
    }
    // Without an absolute base the folder would be looked for wherever the process happens to run.
    if (!root.startsWith(u'/'))
        throw TMError::message({u"Pfad verlässt das Ziel."_s, u"Path escapes the destination."_s});
    return folder;
}

QList<FolderTemplate::ValidationError> FolderTemplate::validate(const QString& folderTemplate,
                                                                bool requireRoll) {
    using Kind = ValidationError::Kind;
    const QString trimmed = Text::trimmed(folderTemplate);
    // Nothing else is worth reporting for an empty template. Otherwise the errors add up: "/{foo}"
    // with a required roll yields three, for the leading slash, the roll and the placeholder.
    if (trimmed.isEmpty()) return {{Kind::empty}};

    QList<ValidationError> errors;
    if (trimmed.startsWith(u'/')) errors.append({Kind::absolute});
    const QList<QString> levels = levelsOf(trimmed);
    if (trimmed.contains(QLatin1String(".."))) errors.append({Kind::parentTraversal});
    // A template of slashes alone has no levels, so last() must not be reached for it.
    if (requireRoll && (levels.isEmpty() || !levels.last().contains(QLatin1String("{roll}"))))
        errors.append({Kind::rollNotInLastFolder});
    for (auto matches = placeholderForm().globalMatch(folderTemplate); matches.hasNext();) {
        const QString name = matches.next().captured(1);
        if (!placeholders().contains(name)) errors.append({Kind::unknownPlaceholder, name});
    }
    return errors;
}

// The sample cards are chosen to show the branching: two rolls of one camera, a second camera, and
// a sound card whose empty camera fields show how gaps close. The order of the paths is the order
// in the tree.
QString FolderTemplate::preview(const FolderTemplates& templates, const QString& project) {
    TemplateValues first = TemplateValues::example();
    first.project = project.isEmpty() ? u"Projekt"_s : project;
    TemplateValues second = first;
    second.roll = u"A002"_s;
    TemplateValues otherCamera = first;
    otherCamera.cam = u"B"_s;
    otherCamera.camname = u"B-Cam"_s;
    otherCamera.model = u"Burano"_s;
    otherCamera.roll = u"B001"_s;
    TemplateValues sound = first;
    sound.cam = sound.camname = sound.model = QString();
    sound.roll = u"T001"_s;
    sound.type = u"Ton"_s;

    QList<QString> paths{path(templates.video, first), path(templates.video, second),
                         path(templates.video, otherCamera), path(templates.audio, sound)};
    for (const QString& folder : templates.extra) paths.append(path(folder, first));
    paths.append(path(templates.reports, first));
    return tree(paths);
}

QString FolderTemplate::tree(const QList<QString>& paths) {
    // The limit also bounds the recursion in draw().
    constexpr qsizetype deepest = 250;  // no file system goes that far down
    std::vector<Node> roots;
    for (const QString& path : paths) {
        std::vector<Node>* level = &roots;
        for (const QString& name : levelsOf(path).mid(0, deepest)) {
            auto node =
                std::find_if(level->begin(), level->end(), [&](const Node& n) { return n.name == name; });
            // Inserting may move the siblings, so the iterator must be taken from insert(), and
            // level then points into the element at its new place.
            if (node == level->end()) node = level->insert(node, Node{name, {}});
            level = &node->children;
        }
    }
    QString lines;
    draw(roots, 0, lines);
    return lines;
}
