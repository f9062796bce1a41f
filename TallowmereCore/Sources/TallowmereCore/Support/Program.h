#pragma once

#include <QString>

// Which program this is: what updates compare, and what hash lists, reports and servers are told.
namespace Program {

QString identifier();
QString name();
QString version();  // "1.0"
QString build();    // a whole number that grows with every release

}  // namespace Program
