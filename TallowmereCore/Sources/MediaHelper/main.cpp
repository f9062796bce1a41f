// Opens outside media files for the application, so that neither a crash nor an endless file can harm it. One
// file per process. Standard output gets one line of JSON for each answer, and behind it as many bytes as its
// "bytes" say.
//
//   MediaHelper FILE QUESTION...
//     facts                       the file's facts
//     details                     the same, after a look at the first pictures
//     test, test=all              whether it can be decoded, also from end to end
//     picture=PLACE,SIZE          a picture (Pictures.h); ",sha256" adds the checksum of its full size, and
//                                 ",quick" is content with one shortly before that place
//     sound=SECONDS               the start of every sound channel (Sound.h)
//
// Without arguments it takes requests from the application (Requests.h).
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <optional>

#include "Answers.h"
#include "ClipTest.h"
#include "Facts.h"
#include "HelperStatus.h"
#include "Limits.h"
#include "Requests.h"

extern "C" {
#include <libavutil/log.h>
}

namespace {

constexpr int64_t gigabyte = 1'000'000'000;

struct Questions {
    bool facts = false, details = false, test = false, wholeStream = false, checksum = false, quick = false;
    std::optional<double> picturePlace;
    int pictureSize = 0;
    double soundSeconds = 0;

    bool read(const std::string& question) {
        const size_t mark = std::min(question.find('='), question.size());
        const std::string name = question.substr(0, mark);
        const std::string value = question.substr(std::min(mark + 1, question.size()));
        if (name == "facts") return facts = true;
        if (name == "details") return facts = details = true;
        if (name == "test") {
            wholeStream = value == "all";
            return test = true;
        }
        if (name == "sound") {
            soundSeconds = std::atof(value.c_str());
            return true;
        }
        if (name != "picture") return false;
        double place = 0;
        picturePlace.emplace();
        const int count = std::sscanf(value.c_str(), "%lf,%d", &place, &pictureSize);
        picturePlace = place;
        checksum = value.ends_with(",sha256");
        quick = value.ends_with(",quick");
        return count == 2;
    }
};

void givePicture(MediaFile& file, AVStream& stream, const Picture& picture, const Questions& questions) {
    if (!picture.frame) {
        writeLine({{"picture", {{"undecodable", picture.verdict == Verdict::undecodable}}}});
        return;
    }
    nlohmann::json answer;
    Pixels pixels = toPixels(file, stream, *picture.frame, questions.checksum ? 0 : questions.pictureSize);
    if (questions.checksum) {
        answer["checksum"] = sha256(pixels);
        if (questions.pictureSize > 0) pixels = toPixels(file, stream, *picture.frame, questions.pictureSize);
    }
    answer["width"] = pixels.width;
    answer["height"] = pixels.height;
    writeLine({{"picture", answer}, {"bytes", pixels.bytes.size()}});
    writeBytes(pixels.bytes.data(), pixels.bytes.size());
}

void answer(const std::string& path, const Questions& questions) {
    const bool decodes = questions.test || questions.picturePlace;
    limitMemory(decodes ? 6 : 2);
    if (decodes) expectPictures();
    MediaFile file(path, questions.wholeStream ? INT64_MAX : (decodes ? 8 : 1) * gigabyte);
    const nlohmann::json facts = mediaFacts(file, questions.details);
    if (questions.facts) writeLine({{"facts", facts}});

    AVStream* video = nullptr;
    for (unsigned i = 0; i < file.format().nb_streams && !video; ++i)
        if (isVideo(*file.format().streams[i])) video = file.format().streams[i];
    std::vector<TrackSound> sound;
    if (decodes) {
        std::optional<Pictures> pictures;
        if (video) pictures.emplace(file, *video);
        if (questions.picturePlace && video)
            givePicture(file, *video,
                        questions.quick ? pictures->near(*questions.picturePlace)
                                        : pictures->at(*questions.picturePlace),
                        questions);
        if (questions.test) sound = readSound(file, std::max(testedSeconds, questions.soundSeconds));
        if (questions.test)
            writeLine({{"test", testClip(file, video ? &*pictures : nullptr, questions.wholeStream, sound)}});
    }
    if (questions.soundSeconds <= 0) return;
    writeSound(questions.test ? sound : readSound(file, questions.soundSeconds));
}

}  // namespace

int main(int argc, char** argv) {
    endWithApplication();
    std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.empty()) arguments = nextRequest();
    Questions questions;
    bool isProper = arguments.size() > 1;
    for (size_t i = 1; i < arguments.size(); ++i) isProper = isProper && questions.read(arguments[i]);
    if (!isProper) {
        std::cerr << "usage: MediaHelper FILE facts|details|test|picture=PLACE,SIZE|sound=SECONDS...\n";
        return helperBadRequest;
    }
    av_log_set_level(AV_LOG_QUIET);
    int status = helperDone;
    try {
        answer(arguments[0], questions);
    } catch (const MediaError& error) {
        std::cerr << error.what() << '\n';
        status = helperNoMedia;
    } catch (const std::exception& error) {  // also when there is no memory
        std::cerr << error.what() << '\n';
        status = helperFailed;
    }
    std::_Exit(status);  // nothing is left to do, and FFmpeg's many libraries take their time for it
}
