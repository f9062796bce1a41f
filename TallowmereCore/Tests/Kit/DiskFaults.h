#pragma once

#include <QByteArray>
#include <QString>
#include <mutex>

// What goes wrong in a drive, while it runs and at the chosen place. A place is a piece of what is
// transferred, see TestFiles::bytesAt: so it is found wherever the file system puts it, in the source and in
// every copy.
//
//     TestDrive backup({.name = "BACKUP1", .faulty = true});
//     backup.faults().strike(Fault::Change, Transfer::Write, TestFiles::bytesAt(clip, 1'000'000));
//
// Any thread may call it. Never call sync() while a drive hangs: it waits for every drive.
enum class Fault {
    Fail,    // the transfer ends with an error
    Change,  // other bytes arrive than were sent
    Hang,    // the transfer waits until heal()
    Vanish,  // this transfer and all later ones fail
};
enum class Transfer { Read, Write };

class DiskFaults {
public:
    // Serves the image under another path, where its transfers can be struck.
    explicit DiskFaults(const QString& image);
    ~DiskFaults();
    DiskFaults(const DiskFaults&) = delete;
    DiskFaults& operator=(const DiskFaults&) = delete;

    QString servedImage() const { return folder + "/disk"; }

    // Strikes each transfer that holds the place, or each one at all without a place; 0 times: again and
    // again. With a number of times, name a place: the system's services read a drive now and then, too.
    void strike(Fault fault, Transfer transfer, const QByteArray& place = {}, int times = 0);
    // The place of the write that carries the name of a new file or folder, on exFAT.
    static QByteArray nameOnExFAT(const QString& name);
    // Makes it a slow drive; 0: as fast as it can.
    void setSpeed(qint64 bytesPerSecond);
    // Ends all faults. Only a drive that vanished stays away.
    void heal();

    // How many transfers were struck so far.
    int struck();
    // Waits until there were that many; false after 20 s.
    bool waitUntilStruck(int times = 1);

private:
    int send(const QByteArray& command);

    const QString folder;
    std::mutex lock;
    int socket = -1;
    int process = -1;
};
