#include "Projects/ProjectFiles.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QFile>
#include <QTemporaryDir>

#include "Support/TMError.h"

namespace {

TEST(ProjectFiles, ReadsOnlyWhatIsExpected) {
    const QTemporaryDir folder;
    const auto make = [&](const char* name, const QByteArray& content) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
        return file.fileName();
    };
    const QString image = make("logo.jpg", "\xff\xd8\xff\xe0");
    QFile::link(image, folder.filePath("link.jpg"));
    EXPECT_EQ(ProjectFiles::logo(image).size(), 4);
    EXPECT_EQ(ProjectFiles::logo(folder.filePath("link.jpg")).size(), 4);
    EXPECT_EQ(ProjectFiles::lut(make("film.CUBE", "LUT_3D_SIZE 2")), "LUT_3D_SIZE 2");

    mkfifo(folder.filePath("fifo.cube").toUtf8().constData(), 0600);
    QFile large(make("large.cube", ""));
    EXPECT_TRUE(large.resize(qint64(1) << 40));
    for (const QString& path :
         {folder.filePath("fifo.cube"), large.fileName(), make("secret.txt", "x"), QString()})
        EXPECT_THROW(ProjectFiles::lut(path), TMError) << path.toStdString();
    for (const QString& path : {folder.filePath("fifo.cube"), make("secret.png", "password"), folder.path()})
        EXPECT_THROW(ProjectFiles::logo(path), TMError) << path.toStdString();
}

}  // namespace
