#pragma once

#include <functional>
#include <vector>

#include "Hashing/HashAlgorithm.h"
#include "Support/TimedCall.h"

// Reads files of one card or drive again and works out their checksums, as fast as it can be read. The
// calling thread waits and makes the callbacks; a device that hangs is left behind.
struct FolderRead {
    struct File {
        QString path;  // relative
        quint64 size = 0;
        HashAlgorithm algorithm = mainChecksum;
    };
    // Neither: the file was not reached.
    struct Outcome {
        std::optional<QString> hash;
        std::optional<TMError> error;
    };

    std::shared_ptr<CancelToken> cancel;
    std::function<void(quint64 bytes)> onBlock;  // of 8 MiB, or what was left of the file
    std::function<void()> onFile;
    std::chrono::duration<double> patience = devicePatience;

    // The outcomes in the order of the files. Throws when the folder cannot be opened or does not answer.
    std::vector<Outcome> run(const QString& folder, const std::vector<File>& files) const;

    // The same for files that the root's hash lists name, told apart by what is wrong. With an error, the
    // file itself is damaged: it could not be read twice, but a hash list could. Throws when it is the drive
    // or its cable, which says nothing about the files.
    std::vector<Outcome> check(const QString& root, const std::vector<File>& files) const;

    // Whether the drive still gives what must be there, and not only from memory.
    bool canReadLists(const QString& root) const;

private:
    struct Pass {
        std::vector<Outcome> outcomes;
        bool mayBeFromMemory = false;
    };
    Pass read(const QString& folder, const std::vector<File>& files) const;
};
