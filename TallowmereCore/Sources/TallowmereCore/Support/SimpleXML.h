#pragma once

#include <QByteArray>
#include <QList>
#include <QMap>
#include <functional>
#include <memory>
#include <optional>

#include "Support/TMError.h"

// One element of an XML document. Names are local names: "ns:creator" is "creator". Attributes keep theirs.
class XMLNode {
public:
    QString name;
    QMap<QString, QString> attributes;
    QList<std::shared_ptr<XMLNode>> children;
    QString text;     // all character data directly inside, trimmed at both ends
    QString rawText;  // the same, untrimmed: file names may begin or end with a blank or a line break
    std::weak_ptr<XMLNode> parent;

    std::shared_ptr<XMLNode> child(const QString& name) const;  // null when there is none
    QList<std::shared_ptr<XMLNode>> childrenNamed(const QString& name) const;
    // Descendants, depth first in document order; the node itself does not count.
    std::shared_ptr<XMLNode> first(const QString& name) const;
    QList<std::shared_ptr<XMLNode>> all(const QString& name) const;
    // The attribute of this name, else one that ends with ":" and the name.
    std::optional<QString> attr(const QString& name) const;
};

// Reads outside XML into a tree. At most 256 levels; a plain DOCTYPE is accepted, entity declarations are
// not.
namespace SimpleXML {

constexpr qint64 hashListLimit = 1'000'000'000;
constexpr qint64 sidecarLimit = 4'000'000;

// Throws TMError::message for anything that is not well-formed.
std::shared_ptr<XMLNode> parse(const QByteArray& data);

// For lists too large for a tree: the first element called `list` below the root stays empty there, and each
// of its children is handed over as soon as it has been read.
std::shared_ptr<XMLNode> parseList(const QByteArray& data, const QString& list,
                                   const std::function<void(const XMLNode&)>& entry);

// Reads a regular file of at most `limit` bytes.
std::shared_ptr<XMLNode> parseFile(const QString& path, qint64 limit = sidecarLimit);

}  // namespace SimpleXML
