/*
 * Gives each clip the base name of its file and numbers those that would collide in one folder.
 * All plain names are collected first, then the clips that don't leave their name are settled in
 * sorted order, so the same clips get the same names each time.
 */
#include "Cards/ClipFileNames.h"

#include <QFileInfo>

#include "Cards/MediaTypes.h"
#include "Support/Text.h"

QHash<QString, QString> ClipFileNames::of(QStringList clips) {
    // Many drives don't tell upper from lower case.
    const auto key = [](const QString& name) { return Text::composed(name).toLower(); };
    QHash<QString, QString> names;
    QSet<QString> usual, taken;
    for (const QString& clip : std::as_const(clips)) {
        names[clip] = QFileInfo(clip).completeBaseName();
        usual << key(names[clip]);
    }
    clips.removeIf(leavesName);
    std::ranges::sort(clips);
    for (const QString& clip : std::as_const(clips)) {
        const QString first = names[clip];
        QString& name = names[clip];
        // With "A/C1.MP4" and "B/C1.MP4", the second becomes "C1_2", or "C1_3" if some clip is
        // itself called "C1_2".
        for (int number = 2; taken.contains(key(name)) || (name != first && usual.contains(key(name)));
             ++number)
            name = u"%1_%2"_s.arg(first, QString::number(number));
        taken << key(name);
    }
    return names;
}

bool ClipFileNames::leavesName(const QString& clip) {
    const MediaType type = MediaTypes::ofFile(clip);
    return type.kind == FileKind::audio || type.is(MediaUse::undecodable);
}
