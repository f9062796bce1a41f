/*
 * Takes over the wanted login state at once, then writes it and reads it back from the desktop on
 * a work queue.
 */
#include "Model/LoginItem.h"

#include "Files/AppLog.h"
#include "Platform/Desktop.h"
#include "Support/MainThread.h"
#include "Support/ScreenshotDemo.h"

void LoginItem::setOn(bool wanted) {
    on = wanted;  // until the desktop has it
    queue.async([this, wanted] {
        if (const auto failure = Desktop::setStartsAtLogin(wanted))
            AppLog::write(u"Vasterline login item: "_s + *failure);
    });
    refresh();
}

void LoginItem::refresh() {
    queue.async([this, receiver = QPointer<LoginItem>(this)] {
        // The desktop is asked here, on the queue; only the results go to the main thread.
        MainThread::post(receiver, [this, isOn = Desktop::startsAtLogin(),
                                    isInstalled = Desktop::isInstalled() && !ScreenshotDemo::isOn()] {
            on = isOn;
            possible = isInstalled;
            emit changed();
        });
    });
}
