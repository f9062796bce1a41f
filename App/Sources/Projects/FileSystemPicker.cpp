/*
 * Offers the three file systems and greys those that Disks::canMake() turns down.
 */
#include "Projects/FileSystemPicker.h"

#include <QStandardItemModel>

#include "Design/Fmt.h"
#include "Platform/Disks.h"

using FileSystem = DriveFormat::FileSystem;

FileSystemPicker::FileSystemPicker(const QString& apfs) {
    offer({{FileSystem::exfat, u"exFAT (Mac + Windows)"_s},
           {FileSystem::apfs, apfs},
           {FileSystem::hfs, u"Mac OS Extended (Journaled)"_s}});
    // A stored one stays chosen.
    for (const FileSystem one : allCases<FileSystem>()) {
        // indexOf() finds the entry's row in the combo box's item model. Disabling the item keeps
        // it in the list but stops the user from picking it.
        auto* entry = qobject_cast<QStandardItemModel*>(model())->item(indexOf(one));
        if (Disks::canMake(one)) continue;
        entry->setEnabled(false);
        entry->setToolTip(ui(u"Auf diesem Computer lassen sich keine Platten so formatieren."_s,
                             u"Drives can't be formatted like this on this computer."_s));
    }
}
