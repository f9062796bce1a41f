#include "Kit/TestClips.h"

#include "Kit/Command.h"

void TestClips::make(const QString& path, const QString& options) {
    make(path, QStringLiteral("-f lavfi -i testsrc2=s=320x180:r=25:d=2 -f lavfi -i sine=r=48000:d=2"), options);
}

void TestClips::make(const QString& path, const QString& inputs, const QString& options) {
    runTool(QStringLiteral("ffmpeg"),
            QStringLiteral("-v error -y -nostdin").split(u' ') + inputs.split(u' ', Qt::SkipEmptyParts) +
                options.split(u' ', Qt::SkipEmptyParts) + QStringList{path});
}
