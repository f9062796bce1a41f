/*
 * Turns the design's constants into Qt's colours and fonts, reading the current appearance at each
 * conversion.
 */
#include "Design/DS.h"

#include "Design/Appearance.h"

DS::Color::operator QColor() const {
    QColor color(Appearances::isDark() ? dark : light);
    // QColor takes no alpha from a QRgb, so it is set separately.
    color.setAlphaF(float(opacity));
    return color;
}

DS::Font::operator QFont() const {
    QFont font(monospaced ? u"JetBrains Mono"_s : u"Inter"_s);
    font.setStyleHint(monospaced ? QFont::Monospace : QFont::SansSerif);
    font.setPixelSize(size);
    font.setWeight(weight);
    return font;
}
