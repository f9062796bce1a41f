/*
 * Runs one long task at a time in the background and passes its texts to the main thread, where
 * they become text().
 */
#include "Model/LongWork.h"

#include "Model/BackgroundWork.h"
#include "Support/InBackground.h"

void LongWork::run(Task task) {
    if (isRunning()) return;
    cancel = std::make_shared<CancelToken>();
    work = backgroundWork.begin();
    say({});
    const Tell tell = [self = QPointer(this)](const QString& text) {
        MainThread::post(self, [self, text] { self->say(text); });
    };
    inBackground(
        this, [task = std::move(task), tell, cancel = cancel] { return task(tell, cancel); },
        [this](const QString& result) {
            // Released first, so that whoever hears of the last text finds isRunning() false.
            work.reset();
            say(result);
        });
}

void LongWork::say(const QString& text) {
    text_ = text;
    emit changed();
}

void LongWork::forget() {
    if (!isRunning()) say({});
}
