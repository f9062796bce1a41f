#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "Decoding.h"

// One decoded frame, or what is wrong with it.
struct Picture {
    Verdict verdict = Verdict::damaged;
    Frame frame;  // may be there although it is damaged
};

// The pictures of a track, each found by its time.
class Pictures {
public:
    Pictures(MediaFile& file, AVStream& stream);

    // 0 is the first frame, 1 the last. Throws HelperFailure.
    Picture at(double fraction);
    // The same without the frame. Each is decoded only once.
    Verdict verdictAt(double fraction);
    // The last one that has to be whole.
    Verdict verdictAtEnd();
    // The key frame before it, for which no other has to be decoded.
    Picture near(double fraction);

    // Decodes all of them, and says whether they reach the end of the track.
    bool reachEnd();

private:
    Picture find(int64_t time);
    Picture decodeFrom(int64_t start, int64_t time, bool& isLate);

    MediaFile& file;
    AVStream& stream;
    const Decoder decoder;
    int64_t start, duration, frameDuration;  // in the track's own units
    int64_t keyFrame = INT64_MAX;  // where the last decoding began, in decoding order; the maximum: unknown
    int64_t keyPlace = 0;          // where the last key frame up to the wanted picture lies in the file
    std::map<double, Verdict> known;
};

// How a picture's colours were made into brightness and colour differences. Unmarked pictures are BT.709 in
// HD and above, BT.601 below.
AVColorSpace colourMatrix(const AVFrame& frame);

// A picture as red, green, blue and 255 for each pixel.
struct Pixels {
    int width = 0, height = 0;
    std::vector<uint8_t> bytes;
};

// As people see it: upright, in sRGB, with square pixels, and no longer than `longest` at any side. 0 keeps
// the frame's own pixels.
Pixels toPixels(MediaFile& file, AVStream& stream, const AVFrame& frame, int longest);

std::string sha256(const Pixels& pixels);
