#pragma once

#include <sys/types.h>

#include <QString>

// A real keyring, open and empty, on a desktop's bus of its own. While the object lives, the process sees it
// as the user's.
class Keyring {
public:
    Keyring();
    ~Keyring();
    Keyring(const Keyring&) = delete;
    Keyring& operator=(const Keyring&) = delete;

    void lock();
    void unlock();
    void hang();  // neither answers nor refuses any more

private:
    const QString folder;
    pid_t bus = 0, daemon = 0;
};
