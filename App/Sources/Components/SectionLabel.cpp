#include "Components/SectionLabel.h"

SectionLabel::SectionLabel(const QString& text) : Label(text, DS::label, DS::textSecondary) {
    QFont spaced = font();
    spaced.setCapitalization(QFont::AllUppercase);  // screen readers still read the word
    spaced.setLetterSpacing(QFont::AbsoluteSpacing, 0.6);
    setFont(spaced);
}
