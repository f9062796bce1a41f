#include "ClipNotes/ClipNotes.h"

#include "Support/Text.h"

ClipNotes::ClipNotes(const CardRecord& card)
    : stored(card.clipNotes.value_or(QMap<QString, ClipNote>())), notes(stored) {}

QStringList ClipNotes::clips(const CardRecord& card) {
    QStringList clips;
    for (const ClipTestResult& clip : card.clipTests) clips << clip.path;
    if (!clips.isEmpty()) return clips;
    static const QSet<QString> endings{u"mxf"_s, u"mov"_s, u"mp4"_s, u"wav"_s, u"braw"_s,
                                       u"r3d"_s, u"ari"_s, u"mts"_s, u"crm"_s};
    for (auto file = card.files.keyBegin(); file != card.files.keyEnd(); ++file) {
        const QString name = file->section(u'/', -1);
        if (name.contains(u'.') && endings.contains(name.section(u'.', -1).toLower())) clips << *file;
    }
    std::sort(clips.begin(), clips.end(), Text::precedes);
    return clips;
}

void ClipNotes::set(const QString& clip, const ClipNote& note) {
    if (note.isEmpty())
        notes.remove(clip);
    else
        notes[clip] = note;
    edited = true;
}

QMap<QString, ClipNote> ClipNotes::takeChanges() {
    QMap<QString, ClipNote> changes;
    for (auto note = notes.begin(); note != notes.end(); ++note)
        if (stored.value(note.key()) != *note) changes[note.key()] = *note;
    for (auto note = stored.begin(); note != stored.end(); ++note)
        if (!notes.contains(note.key())) changes[note.key()] = {};
    stored = notes;
    edited = false;
    return changes;
}
