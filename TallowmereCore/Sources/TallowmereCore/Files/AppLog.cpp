/*
 * Appends lines with a time stamp to a log file on a background queue, and moves the file to a
 * second name when it has grown too large, so that one older file is kept.
 */
#include "Files/AppLog.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

#include "Files/AppPaths.h"
#include "Support/ScreenshotDemo.h"
#include "Support/WorkQueue.h"

namespace {

constexpr qint64 maxBytes = 1'048'576;

// Never destroyed: threads may still log while the process ends.
WorkQueue& queue() {
    static auto* const instance = new WorkQueue(u"tallowmere.log"_s);
    return *instance;
}

}  // namespace

QString AppLog::path() {
    return AppPaths::support() + u"/vasterline.log"_s;
}

QString AppLog::oldPath() {
    return AppPaths::support() + u"/vasterline-old.log"_s;
}

void AppLog::write(const QString& text) {
    if (ScreenshotDemo::isOn()) return;
    // Tests that do not look at the log leave the user's alone.
    if (!AppPaths::overridden() && qEnvironmentVariableIsSet("VASTERLINE_TESTS")) return;
    // Time and paths are taken on the calling thread, so a line bears the moment of the call
    // however long it waits in the queue.
    const QDateTime now = QDateTime::currentDateTime();
    queue().async([now, text, path = path(), oldPath = oldPath()] {
        const QString line =
            now.toString(u"yyyy-MM-dd HH:mm:ss"_s) + u"  "_s + QString(text).replace(u'\n', u' ') + u'\n';
        if (QFileInfo(path).size() > maxBytes) {
            // QFile::rename() does not replace an existing file, so the older log has to go first.
            QFile::remove(oldPath);
            QFile::rename(path, oldPath);
        }
        QFile file(path);
        if (file.open(QIODevice::WriteOnly | QIODevice::Append)) file.write(line.toUtf8());
    });
}

void AppLog::flush() {
    queue().sync([] {});
}
