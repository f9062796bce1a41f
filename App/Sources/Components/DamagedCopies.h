#pragma once

#include <QString>

// What helps when a check has found damaged files in a copy.
QString damagedCopiesHelp();
