#include "Metadata/MediaHelper.h"

#include "Files/AppLog.h"
#include "Support/JSON.h"
#include "Support/Program.h"
#include "Volumes/Shell.h"

namespace {

constexpr double timeLimit = 30;
constexpr qsizetype longestFacts = 100'000'000;

// Takes the answer as it comes: facts on one line, then the sound channels.
class Answer {
public:
    explicit Answer(const MediaHelper::SoundReader& reader) : reader(reader) {}

    // False when nothing more is wanted.
    bool read(QByteArray& output) {
        if (!facts) {
            const qsizetype end = output.indexOf('\n');
            if (end < 0) return output.size() < longestFacts;
            facts = fromJSON<MediaFacts>(parseJSON(output.left(end)));
            output.remove(0, end + 1);
        }
        struct Channel {
            double sampleRate;
            quint64 sampleCount;
        };
        while (size_t(output.size()) >= sizeof(Channel)) {
            Channel channel;
            std::memcpy(&channel, output.constData(), sizeof channel);
            if ((size_t(output.size()) - sizeof channel) / sizeof(float) < channel.sampleCount) return true;
            std::vector<float> samples(channel.sampleCount);
            std::memcpy(samples.data(), output.constData() + sizeof channel, samples.size() * sizeof(float));
            output.remove(0, qsizetype(sizeof channel + samples.size() * sizeof(float)));
            if (!reader || !reader(samples, channel.sampleRate)) return false;
        }
        return true;
    }

    std::optional<MediaFacts> facts;

private:
    const MediaHelper::SoundReader& reader;
};

std::optional<MediaFacts> ask(const QStringList& request, const MediaHelper::SoundReader& reader = nullptr) {
    Answer answer(reader);
    const auto result = Shell::run(Program::helper(u"MediaHelper"_s), request, std::nullopt, timeLimit,
                                   [&](QByteArray& output) {
                                       try {
                                           return answer.read(output);
                                       } catch (const TMError&) {
                                           return false;  // an answer that is none
                                       }
                                   });
    // 0: done. 1: no media file. -3: the reader had enough.
    if (result.status != 0 && result.status != 1 && result.status != -3)
        AppLog::write(
            u"MediaHelper %1: status %2 %3"_s.arg(request.join(u' ')).arg(result.status).arg(result.error));
    return answer.facts;  // also what came before a crash or the end of the time
}

}  // namespace

std::optional<MediaFacts> MediaHelper::facts(const QString& file, double soundSeconds,
                                             const SoundReader& reader) {
    return ask({u"facts"_s, file, QString::number(soundSeconds)}, reader);
}

std::optional<MediaFacts> MediaHelper::details(const QString& file) {
    return ask({u"details"_s, file});
}
