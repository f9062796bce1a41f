#pragma once

#include <QString>

// Which program this is: what updates compare, and what hash lists, reports and servers are told.
namespace Program {

QString identifier();
QString name();
QString version();  // "1.0"
QString build();    // a whole number that grows with every release

// Where one of our small programs lies: beside the application's own.
QString helper(const QString& name);
void setHelperFolder(const QString& folder);  // for tests; empty brings the application's back

}  // namespace Program
