#pragma once

#include <QColor>
#include <QFont>

// The design system: the colours and fonts of every screen. Colour means state and nothing else.
namespace DS {

// A colour with one value for each appearance. It becomes a QColor only while something is painted, so that
// open windows change with the appearance; the values of screens hold it as it is.
struct Color {
    QRgb dark = 0;
    QRgb light = 0;
    double opacity = 1;

    constexpr Color faded(double by) const { return {dark, light, opacity * by}; }
    operator QColor() const;
    bool operator==(const Color&) const = default;
};

constexpr Color dyn(QRgb dark, QRgb light, double alpha = 1) {
    return {dark, light, alpha};
}

inline constexpr Color bgWindow = dyn(0x0E0F11, 0xF5F6F8);
inline constexpr Color bgRaised = dyn(0x16181B, 0xFFFFFF);
inline constexpr Color bgElevated = dyn(0x1E2125, 0xFFFFFF);
inline constexpr Color bgInset = dyn(0x0A0B0C, 0xEEF0F3);
inline constexpr Color lineSubtle = dyn(0x24272C, 0xE6E8EC);
inline constexpr Color lineStrong = dyn(0x363B42, 0xCDD2D8);
inline constexpr Color textPrimary = dyn(0xF2F3F5, 0x111316);
inline constexpr Color textSecondary = dyn(0xA3A9B2, 0x5A616B);
inline constexpr Color textTertiary = dyn(0x6B727C, 0x8A919B);
inline constexpr Color accent = dyn(0x7C7CFF, 0x4F4CE6);
inline constexpr Color accentSoft = dyn(0x7C7CFF, 0x4F4CE6, 0.14);
inline constexpr Color idle = dyn(0x8A919B, 0x6B727C);
inline constexpr Color copy = dyn(0x3D8BFF, 0x1F6FEB);
inline constexpr Color verify = dyn(0x8CC2FF, 0x5B9BE6);
inline constexpr Color warn = dyn(0xFFC53D, 0xB7791F);
inline constexpr Color error = dyn(0xFF5A52, 0xD92D20);
inline constexpr Color safe = dyn(0x2FD27A, 0x12804A);

// Of buttons and fields.
inline constexpr Color bgField = dyn(0x0A0B0C, 0xFFFFFF);
inline constexpr Color bgChosen = dyn(0x24272C, 0xFFFFFF);
inline constexpr Color lineChosen = dyn(0x24272C, 0xCDD2D8);
inline constexpr Color onAccent = dyn(0x0E0F11, 0xFFFFFF);   // the dark appearance has the lighter accent
inline constexpr Color onPicture = dyn(0xF2F3F5, 0xF2F3F5);  // over pictures both appearances are dark

// Sizes are logical pixels. Text is set in Inter, data in JetBrains Mono.
struct Font {
    int size = 13;
    QFont::Weight weight = QFont::Normal;
    bool monospaced = false;

    operator QFont() const;
    bool operator==(const Font&) const = default;
};

inline constexpr Font display{34, QFont::DemiBold};
inline constexpr Font title1{22, QFont::DemiBold};
inline constexpr Font title2{17, QFont::DemiBold};
inline constexpr Font body{13};
inline constexpr Font bodyStrong{13, QFont::DemiBold};  // names and phases
inline constexpr Font label{11, QFont::Medium};
inline constexpr Font caption{11};
inline constexpr Font data{13, QFont::Medium, true};
inline constexpr Font dataLarge{28, QFont::Medium, true};
inline constexpr Font dataSmall{11, QFont::Normal, true};

}  // namespace DS
