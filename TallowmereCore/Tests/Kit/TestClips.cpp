/*
 * Turns option strings into an ffmpeg call and keeps the result for later calls with the same
 * command. The output path is not part of that command, so clips differing only in name or folder
 * share one kept file. Options are split at each space, without quoting, so no single argument can
 * contain one.
 */
#include "Kit/TestClips.h"

#include <unistd.h>

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <filesystem>
#include <stdexcept>

#include "Kit/Command.h"
#include "Kit/TestFolder.h"

void TestClips::make(const QString& path, const QString& options) {
    make(path, u"-f lavfi -i testsrc2=s=320x180:r=25:d=2 -f lavfi -i sine=r=48000:d=2"_s, options);
}

void TestClips::make(const QString& path, const QString& inputs, const QString& options) {
    const QStringList arguments = u"-v error -y -nostdin"_s.split(u' ') +
                                  inputs.split(u' ', Qt::SkipEmptyParts) +
                                  options.split(u' ', Qt::SkipEmptyParts);
    const QString command = arguments.join(u' ');
    if (command.contains(TestFolder::path())) {  // made from the test's own files
        runTool(u"ffmpeg"_s, arguments + QStringList{path});
        return;
    }

    // Every test is a process of its own, and many want the same clip: the build folder keeps one of each
    // kind.
    const QString folder = u"" TEST_BIN_DIR "/clips"_s;
    const QByteArray key = QCryptographicHash::hash(command.toUtf8(), QCryptographicHash::Sha1).toHex();
    // The key leaves out the extension, which chooses the container: equal options for .mov and
    // .mp4 need two files.
    const QString name = QString::fromLatin1(key) + u'.' + path.section(u'.', -1);
    const QString kept = folder + u'/' + name;
    if (!QFile::exists(kept)) {
        QDir().mkpath(folder);
        // Processes may make the same clip at once: each writes its own file, and the rename shows
        // others only a finished one.
        const QString unfinished = u"%1/%2-%3"_s.arg(folder).arg(getpid()).arg(name);
        runTool(u"ffmpeg"_s, arguments + QStringList{unfinished});
        std::filesystem::rename(unfinished.toStdString(), kept.toStdString());
    }
    // QFile::copy never overwrites.
    QFile::remove(path);
    if (!QFile::copy(kept, path)) throw std::runtime_error("Can't make " + path.toStdString());
}

void TestClips::makeLong(const QString& path) {
    const QString second = TestFolder::unused(u"second"_s) + u".mov"_s;
    make(second, u"-f lavfi -i testsrc2=s=1280x720:r=25:d=1"_s, u"-c:v mjpeg"_s);
    // One pass and 400 repeats give 401 seconds, copied without encoding again.
    make(path, u"-stream_loop 400 -i "_s + second, u"-c copy"_s);
}
