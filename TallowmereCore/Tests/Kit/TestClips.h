#pragma once

#include <QStringList>

// Small clips, made by ffmpeg.
namespace TestClips {

// Two seconds of a moving test picture (320 by 180, 25 frames a second) with one channel of sound, unless the
// options say otherwise: "-c:v prores_ks -timecode 10:00:00:00". The extension of the path chooses the
// container.
void make(const QString& path, const QString& options);

// The same from other inputs.
void make(const QString& path, const QString& inputs, const QString& options);

// Some minutes of film in HD, quickly made: for work that is interrupted.
void makeLong(const QString& path);

}  // namespace TestClips
