/*
 * Computes short tones as samples and packs them into a WAVE file in memory. play() makes each
 * sound at its first use and keeps it for the rest of the run.
 */
#include "Model/Tones.h"

#include <QMap>
#include <QtEndian>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "Platform/Notices.h"

namespace {

QList<Tones::Segment> segments(Tones::Kind kind) {
    switch (kind) {
        // Segments sound one after the other: the pair for `safe` rises, the one for `error`
        // falls.
        case Tones::Kind::detected:
            return {{2200.0, 0.03}};
        case Tones::Kind::safe:
            return {{659.3, 0.16}, {987.8, 0.28}};
        case Tones::Kind::error:
            return {{392.0, 0.2}, {261.6, 0.34}};
    }
    return {};
}

template <class Number>
void append(QByteArray& bytes, Number number) {
    // The format wants the low byte first, whatever the processor uses.
    const Number little = qToLittleEndian(number);
    bytes.append(reinterpret_cast<const char*>(&little), sizeof little);
}

}  // namespace

void Tones::play(Kind kind) {
    static QMap<Kind, QByteArray> made;
    QByteArray& sound = made[kind];
    if (sound.isEmpty()) sound = wav(segments(kind), 44100, 0.18);
    Notices::play(sound);
}

QByteArray Tones::wav(const QList<Segment>& segments, double rate, double level) {
    QByteArray samples;
    for (const Segment& segment : segments) {
        // A segment of 0.2 s at 44100 gives 8820 samples. Time starts at 0 in each segment, so
        // each has its own soft beginning and end.
        const int count = int(rate * segment.seconds);
        for (int i = 0; i < count; ++i) {
            const double time = i / rate;
            const double angle = 2 * std::numbers::pi * segment.frequency * time;
            // Without a soft beginning and end, it would click.
            const double attack = std::min(time / 0.005, 1.0);
            // The tone fades over its last 60 ms. One of 30 ms is shorter than that, so this
            // factor starts at 0.5 and never reaches 1.
            const double release = std::min((segment.seconds - time) / 0.06, 1.0);
            const double value =
                (0.8 * std::sin(angle) + 0.2 * std::sin(2 * angle)) * attack * release * level;
            // Up to a level of 1 the value stays in range by itself. The clamp is for higher ones,
            // which would not fit into 16 bits.
            append(samples, qint16(std::clamp(value, -1.0, 1.0) * 32767));
        }
    }
    QByteArray file = "RIFF";
    // 36 is what follows this field before the samples: 4 bytes for WAVE, 8 + 16 for the format
    // and 8 for the head of the data.
    append(file, quint32(36 + samples.size()));
    file += "WAVEfmt ";
    append(file, quint32(16));  // bytes that follow about the format
    append(file, quint16(1));   // plain samples
    append(file, quint16(1));   // one channel
    append(file, quint32(rate));
    append(file, quint32(2 * rate));  // bytes in a second
    append(file, quint16(2));         // bytes in a sample
    append(file, quint16(16));        // bits in a sample
    file += "data";
    append(file, quint32(samples.size()));
    return file + samples;
}
