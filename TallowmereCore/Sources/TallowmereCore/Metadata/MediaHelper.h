#pragma once

#include <QImage>
#include <functional>
#include <span>

#include "Metadata/MediaFacts.h"
#include "Support/CancelToken.h"

// The program that opens outside media files for us, one process for each file, ended when its time is up or
// nobody wants its answers any more. Nothing in such a file can harm this process or make it wait for ever.
namespace MediaHelper {

// Gets the samples of one sound channel; false when no more are wanted.
using SoundReader = std::function<bool(std::span<const float> samples, double sampleRate)>;

struct PictureRequest {
    double place = 0;  // 0 is the first picture, 1 the last
    int maxSize = 0;   // the longest side; 0 keeps the picture's own size
    bool checksum = false;
    bool isQuick = false;  // the last picture before it that can be had at once is enough
};

// Starting the program costs more than most of its answers, so it takes several questions about a file.
struct Questions {
    bool details = false;  // whether the facts tell also what only the first pictures do
    bool test = false;
    bool wholeStream = false;  // for the test: decodes everything
    std::optional<PictureRequest> picture;
    double soundSeconds = 0;  // of every channel, track after track; the last to be answered
    SoundReader sound;
};

struct Answers {
    enum class Outcome {
        answered,
        noMedia,  // the file is none, or too broken to open
        failed,   // nothing is known of the file: it could not be read, or the program crashed or took too
                  // long
    };
    Outcome outcome = Outcome::failed;
    std::optional<MediaFacts> facts;
    std::optional<MediaTest> test;
    QImage picture;
    std::optional<QString> checksum;    // of the picture's pixels in its own size
    bool isPictureUndecodable = false;  // there is no decoder for it here
};

// What came before a failure is among the answers.
Answers ask(const QString& file, const Questions& questions, const CancelToken* cancel = nullptr);

// A photo in any format that cameras write, upright; null when there is none to be had.
QImage photo(const QString& file, int maxSize, const CancelToken* cancel = nullptr);

// What the file's headers tell; no value when it is no media file.
std::optional<MediaFacts> facts(const QString& file, const CancelToken* cancel = nullptr);
// The same facts, and what only the first pictures tell.
std::optional<MediaFacts> details(const QString& file, const CancelToken* cancel = nullptr);

}  // namespace MediaHelper
