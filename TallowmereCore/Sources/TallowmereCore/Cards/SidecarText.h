#pragma once

#include <QString>
#include <functional>

// Finds names with values in any text that looks like XML, well-formed or not.
namespace SidecarText {

using Found = std::function<void(const QString& name, const QString& value)>;

// First every element that holds only text, then every attribute, each in the order of the text. Values of
// more than 200 characters do not count. Takes time in proportion to the text, whatever it holds.
void scan(const QByteArray& content, const Found& found);

}  // namespace SidecarText
