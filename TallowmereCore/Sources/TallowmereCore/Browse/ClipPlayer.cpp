/*
 * Starts PlayerHelper on a thread of its own and passes its answers to the main thread. Commands
 * travel as text lines through a pipe; the thread parses the helper's output and leaves pictures
 * and playback in the shared News, from which takeNews() copies them before it emits changed().
 * The thread is detached and shares ownership of the News and the cancel token, so it may outlive
 * the player while the helper still hangs.
 */
#include "Browse/ClipPlayer.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstring>
#include <mutex>
#include <thread>

#include "Files/AppLog.h"
#include "MediaHelper/HelperStatus.h"
#include "Metadata/HelperLines.h"
#include "Support/MainThread.h"
#include "Support/Program.h"
#include "Volumes/Shell.h"

namespace {

constexpr double noTimeLimit = 1e9;
constexpr qint64 longestSide = 32'000;  // of a picture

struct PictureLine {
    qint64 width = 0, height = 0;
    qint64 line = 0;  // bytes from one row to the next

    JSON_FIELDS(PictureLine, width, height, line)
};
struct Line {
    std::optional<PictureLine> picture;
    std::optional<Playback> playback;
    std::optional<qint64> bytes;

    JSON_FIELDS(Line, picture, playback, bytes)
};

QImage toImage(const PictureLine& picture, const char* bytes, qint64 size) {
    const qint64 width = picture.width, height = picture.height;
    if (width <= 0 || width > longestSide || height <= 0 || height > longestSide) return {};
    // Each row needs four bytes per pixel, and all rows must lie within the bytes received. For
    // 1920 x 1080 that is a line of at least 7680 and, at that line, a size of at least 8,294,400.
    // Dividing the size instead of multiplying the line keeps a huge number from overflowing.
    if (picture.line < width * 4 || picture.line > size / height) return {};
    QImage image(int(width), int(height), QImage::Format_RGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto* line = reinterpret_cast<quint32*>(image.scanLine(y));
        // Copied row by row, since the helper's rows may be longer than those of the QImage.
        std::memcpy(line, bytes + y * picture.line, size_t(width) * sizeof *line);
        for (int x = 0; x < image.width(); ++x) line[x] |= 0xFF000000;  // the fourth byte is anything
    }
    return image;
}

}  // namespace

// What has come since the main thread looked last: it may be busy, and only the newest picture counts.
struct ClipPlayer::News {
    std::mutex lock;  // guards what follows
    std::optional<Playback> playback;
    QImage picture;
    bool failed = false;
    bool isTold = false;  // the main thread will look
};

ClipPlayer::ClipPlayer(const QString& clip, std::shared_ptr<const CancelToken> end)
    : cancel(std::make_shared<CancelToken>(std::move(end))), news(std::make_shared<News>()) {
    int ends[2];
    // Without O_NONBLOCK a full pipe would block the main thread in send(). O_CLOEXEC keeps the
    // ends from leaking into other programs that are started meanwhile. If there is no pipe, no
    // thread starts and hasFailed() is true from the beginning, without a changed().
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) {
        failed = true;
        return;
    }
    commands = RawIO::File(ends[1]);
    const auto tell = [self = QPointer(this), news = news](const auto& change) {
        const std::lock_guard guard(news->lock);
        change(*news);
        // Only the first change since the last look posts a call. Ten pictures that arrive while
        // the main thread is busy cost one takeNews(), which finds the tenth.
        if (!std::exchange(news->isTold, true)) MainThread::post(self, [self] { self->takeNews(); });
    };
    std::thread([clip, tell, cancel = cancel, given = RawIO::File(ends[0])]() mutable {
        HelperLines<Line> lines;
        const auto take = [&](const Line& line, const char* bytes, qint64 size) {
            // Converted before the lock is taken, so that the main thread does not wait for the
            // copying.
            const QImage picture = line.picture ? toImage(*line.picture, bytes, size) : QImage();
            tell([&](News& news) {
                if (line.playback) news.playback = line.playback;
                if (!picture.isNull()) news.picture = picture;
            });
            return true;
        };
        const auto read = [&](QByteArray& output) {
            try {
                return lines.read(output, take);
            } catch (const TMError&) {
                return false;  // an answer that is none
            }
        };
        const auto result = Shell::run(Program::helper(u"PlayerHelper"_s), {clip}, std::nullopt, noTimeLimit,
                                       read, cancel.get(), given.fd());
        // After a cancel the end was wanted: it is neither logged nor reported. Any other end of
        // the helper counts as a failure, whatever its status.
        if (cancel->isCancelled()) return;
        if (result.status != helperNoMedia)
            AppLog::write(u"PlayerHelper %1: status %2 %3"_s.arg(clip).arg(result.status).arg(result.error));
        tell([](News& news) { news.failed = true; });
    }).detach();
}

ClipPlayer::~ClipPlayer() {
    stop();
}

void ClipPlayer::stop() {
    // Cancelled before the pipe closes: should the helper end because of the closed pipe, the
    // thread already finds the token cancelled and reports no failure.
    cancel->cancel();
    commands.close();
}

void ClipPlayer::setSize(const QSize& pixels) {
    send(u"size %1 %2"_s.arg(pixels.width()).arg(pixels.height()));
}

void ClipPlayer::send(const QString& command) {
    const QByteArray line = command.toUtf8() + '\n';
    // It reads at once, or is gone.
    if (commands.isOpen() && write(commands.fd(), line.constData(), size_t(line.size())) < 0)
        commands.close();
}

void ClipPlayer::takeNews() {
    {
        const std::lock_guard guard(news->lock);
        // Reset under the same lock as the copying, so a change that comes later posts a new call
        // and none is lost.
        news->isTold = false;
        playback_ = news->playback;
        picture_ = news->picture;
        failed = news->failed;
    }
    // The call may have been posted before stop(); listeners then hear nothing more.
    if (!cancel->isCancelled()) emit changed();
}
