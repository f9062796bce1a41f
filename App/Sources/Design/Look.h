#pragma once

// Gives the application its look: style, fonts and the language of Qt's own texts. Once, before the first
// window.
namespace Look {

void apply();
void applyLanguage();  // also to what is open

}  // namespace Look
