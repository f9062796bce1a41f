#pragma once

#include "Kit/FakeService.h"

// A desktop that only shows notices, and remembers them.
class DesktopNotices {
public:
    struct Notice {
        QString title;
        QString body;
        bool isCritical = false;
    };

    DesktopNotices();
    QList<Notice> all() const;

private:
    QDBusMessage answer(const QDBusMessage& call);

    mutable std::mutex lock;  // guards what follows
    QList<Notice> notices;
    const FakeService service;
};
