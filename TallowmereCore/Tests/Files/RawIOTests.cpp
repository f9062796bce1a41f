/*
 * Writes files with a known pattern through RawIO and checks what comes back: checksums, pages
 * left in memory, sizes, dates and error numbers. The fixture's write makes each file anew and
 * syncs it, and errorOf turns a thrown TMError into a number that can be compared. Only the test
 * of a failing write needs a test drive; the others work in the fixture's folder.
 */
#include "Files/RawIO.h"

#include <errno.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <QFile>
#include <QTemporaryDir>

#include "Hashing/Hashing.h"
#include "Kit/TestDrive.h"

namespace {

// Gives 0 when nothing was thrown and -1 for a cancelled action, so neither can be taken for an
// errno value. Exceptions other than TMError pass through.
int errorOf(const std::function<void()>& action) {
    try {
        action();
    } catch (const TMError& error) {
        return error.isCancelled() ? -1 : error.errorNumber();
    }
    return 0;
}

class RawIOTest : public testing::Test {
protected:
    // On the build's own disk: the temporary folder may lie in memory, where nothing is direct.
    QTemporaryDir folder{u"" TEST_BIN_DIR "/rawio-XXXXXX"_s};
    QString path(const char* name) const { return folder.filePath(name); }

    // Returns the bytes so that a test can hash them on its own. The file is made exclusively, so
    // a name serves once in each test, and piece must be above 0, as the loop moves on by it.
    QByteArray write(const char* name, qsizetype size, qsizetype piece) {
        QByteArray data(size, Qt::Uninitialized);
        // The division shifts the pattern by one every 251 bytes: by i * 7 alone bytes 0 and 256
        // would both be 0, but byte 256 becomes 1. Pieces that change places thus change the
        // checksum.
        for (qsizetype i = 0; i < size; ++i) data[i] = char(i * 7 + i / 251);
        const RawIO::File file(RawIO::createExclusive(path(name)));
        const RawIO::Buffer buffer = RawIO::alignedBuffer(size_t(piece));
        for (qsizetype at = 0; at < size; at += piece) {
            const qsizetype count = std::min(piece, size - at);
            memcpy(buffer.get(), data.constData() + at, size_t(count));
            RawIO::writeFully(file.fd(), buffer.get(), size_t(count));
        }
        RawIO::fullSync(file.fd());
        return data;
    }
};

TEST_F(RawIOTest, WritesAndReadsEverySizeInEveryPiece) {
    struct Case {
        qsizetype size, piece;
    };
    int number = 0;
    for (const Case test : {Case{0, 4096},
                            {1, 4096},
                            {4096, 4096},
                            {100'000, 16384},
                            {1'048'576, 1'048'576},
                            {1'048'577, 524'288},
                            {50'000, 777}}) {
        const QByteArray name = QByteArray::number(++number);
        const QByteArray data = write(name, test.size, test.piece);
        QList<quint64> steps;
        const auto sums = RawIO::hashFile(path(name), {HashAlgorithm::xxh64}, test.piece, nullptr,
                                          [&](quint64 count) { steps.append(count); });
        EXPECT_EQ(sums.value(HashAlgorithm::xxh64), Hashing::hash(data, HashAlgorithm::xxh64)) << test.size;
        // One report for each piece begun, also for a short last one: 50,000 bytes in pieces of
        // 777 give 50,776 / 777 = 65, and an empty file gives 4095 / 4096 = 0.
        EXPECT_EQ(steps.size(), (test.size + test.piece - 1) / test.piece);
    }
}

TEST_F(RawIOTest, WhatWasWrittenIsNotReadFromMemory) {
    write("clip", 8'000'000, 1'000'000);
    RawIO::hashFile(path("clip"), {HashAlgorithm::xxh64}, 1'048'576);
    const auto pages = RawIO::residentPages(path("clip"));
    ASSERT_TRUE(pages);
    // 8,000,000 bytes are 1953.125 pages of 4096, and the last one counts in full. Fewer than 195
    // may be in memory, although hashFile has just read them all.
    EXPECT_EQ(pages->total, 1954);
    EXPECT_LT(pages->resident, pages->total / 10);
    write("empty", 0, 1);
    EXPECT_FALSE(RawIO::residentPages(path("empty")));
}

// The system reports a failed write once, to whoever flushes first.
TEST_F(RawIOTest, AFailedWriteThroughTheCacheIsReported) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    const QByteArray place = "this piece never reaches the medium";
    drive.faults().strike(Fault::Fail, Transfer::Write, place);
    const RawIO::File file(RawIO::createExclusive(drive.path("clip")));
    // One byte more than is written, since the write begins at the second byte. The marked text
    // thus lies at byte 499,999 of the file.
    const RawIO::Buffer buffer = RawIO::alignedBuffer(1'000'001);
    memcpy(buffer.get() + 500'000, place.constData(), size_t(place.size()));
    // Both calls share one errorOf, so it does not matter which of them reports the failure.
    EXPECT_EQ(errorOf([&] {
                  RawIO::writeFully(file.fd(), buffer.get() + 1,
                                    1'000'000);  // not aligned: nothing is direct
                  RawIO::fullSync(file.fd());
              }),
              EIO);
}

TEST_F(RawIOTest, OnlyRegularFilesAreOpened) {
    ASSERT_EQ(mkfifo(QFile::encodeName(path("pipe.mov")).constData(), 0600), 0);
    write("clip", 10, 10);
    QFile::link(path("clip"), path("link"));
    // An ordinary open of a pipe for reading waits for a writer; here it has to fail instead.
    EXPECT_EQ(errorOf([&] { RawIO::openRead(path("pipe.mov")); }), EINVAL);
    EXPECT_EQ(errorOf([&] { RawIO::openRead(path("link")); }), ELOOP);
    EXPECT_EQ(errorOf([&] { RawIO::openRead(path("none")); }), ENOENT);
    EXPECT_EQ(errorOf([&] { RawIO::createExclusive(path("clip")); }), EEXIST);
    EXPECT_EQ(errorOf([&] { RawIO::hashFile(path("clip"), {}, 0); }), EINVAL);
    CancelToken cancelled;
    cancelled.cancel();
    EXPECT_EQ(errorOf([&] { RawIO::hashFile(path("clip"), {}, 4096, &cancelled); }), -1);
}

TEST_F(RawIOTest, RenamingNeverReplaces) {
    const QByteArray first = write("a", 10, 10);
    write("b", 20, 20);
    // The sizes 10 and 20 tell the files apart, so the next lines show that neither was touched.
    EXPECT_EQ(errorOf([&] { RawIO::renameExclusive(path("a"), path("b")); }), EEXIST);
    EXPECT_EQ(RawIO::stat(path("a"))->st_size, 10);
    EXPECT_EQ(RawIO::stat(path("b"))->st_size, 20);
    RawIO::renameExclusive(path("a"), path("c"));
    EXPECT_FALSE(RawIO::stat(path("a")));
    EXPECT_EQ(RawIO::stat(path("c"))->st_size, 10);
}

TEST_F(RawIOTest, DatesKeepTheirFraction) {
    write("clip", 1, 1);
    const RawIO::File file(RawIO::openRead(path("clip")));
    // A quarter is exact in binary, so the nanoseconds can be compared without tolerance. The one
    // date given becomes the access time too.
    RawIO::setDates(file.fd(), dateFromSeconds(1700000000.25), std::nullopt);
    const auto status = RawIO::stat(path("clip"));
    EXPECT_EQ(status->st_mtim.tv_sec, 1700000000);
    EXPECT_EQ(status->st_mtim.tv_nsec, 250'000'000);
    EXPECT_EQ(status->st_atim.tv_sec, 1700000000);
}

}  // namespace
