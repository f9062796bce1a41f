/*
 * Keeps the chosen appearance and the desktop's last known one, and hands Qt a palette made from
 * the DS colours. choose() stores the choice and applies it; with Appearance::system, later
 * changes of the desktop apply it again. isDark() answers from the same two variables.
 */
#include "Design/Appearance.h"

#include <QApplication>
#include <QPalette>

#include "Design/DS.h"
#include "Platform/DarkMode.h"
#include "Platform/Preferences.h"

namespace {

Appearance chosen = Appearance::dark;
bool desktopIsDark = true;

// Qt's own parts (file dialogs, selections) take their colours from here; a new palette also repaints all
// windows.
void apply() {
    QPalette palette;
    // setColor() without a group fills all groups, so the disabled colour has to be set after it.
    const auto set = [&](QPalette::ColorRole role, DS::Color color, DS::Color disabled) {
        palette.setColor(role, color);
        palette.setColor(QPalette::Disabled, role, disabled);
    };
    const auto same = [&](QPalette::ColorRole role, DS::Color color) { set(role, color, color); };
    same(QPalette::Window, DS::bgWindow);
    same(QPalette::Base, DS::bgRaised);
    same(QPalette::AlternateBase, DS::bgElevated);
    same(QPalette::Button, DS::bgElevated);
    same(QPalette::ToolTipBase, DS::bgElevated);
    same(QPalette::ToolTipText, DS::textPrimary);
    same(QPalette::Highlight, DS::accent);
    same(QPalette::Light, DS::lineSubtle);
    same(QPalette::Midlight, DS::lineSubtle);
    same(QPalette::Mid, DS::lineStrong);
    same(QPalette::Dark, DS::lineStrong);
    same(QPalette::Shadow, DS::bgInset);
    same(QPalette::PlaceholderText, DS::textTertiary);
    set(QPalette::WindowText, DS::textPrimary, DS::textTertiary);
    set(QPalette::Text, DS::textPrimary, DS::textTertiary);
    set(QPalette::ButtonText, DS::textPrimary, DS::textTertiary);
    same(QPalette::Link, DS::accent);
    same(QPalette::HighlightedText, DS::onAccent);
    QApplication::setPalette(palette);
}

}  // namespace

// A stored value that names no Appearance falls back to the standard one. That one must be valid,
// since value() throws on an empty optional.
Appearance Appearances::preferred() {
    const auto& preference = Preferences::appAppearance;
    return fromRawValue<Appearance>(preference.value())
        .value_or(fromRawValue<Appearance>(preference.standard).value());
}

void Appearances::choose(Appearance appearance) {
    static bool watches = false;
    // The exchange runs only for system, so the desktop is watched from the first such choice on,
    // and just once: system, dark, system registers a single callback.
    if (appearance == Appearance::system && !std::exchange(watches, true))
        DarkMode::watch(qApp, [](bool isDark) {
            // Remembered even while dark or light is chosen, so that a return to system starts
            // with the current value.
            desktopIsDark = isDark;
            if (chosen == Appearance::system) apply();
        });
    chosen = appearance;
    apply();
}

bool Appearances::isDark() {
    return chosen == Appearance::system ? desktopIsDark : chosen == Appearance::dark;
}
