#pragma once

#include <QStringList>
#include <optional>

// The fixed vocabulary behind the project editor's menus.
namespace Catalog {

struct Choice {
    QString label;
    QString value;      // stored in the project
    QStringList match;  // lower-case keys by which clip metadata names it

    // Without a value or keys of its own, the label is the value and the value is the key.
    Choice(const QString& label, const QString& value = {}, const QStringList& match = {})
        : label(label),
          value(value.isEmpty() ? label : value),
          match(match.isEmpty() ? QStringList{this->value.toLower()} : match) {}

    bool operator==(const Choice&) const = default;
};

struct Maker {
    QString name;
    QStringList cameras;
    QList<Choice> codecs;
    QList<Choice> colors;
};

const QList<Maker>& makers();
QList<Maker> videoMakers();  // those with codecs
const QStringList& frameRates();
const QList<Choice>& resolutions();

std::optional<QString> makerOfCamera(const QString& camera);

// The keys of a stored value; for a value of the user's own, the value itself in lower case.
QStringList codecKeys(const QString& value);
QStringList colorKeys(const QString& value);
QString resolutionLabel(const QString& value);

}  // namespace Catalog
