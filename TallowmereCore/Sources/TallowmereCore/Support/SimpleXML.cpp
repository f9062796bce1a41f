/*
 * Turns XML into a tree of nodes with the expat parser, whose callbacks drive one Builder per
 * document. begin() puts an element on the stack of open ones, end() takes it off and fills in its
 * text. In list mode the children of one element go to a callback instead of into the tree, so
 * memory holds one entry at a time. Callbacks cannot throw through the parser: they note a refusal
 * or an exception and stop it, and build() throws afterwards.
 */
#include "Support/SimpleXML.h"

#include <expat.h>

#include <QHash>
#include <cstring>
#include <vector>

#include "Support/ReadFile.h"

namespace {

constexpr size_t maxDepth = 256;

[[noreturn]] void invalid(const QString& reason) {
    const QString text = reason.isEmpty() ? u"?"_s : reason;
    throw TMError::message(::text("XML ungültig: %1", "Invalid XML: %1", text));
}

// Builds the tree while the document is read.
class Builder {
public:
    // Children of the first element `list` below the root go to `entry` instead of into the tree.
    explicit Builder(const QString& list = {}, std::function<void(const XMLNode&)> entry = nullptr)
        : list(list), entry(std::move(entry)), parser(XML_ParserCreate(nullptr), XML_ParserFree) {
        if (!parser) throw std::bad_alloc();
        // The parser keeps this pointer, so a Builder must stay where it was made. Its const
        // members rule out moving and copying.
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(
            parser.get(),
            [](void* self, const char* tag, const char** attributes) { of(self).begin(tag, attributes); },
            [](void* self, const char*) { of(self).end(); });
        XML_SetCharacterDataHandler(parser.get(), [](void* self, const char* text, int count) {
            if (!of(self).isCDATA) of(self).texts[of(self).open.size() - 1].append(text, count);
        });
        XML_SetCdataSectionHandler(
            parser.get(), [](void* self) { of(self).isCDATA = true; },
            [](void* self) { of(self).isCDATA = false; });
        // A document that brings its own entities can grow without limit, or ask for other files.
        XML_SetEntityDeclHandler(parser.get(),
                                 [](void* self, const char*, int, const char*, int, const char*, const char*,
                                    const char*, const char*) { of(self).refuse(u"entity declarations"_s); });
        XML_SetSkippedEntityHandler(
            parser.get(), [](void* self, const char*, int) { of(self).refuse(u"undefined entity"_s); });
    }

    // Works once per Builder, because the last piece ends the document for the parser. 2,500,000
    // bytes go in as two pieces of 1,048,576 and a final one of 402,848.
    std::shared_ptr<XMLNode> build(const QByteArray& data) {
        constexpr qsizetype most = 1 << 20;  // the parser copies what it is given
        bool isGood = true;
        // Empty data still gets one call, marked as final, so that the parser reports the missing
        // root element as an error.
        for (qsizetype done = 0; isGood && (done < data.size() || done == 0); done += most) {
            const qsizetype count = std::min(most, data.size() - done);
            isGood =
                XML_Parse(parser.get(), data.constData() + done, int(count), done + count == data.size());
        }
        // Comes first, since a stopped parser also reports an error, which would hide what the
        // callback threw.
        if (failure) std::rethrow_exception(failure);
        if (!isGood) {
            invalid(refusal.isEmpty() ? QString::fromLatin1(XML_ErrorString(XML_GetErrorCode(parser.get())))
                                      : refusal);
        }
        return root;
    }

private:
    static Builder& of(void* self) { return *static_cast<Builder*>(self); }

    // Stopping for good makes XML_Parse fail, and build() then shows this reason instead of the
    // parser's own message.
    void refuse(const QString& reason) {
        refusal = reason;
        XML_StopParser(parser.get(), false);
    }

    void begin(const char* tag, const char** attributes) {
        // 256 elements may be open at once; the 257th inside them is refused. This also bounds how
        // deep first() and all() recurse.
        if (open.size() >= maxDepth) return refuse(u"too deep"_s);
        const auto node = std::make_shared<XMLNode>();
        node->name = localName(tag);
        // Names and values alternate in the array, and a null ends it.
        for (; *attributes; attributes += 2)
            node->attributes.insert(name(attributes[0]), QString::fromUtf8(attributes[1]));
        if (open.empty()) {
            root = node;
        } else {
            // An entry of the list knows its parent too, but the parent does not hold it: it goes
            // away after end() unless something else keeps it.
            node->parent = open.back();
            if (!isEntry()) open.back()->children.append(node);
            // One open element means that the parent is the root. Only the first match counts;
            // later elements of that name stay in the tree as usual.
            if (open.size() == 1 && entry && !listNode && node->name == list) listNode = node;
        }
        open.push_back(node);
        // One buffer for each depth, never fewer than before, so that siblings reuse the memory.
        // It must be emptied, or the text of the previous element at this depth would remain.
        texts.resize(std::max(texts.size(), open.size()));
        texts[open.size() - 1].resize(0);  // keeps its memory
    }

    void end() {
        const auto node = std::move(open.back());
        open.pop_back();
        // After the pop, the size is the index of the element that ended: with three open, two
        // remain and its text is in texts[2].
        node->rawText = QString::fromUtf8(texts[open.size()]);
        node->text = node->rawText.trimmed();
        // The stack now ends with the parent, so this holds for direct children of the list only.
        // Anything deeper already sits in the tree of its entry.
        if (!isEntry()) return;
        try {
            entry(*node);
        } catch (...) {
            failure = std::current_exception();  // must not pass through the parser
            XML_StopParser(parser.get(), false);
        }
    }

    // Whether the element that begins or has just ended is one of the list.
    bool isEntry() const { return listNode && !open.empty() && open.back() == listNode; }

    // Large lists repeat a handful of names a million times; each is kept once.
    QString name(const char* text) {
        // The lookup borrows the parser's characters without a copy. Only a new name is copied,
        // because they do not outlive the callback.
        const auto known = names.constFind(QByteArray::fromRawData(text, qsizetype(std::strlen(text))));
        return known == names.constEnd() ? *names.insert(text, QString::fromUtf8(text)) : *known;
    }

    // The parser was made without namespace handling, so prefixes arrive as part of the tag. "a:b"
    // gives "b"; a name of nothing but colons stays whole.
    QString localName(const char* tag) {
        const QString whole = name(tag);
        if (!whole.contains(u':')) return whole;
        const QStringList parts = whole.split(u':', Qt::SkipEmptyParts);
        return parts.isEmpty() ? whole : parts.last();
    }

    const QString list;
    const std::function<void(const XMLNode&)> entry;
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser;
    std::shared_ptr<XMLNode> root;
    std::shared_ptr<XMLNode> listNode;
    std::vector<std::shared_ptr<XMLNode>> open;
    std::vector<QByteArray> texts;  // of the open elements so far
    QHash<QByteArray, QString> names;
    bool isCDATA = false;
    QString refusal;
    std::exception_ptr failure;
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

// Looks through the whole branch of a child before the next sibling, so a deep match in an earlier
// branch wins over a direct child further on.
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

// The map is sorted by key: with "a:href" and "b:href", asking for "href" gives the value of
// "a:href".
std::optional<QString> XMLNode::attr(const QString& name) const {
    const auto exact = attributes.constFind(name);
    if (exact != attributes.constEnd()) return *exact;
    const QString suffix = u':' + name;
    for (auto attribute = attributes.begin(); attribute != attributes.end(); ++attribute)
        if (attribute.key().endsWith(suffix)) return attribute.value();
    return std::nullopt;
}

std::shared_ptr<XMLNode> SimpleXML::parse(const QByteArray& data) {
    return Builder().build(data);
}

// Entries that precede an error have already been handed over when this throws. An exception from
// `entry` ends the reading and arrives here unchanged.
std::shared_ptr<XMLNode> SimpleXML::parseList(const QByteArray& data, const QString& list,
                                              const std::function<void(const XMLNode&)>& entry) {
    return Builder(list, entry).build(data);
}

// Throws TMError::io when the file cannot be read, and TMError::message when its content is
// refused.
std::shared_ptr<XMLNode> SimpleXML::parseFile(const QString& path, qint64 limit) {
    return parse(readFile(path, limit));
}
