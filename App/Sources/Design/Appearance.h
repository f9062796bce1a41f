#pragma once

#include "Support/Record.h"

// Light or dark, as the user chose it.
enum class Appearance { dark, light, system };
RAW_VALUES(Appearance, dark, light, system)

// What is drawn now. All windows change at once.
namespace Appearances {

Appearance preferred();  // what the user has set
void choose(Appearance appearance);
bool isDark();

}  // namespace Appearances
