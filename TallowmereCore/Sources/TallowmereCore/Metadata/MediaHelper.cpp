/*
 * Puts questions about a file to a helper program and gathers what it prints into Answers. The
 * questions become arguments, `run` hands them to Shell::run, and an AnswerReader takes the output
 * as it comes. The reader's return value travels back the same way: false ends the reading early.
 * For MediaHelper a loaded helper is tried first if one is ready, and the program is started by
 * its path when that ends with status -1, so the reader must be able to begin again.
 */
#include "Metadata/MediaHelper.h"

#include "Files/AppLog.h"
#include "MediaHelper/HelperStatus.h"
#include "Metadata/HelperLines.h"
#include "Metadata/LoadedHelper.h"
#include "Support/Program.h"
#include "Volumes/Shell.h"

namespace {

constexpr double timeLimit = 30;
constexpr double decodingTimeLimit = 120;  // whoever can't wait so long cancels
constexpr double wholeStreamTimeLimit = 12 * 3600;

// The fields of the program's answers, and how many bytes follow one.
struct PictureAnswer {
    std::optional<bool> undecodable;
    std::optional<qint64> width, height;
    std::optional<QString> checksum;

    JSON_FIELDS(PictureAnswer, undecodable, width, height, checksum)
};
struct SoundAnswer {
    double sampleRate = 0;

    JSON_FIELDS(SoundAnswer, sampleRate)
};
struct Line {
    std::optional<MediaFacts> facts;
    std::optional<MediaTest> test;
    std::optional<PictureAnswer> picture;
    std::optional<SoundAnswer> sound;
    std::optional<qint64> bytes;

    JSON_FIELDS(Line, facts, test, picture, sound, bytes)
};

// Takes the answers as they come.
class AnswerReader {
public:
    AnswerReader(const MediaHelper::SoundReader& sound, MediaHelper::Answers& answers)
        : sound(sound), answers(answers) {}

    // The program begins again from the start. Sound that was heard already is not heard twice.
    void restart() {
        // What a first attempt told must not mix with the answers of the second; this empties the
        // object that `run` will return.
        answers = {};
        lines = {};
        // If three channels were heard before the restart, the next attempt counts 1 to 3 in
        // silence and passes on the fourth. The maximum keeps a shorter attempt from lowering the
        // mark.
        known = std::max(known, channels);
        channels = 0;
    }

    // False when nothing more is wanted.
    bool read(QByteArray& output) {
        return lines.read(output, [this](const Line& line, const char* bytes, qint64 size) {
            return take(line, bytes, size);
        });
    }

private:
    bool take(const Line& line, const char* bytes, qint64 size) {
        if (line.facts) answers.facts = line.facts;
        if (line.test) answers.test = line.test;
        if (line.picture) takePicture(*line.picture, bytes, size);
        // The count stands behind the ||, so lines without sound never raise it.
        if (!line.sound || ++channels <= known) return true;
        const std::span samples(reinterpret_cast<const float*>(bytes), size_t(size) / sizeof(float));
        // Without a reader of sound the first new channel ends the run.
        return sound && sound(samples, line.sound->sampleRate);
    }

    void takePicture(const PictureAnswer& picture, const char* bytes, qint64 size) {
        answers.isPictureUndecodable = picture.undecodable.value_or(false);
        answers.checksum = picture.checksum;
        QImage image(int(picture.width.value_or(0)), int(picture.height.value_or(0)),
                     QImage::Format_RGBX8888);
        // RGBX8888 takes four bytes a pixel, so 640 by 360 needs exactly 921600. Any other size is
        // dropped here, since the copy below trusts `size` for both buffers.
        if (image.isNull() || image.sizeInBytes() != size) return;
        std::memcpy(image.bits(), bytes, size_t(size));
        answers.picture = image;
    }

    const MediaHelper::SoundReader& sound;
    MediaHelper::Answers& answers;
    HelperLines<Line> lines;
    int channels = 0, known = 0;
};

// For a quick picture from the middle this gives the file, "facts" and "picture=0.5,320,quick". A
// checksum takes precedence over quick, and wholeStream adds nothing unless test is set.
QStringList arguments(const QString& file, const MediaHelper::Questions& questions) {
    QStringList arguments{file, questions.details ? u"details"_s : u"facts"_s};
    if (questions.test) arguments << (questions.wholeStream ? u"test=all"_s : u"test"_s);
    if (const auto& picture = questions.picture)
        arguments << u"picture=%1,%2"_s.arg(picture->place).arg(picture->maxSize) +
                         (picture->checksum  ? u",sha256"_s
                          : picture->isQuick ? u",quick"_s
                                             : QString());
    if (questions.soundSeconds > 0) arguments << u"sound=%1"_s.arg(questions.soundSeconds);
    return arguments;
}

MediaHelper::Answers run(const QString& program, const QStringList& request, double limit,
                         const MediaHelper::SoundReader& sound, const CancelToken* cancel) {
    using Outcome = MediaHelper::Answers::Outcome;
    MediaHelper::Answers answers;
    // Tells apart the two reasons for which `read` returns false: the sound reader had enough,
    // which is a success, or the output made no sense, which is not.
    bool isProper = true;
    AnswerReader reader(sound, answers);
    const auto read = [&](QByteArray& output) {
        try {
            return reader.read(output);
        } catch (const TMError&) {
            return isProper = false;  // an answer that is none
        }
    };
    const QString path = Program::helper(program);
    // -1 stands for "not run yet" too, so the program is started by its path both when no loaded
    // helper was ready and when its run ended with -1.
    Shell::Result result{.status = -1};
    if (program == u"MediaHelper"_s && LoadedHelper::isReady(path)) {
        const auto start = [&](int, int output, int errors) {
            return LoadedHelper::start(request, output, errors);
        };
        result = Shell::run(start, path + u' ' + request.join(u' '), std::nullopt, limit, read, cancel);
    }
    if (result.status == -1) {
        reader.restart();
        result = Shell::run(path, request, std::nullopt, limit, read, cancel);
    }
    // -3: the reader of the sound had enough.
    if (result.status == helperDone || (result.status == -3 && isProper))
        answers.outcome = Outcome::answered;
    else if (result.status == helperNoMedia)
        answers.outcome = Outcome::noMedia;
    else if (result.status != -4)
        AppLog::write(
            u"%1 %2: status %3 %4"_s.arg(program, request.join(u' ')).arg(result.status).arg(result.error));
    // Any other status leaves the outcome at its default, failed; -4 does so without a line in the
    // log.
    return answers;
}

}  // namespace

MediaHelper::Answers MediaHelper::ask(const QString& file, const Questions& questions,
                                      const CancelToken* cancel) {
    // The heaviest question sets the limit in seconds: 43200 for the whole stream, 120 for a test
    // or a picture, 30 for facts and sound.
    const double limit = questions.wholeStream                 ? wholeStreamTimeLimit
                         : questions.test || questions.picture ? decodingTimeLimit
                                                               : timeLimit;
    return run(u"MediaHelper"_s, arguments(file, questions), limit, questions.sound, cancel);
}

QImage MediaHelper::photo(const QString& file, int maxSize, const CancelToken* cancel) {
    return run(u"PhotoHelper"_s, {file, QString::number(maxSize)}, timeLimit, nullptr, cancel).picture;
}

// The outcome is dropped, so no value can also mean that the program failed.
std::optional<MediaFacts> MediaHelper::facts(const QString& file, const CancelToken* cancel) {
    return ask(file, {}, cancel).facts;
}

std::optional<MediaFacts> MediaHelper::details(const QString& file, const CancelToken* cancel) {
    return ask(file, {.details = true}, cancel).facts;
}
