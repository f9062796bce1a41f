/*
 * Fills a drive with clips, opens it in the browser, plays one and pages through the grid with
 * keys. The clips have to be on the drive before openClips() has them listed, and playClip() needs
 * the finished listing: it looks for 0.mov by name and leaves without playing if that is not
 * there.
 */
#pragma once

#include <QApplication>
#include <QKeyEvent>

#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Media/LiveMediaPage.h"

// Somebody who goes through 5,000 clips on a drive, and plays one.

inline void fillWithClips(const QString& drive) {
    QList<TestFile> clips;
    // A hundred to a folder: number 4321 is Rushes/43/4321.mov.
    for (int number = 0; number < 5000; ++number)
        clips << TestFile{.path = u"Rushes/%1/%2.mov"_s.arg(number / 100).arg(number), .size = 100};
    TestFiles::make(drive, clips);
    // Comes after make(), which has put a file of 100 bytes in the same place.
    TestClips::makeLong(drive + u"/Rushes/0/0.mov"_s);
}

// False until the application knows the drive.
inline bool openClips(AppModel& model, const QString& drive) {
    model.select(SidebarItem::media);
    for (const VolumeInfo& volume : model.drives.volumes())
        if (volume.mountPath == drive) model.browser.open({volume, BrowseSource::Kind::card});
    return model.browser.state().source.has_value();
}

// `comes` lets the application work until something is so.
template <class Comes>
void playClip(AppModel& model, Comes comes) {
    const auto& entries = model.browser.state().listing.entries;
    const auto clip = std::ranges::find(entries, u"0.mov"_s, &BrowseEntry::name);
    if (clip == entries.end()) return;
    model.browser.play(*clip);
    comes([&] { return model.browser.player() && !model.browser.player()->picture().isNull(); },
          std::chrono::seconds(60));
}

// `wait` lets the application work.
template <class Wait>
void goThroughClips(Wait wait) {
    for (int turn = 0; turn < 10; ++turn)
        for (const Qt::Key key : {Qt::Key_PageDown, Qt::Key_Right, Qt::Key_End, Qt::Key_Up, Qt::Key_Home}) {
            for (QWidget* window : QApplication::topLevelWidgets())
                if (auto* clips = window->findChild<ClipGrid*>()) {
                    // Sent straight to the grid, so it needs no focus; sendEvent() still passes
                    // through the application's notify().
                    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
                    QApplication::sendEvent(clips, &event);
                }
            wait();
        }
}
