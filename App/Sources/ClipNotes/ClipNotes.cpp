#include "ClipNotes/ClipNotes.h"

#include "Cards/MediaTypes.h"
#include "Support/Text.h"

namespace {

bool isClip(const QString& file) {
    return MediaTypes::ofFile(file).is(MediaUse::copyClip);
}

}  // namespace

ClipNotes::ClipNotes(const CardRecord& card)
    : stored(card.clipNotes.value_or(QMap<QString, ClipNote>())), notes(stored) {}

QStringList ClipNotes::clips(const CardRecord& card) {
    QStringList clips;
    for (const ClipTestResult& clip : card.clipTests) clips << clip.path;
    if (!clips.isEmpty() && clips.size() >= card.clipCount) return clips;
    clips.clear();  // somebody has skipped the tests
    std::copy_if(card.files.keyBegin(), card.files.keyEnd(), std::back_inserter(clips), isClip);
    std::sort(clips.begin(), clips.end(), Text::precedes);
    return clips;
}

bool ClipNotes::hasClips(const CardRecord& card) {
    return !card.clipTests.isEmpty() || std::any_of(card.files.keyBegin(), card.files.keyEnd(), isClip);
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
