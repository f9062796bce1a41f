#pragma once

#include <QByteArray>
#include <QString>

// Builds an XML document line by line, indented by two blanks per level.
class XMLOut {
public:
    XMLOut();

    void open(QByteArrayView tag);  // with its attributes, as it is
    void close(QByteArrayView tag);
    void leaf(QByteArrayView name, const QString& value, QByteArrayView attributes = {});

    const QByteArray& text() const { return document; }

    static QByteArray escape(const QString& text);
    // XML has no way to write some control characters, nor half a surrogate pair.
    static bool canHold(const QString& text);

private:
    void line(std::initializer_list<QByteArrayView> parts);

    QByteArray document;
    int depth = 0;
};
