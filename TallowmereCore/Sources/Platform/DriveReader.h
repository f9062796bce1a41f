#pragma once

#include <QStringList>
#include <functional>
#include <memory>

// Somebody who only reads from a drive and lets go of it when it is to be unmounted, such as a check in the
// background. The object lives for as long as files there are open:
//
//     const DriveReader reader(volume.mountPath, [cancel] { cancel->cancel(); });
//
// Copies are none: nobody sends them away.
class DriveReader {
public:
    // `letGo` is called from another thread. It only says that the reading shall end, and waits for nothing.
    DriveReader(const QString& path, std::function<void()> letGo);
    ~DriveReader();
    DriveReader(const DriveReader&) = delete;
    DriveReader& operator=(const DriveReader&) = delete;

    // Called by Disks before it unmounts: asks all who read there, and gives them 2 s.
    static void sendAway(const QStringList& mountPoints);

private:
    struct Entry;
    const std::shared_ptr<Entry> entry;
};
