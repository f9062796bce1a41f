#pragma once

#include "MediaFile.h"

// Why a track gives nothing: the one says something of the file, the other of this computer.
enum class Verdict { good, damaged, undecodable };

// Open for one track. None when there is no decoder for it, or one that can't decode such a track.
Decoder openDecoder(const AVStream& stream, int threads = 1);

// What an error of a decoder says. Throws HelperFailure when it ran out of memory.
Verdict verdict(int decoderError);
