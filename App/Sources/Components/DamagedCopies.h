#pragma once

#include "History/CardRecord.h"

// What is wrong with a copy. Nothing while it counts.
QString copyProblem(CopyState copy);

// What helps when a check has found damaged files in a copy.
QString damagedCopiesHelp();
