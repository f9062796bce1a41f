#pragma once

#include <QByteArray>
#include <QList>

// The sounds that tell what happened to a card. They are made here, so that no sound file can be missing.
namespace Tones {

enum class Kind { detected, safe, error };
void play(Kind kind);

struct Segment {
    double frequency;
    double seconds;
};
// A WAVE file: one channel, 16 bits.
QByteArray wav(const QList<Segment>& segments, double rate, double level);

}  // namespace Tones
