/*
 * Hands out one shared token for each kind of work and announces its first begin and its last
 * release.
 */
#include "Model/BackgroundWork.h"

#include <QPointer>

std::shared_ptr<void> BackgroundWork::begin(std::weak_ptr<void>& kind) {
    if (const auto same = kind.lock()) return same;
    // The deleter frees nothing, it only announces the end. A token may outlive this object, hence
    // the QPointer.
    const std::shared_ptr<void> work(this, [self = QPointer(this)](void*) {
        if (self) emit self->changed();
    });
    kind = work;
    emit changed();
    return work;
}
