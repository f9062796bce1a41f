#pragma once

#include "Cards/CardFamily.h"
#include "Design/Symbol.h"

// How cards are called and marked, everywhere.
Symbol symbolOf(CardKind kind);
QString cameraLine(const QString& name, const QString& model);  // either may be empty
