/*
 * Builds an indented XML text line by line in memory. Callers pair open and close themselves,
 * since nothing here checks that the tags match. Values of leaves are escaped, while tags and
 * attributes are written as given, so callers pass attribute values through escape first.
 */
#include "MHL/XMLOut.h"

namespace {

// Gives null for a character that can stand as it is, which the callers use as the test.
const char* reference(char c) {
    switch (c) {
        case '&':
            return "&amp;";
        case '<':
            return "&lt;";
        case '>':
            return "&gt;";
        case '"':
            return "&quot;";
        case '\'':
            return "&apos;";
        // As they are, a reader would take them for layout: "Icon" with a carriage return is a common file.
        case '\t':
            return "&#9;";
        case '\n':
            return "&#10;";
        case '\r':
            return "&#13;";
    }
    return nullptr;
}

// A character that XML has no way to write.
bool isForbidden(const QString& text, qsizetype at) {
    const QChar c = text[at];
    // Half of a surrogate pair is no character. Both halves are checked, each by its neighbour, so
    // a complete pair passes.
    if (c.isHighSurrogate()) return at + 1 == text.size() || !text[at + 1].isLowSurrogate();
    if (c.isLowSurrogate()) return at == 0 || !text[at - 1].isHighSurrogate();
    return (c < u' ' && c != u'\t' && c != u'\n' && c != u'\r') || c >= QChar(0xfffe);
}

}  // namespace

XMLOut::XMLOut() {
    line({"<?xml version=\"1.0\" encoding=\"UTF-8\"?>"});
}

void XMLOut::open(QByteArrayView tag) {
    line({"<", tag, ">"});
    ++depth;
}

void XMLOut::close(QByteArrayView tag) {
    // Lowered before the line is written, so that the end tag stands under its start tag.
    --depth;
    line({"</", tag, ">"});
}

void XMLOut::leaf(QByteArrayView name, const QString& value, QByteArrayView attributes) {
    line({"<", name, attributes.isEmpty() ? "" : " ", attributes, ">", escape(value), "</", name, ">"});
}

void XMLOut::line(std::initializer_list<QByteArrayView> parts) {
    // Two blanks for each element that is open.
    document.append(2 * depth, ' ');
    for (const QByteArrayView part : parts) document.append(part);
    document.append('\n');
}

bool XMLOut::canHold(const QString& text) {
    for (qsizetype i = 0; i < text.size(); ++i)
        if (isForbidden(text, i)) return false;
    return true;
}

QByteArray XMLOut::escape(const QString& text) {
    QString writable = text;
    // One unit is replaced by one unit, so the positions in both strings stay the same.
    for (qsizetype i = 0; i < text.size(); ++i)
        if (isForbidden(text, i)) writable[i] = QChar::ReplacementCharacter;
    const QByteArray plain = writable.toUtf8();
    // Most text needs no references and is returned without a second pass. Going byte by byte
    // works because in UTF-8 the bytes of longer characters are not ASCII.
    if (std::none_of(plain.begin(), plain.end(), [](char c) { return reference(c); })) return plain;
    QByteArray escaped;
    for (const char c : plain) {
        if (const char* name = reference(c))
            escaped += name;
        else
            escaped += c;
    }
    return escaped;
}
