#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// Reaches people who look elsewhere. Nothing here waits, and without a desktop or a sound card nothing
// happens. Any thread.
namespace Notices {

// A notice of the desktop. A critical one stays until somebody has seen it. Both texts are plain.
void post(const QString& title, const QString& body, bool critical);

// Plays a sound: a WAVE file with one channel of 16 bits. Of several, only the newest waits for its turn.
void play(const QByteArray& wave);

// Speaks one text after the other. The language is a code such as "de".
void speak(const QString& text, const QString& language);

// What the program's symbol in the dock or the task bar shows.
struct LauncherState {
    std::optional<double> progress;  // 0 to 1
    qint64 count = 0;                // shown when there is any
    bool urgent = false;             // asks for attention

    bool operator==(const LauncherState&) const = default;
};
void showOnLauncher(const LauncherState& state);

}  // namespace Notices
