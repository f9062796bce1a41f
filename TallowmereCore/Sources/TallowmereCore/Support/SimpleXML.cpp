#include "Support/SimpleXML.h"

#include <QHash>
#include <QXmlStreamReader>

#include "Support/ReadFile.h"

namespace {

constexpr qsizetype maxDepth = 256;

[[noreturn]] void invalid(const QString& reason) {
    const QString text = reason.isEmpty() ? QStringLiteral("?") : reason;
    throw TMError::message({QStringLiteral("XML ungültig: ") + text, QStringLiteral("Invalid XML: ") + text});
}

// Large lists repeat a handful of names a million times; each is kept once.
class Names {
public:
    QString local(QStringView tag) {
        const auto known = names.constFind(tag);
        if (known != names.constEnd()) return known->second;
        const QString whole = tag.toString();
        const QStringList parts = whole.split(u':', Qt::SkipEmptyParts);
        const QString name = parts.isEmpty() ? whole : parts.last();
        names.insert(whole, {whole, name});  // the key looks at the first text
        return name;
    }

private:
    QHash<QStringView, std::pair<QString, QString>> names;
};

}  // namespace

std::shared_ptr<XMLNode> XMLNode::child(const QString& name) const {
    for (const auto& node : children)
        if (node->name == name) return node;
    return nullptr;
}

QList<std::shared_ptr<XMLNode>> XMLNode::childrenNamed(const QString& name) const {
    QList<std::shared_ptr<XMLNode>> found;
    for (const auto& node : children)
        if (node->name == name) found.append(node);
    return found;
}

std::shared_ptr<XMLNode> XMLNode::first(const QString& name) const {
    for (const auto& node : children) {
        if (node->name == name) return node;
        if (const auto below = node->first(name)) return below;
    }
    return nullptr;
}

QList<std::shared_ptr<XMLNode>> XMLNode::all(const QString& name) const {
    QList<std::shared_ptr<XMLNode>> found;
    for (const auto& node : children) {
        if (node->name == name) found.append(node);
        found.append(node->all(name));
    }
    return found;
}

std::optional<QString> XMLNode::attr(const QString& name) const {
    const auto exact = attributes.constFind(name);
    if (exact != attributes.constEnd()) return *exact;
    const QString suffix = u':' + name;
    for (auto attribute = attributes.begin(); attribute != attributes.end(); ++attribute)
        if (attribute.key().endsWith(suffix)) return attribute.value();
    return std::nullopt;
}

std::shared_ptr<XMLNode> SimpleXML::parse(const QByteArray& data) {
    QXmlStreamReader reader(data);
    reader.setNamespaceProcessing(false);
    Names names;
    std::shared_ptr<XMLNode> root;
    QList<std::shared_ptr<XMLNode>> open;
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
            case QXmlStreamReader::DTD:
                // A document that brings its own entities can grow without limit, or ask for other files.
                if (!reader.entityDeclarations().isEmpty()) invalid(QStringLiteral("entity declarations"));
                break;
            case QXmlStreamReader::StartElement: {
                if (open.size() >= maxDepth) invalid(QStringLiteral("too deep"));
                const auto node = std::make_shared<XMLNode>();
                node->name = names.local(reader.qualifiedName());
                for (const auto& attribute : reader.attributes())
                    node->attributes.insert(attribute.qualifiedName().toString(),
                                            attribute.value().toString());
                if (open.isEmpty()) {
                    root = node;
                } else {
                    node->parent = open.last();
                    open.last()->children.append(node);
                }
                open.append(node);
                break;
            }
            case QXmlStreamReader::Characters:
                if (!open.isEmpty() && !reader.isCDATA()) open.last()->rawText += reader.text();
                break;
            case QXmlStreamReader::EndElement:
                open.last()->text = open.last()->rawText.trimmed();
                open.removeLast();
                break;
            default:
                break;
        }
    }
    if (reader.hasError() || !root) invalid(reader.errorString());
    return root;
}

std::shared_ptr<XMLNode> SimpleXML::parseFile(const QString& path, qint64 limit) {
    return parse(readFile(path, limit));
}
