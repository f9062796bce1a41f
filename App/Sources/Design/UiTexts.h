#pragma once

#include "Support/LText.h"

// The texts of the interface, as ui() gives them. What is on the screen can change its language there, so
// that no page has to be made anew, and nothing that somebody has typed is lost.
namespace UiTexts {

QString shown(const LText& text);  // in the interface language

// Puts everything that is shown into the interface language.
void translate();

}  // namespace UiTexts
