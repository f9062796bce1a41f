/*
 * Reads logos and LUTs from paths a user can choose, and checks that anything but a plain file of
 * the expected sort throws.
 */
#include "Projects/ProjectFiles.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QFile>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Support/TMError.h"

namespace {

TEST(ProjectFiles, ReadsOnlyWhatIsExpected) {
    const TemporaryFolder folder;
    const auto make = [&](const char* name, const QByteArray& content) {
        TestFiles::write(folder.path(name), content);
        return folder.path(name);
    };
    const QString image = make("logo.jpg", "\xff\xd8\xff\xe0");
    // Links are followed, so a logo may lie elsewhere.
    QFile::link(image, folder.path("link.jpg"));
    EXPECT_EQ(ProjectFiles::logo(image).size(), 4);
    EXPECT_EQ(ProjectFiles::logo(folder.path("link.jpg")).size(), 4);
    EXPECT_EQ(ProjectFiles::lut(make("film.CUBE", "LUT_3D_SIZE 2")), "LUT_3D_SIZE 2");

    // Reading a pipe that has no writer would wait forever, so the kind of file must be known
    // first.
    mkfifo(folder.path("fifo.cube").toUtf8().constData(), 0600);
    // One tebibyte by size with no content written: the size must be checked before reading.
    EXPECT_TRUE(QFile::resize(make("large.cube", ""), qint64(1) << 40));
    for (const QString& path :
         {folder.path("fifo.cube"), folder.path("large.cube"), make("secret.txt", "x"), QString()})
        EXPECT_THROW(ProjectFiles::lut(path), TMError) << path.toStdString();
    // The ending alone is not enough, since secret.png holds no image.
    for (const QString& path : {folder.path("fifo.cube"), make("secret.png", "password"), folder.path()})
        EXPECT_THROW(ProjectFiles::logo(path), TMError) << path.toStdString();
}

}  // namespace
