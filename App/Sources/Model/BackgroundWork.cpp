#include "Model/BackgroundWork.h"

#include <QPointer>

std::shared_ptr<void> BackgroundWork::begin() {
    if (const auto same = running.lock()) return same;
    const std::shared_ptr<void> work(this, [self = QPointer(this)](void*) {
        if (self) emit self->changed();
    });
    running = work;
    emit changed();
    return work;
}
