#include "Preflight/WriteTest.h"

#include <errno.h>
#include <unistd.h>

#include <QFile>
#include <QUuid>
#include <cstring>
#include <filesystem>

#include "Engine/RawIO.h"
#include "Platform/Mounts.h"
#include "Support/TimedCall.h"

namespace {

constexpr std::chrono::seconds limit(60);
constexpr size_t testSize = 4096;

bool comesBack(const QString& path) {
    const RawIO::Buffer written = RawIO::alignedBuffer(testSize);
    for (size_t i = 0; i < testSize; ++i) written[i] = static_cast<unsigned char>(i);
    const RawIO::File output(RawIO::createExclusive(path));
    RawIO::writeFully(output.fd(), written.get(), testSize);
    RawIO::fullSync(output.fd());

    const RawIO::Buffer read = RawIO::alignedBuffer(testSize);
    const RawIO::File input(RawIO::openRead(path));
    return RawIO::readFully(input.fd(), read.get(), testSize) == testSize &&
           std::memcmp(read.get(), written.get(), testSize) == 0;
}

bool testFolder(const QString& folder, const QString& mountPath) {
    if (Mounts::isExternal(mountPath) && Mounts::driveRoot(folder) != mountPath)
        throw TMError::io(QStringLiteral("create ") + folder, ENODEV);
    std::error_code error;
    std::filesystem::create_directories(QFile::encodeName(folder).toStdString(), error);
    if (error) throw TMError::io(QStringLiteral("create ") + folder, error.value());

    const QString id = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    const QString path = folder + QStringLiteral("/.tallowmere-writetest-") + id;
    try {
        const bool isGood = comesBack(path);
        if (unlink(QFile::encodeName(path).constData()) != 0)
            throw TMError::io(QStringLiteral("remove ") + path, errno);
        return isGood;
    } catch (const TMError&) {
        QFile::remove(path);
        throw;
    }
}

}  // namespace

std::optional<QString> writeTest(const QString& folder, const QString& mountPath) {
    try {
        const auto isGood = callWithin(limit, [folder, mountPath] { return testFolder(folder, mountPath); });
        if (!isGood) throw TMError::io(QStringLiteral("write ") + folder, ETIMEDOUT);
        return *isGood ? std::nullopt : std::optional(QStringLiteral("readback mismatch"));
    } catch (const std::exception& error) {
        return errorDescription(error);
    }
}
