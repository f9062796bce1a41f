/*
 * Tries a drive by writing a small file, reading it back and removing it, all within a time limit.
 * testFolder makes the folder and cleans up, comesBack compares the bytes, and writeTest turns a
 * timeout, a mismatch or an exception into text for the user.
 */
#include "Preflight/WriteTest.h"

#include <errno.h>

#include <QUuid>
#include <cstring>

namespace {

constexpr size_t testSize = 4096;

bool comesBack(const HeldFolder& folder, const QString& name) {
    const RawIO::Buffer written = RawIO::alignedBuffer(testSize);
    // The bytes count from 0 to 255 and start again, 16 times in all, so a block of zeros does not
    // pass.
    for (size_t i = 0; i < testSize; ++i) written[i] = static_cast<unsigned char>(i);
    const RawIO::File output(folder.createExclusive(name));
    RawIO::writeFully(output.fd(), written.get(), testSize);
    RawIO::fullSync(output.fd());

    const RawIO::Buffer read = RawIO::alignedBuffer(testSize);
    // The file is opened again by its name after the sync, so finding and opening it are tested as
    // well.
    const RawIO::File input(folder.openRead(name));
    // A short read is a mismatch, not an exception.
    return RawIO::readFully(input.fd(), read.get(), testSize) == testSize &&
           std::memcmp(read.get(), written.get(), testSize) == 0;
}

bool testFolder(const QString& path, const VolumeFolder::Volume& volume) {
    const HeldFolder folder = VolumeFolder::make(path, volume);
    // A new name for each test keeps two tests in one folder apart.
    const QString name =
        u".tallowmere-writetest-"_s + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    try {
        const bool isGood = comesBack(folder, name);
        folder.removeFile(name);
        // A file that is still there after its removal fails the test, even if its bytes came back
        // right.
        if (folder.stat(name)) throw TMError::io(u"remove "_s + path + u'/' + name, EIO);
        return isGood;
    } catch (const TMError&) {
        folder.removeFile(name);
        throw;
    }
}

}  // namespace

std::optional<QString> writeTest(const QString& folder, const VolumeFolder::Volume& volume,
                                 std::chrono::duration<double> patience) {
    try {
        // The lambda holds copies, so work that outlasts the patience does not lean on the
        // caller's arguments.
        const auto isGood = callWithin(patience, [folder, volume] { return testFolder(folder, volume); });
        // An empty result means that time ran out, false that the bytes differ. The throw sends
        // the timeout through the handler below like other errors.
        if (!isGood) throw TMError::io(u"write "_s + folder, ETIMEDOUT);
        return *isGood ? std::nullopt : std::optional(u"readback mismatch"_s);
    } catch (const TMError& error) {
        // A new drive often belongs to the one who formatted it.
        if (error.errorNumber() == EACCES || error.errorNumber() == EPERM)
            return text(
                       "Schreiben ist dort nicht erlaubt. Bitte die Rechte der Platte ändern oder sie abziehen.",
                       "writing there is not allowed. Please change the drive's permissions or unplug it.")
                .current();
        return errorDescription(error);
    } catch (const std::exception& error) {
        return errorDescription(error);
    }
}
