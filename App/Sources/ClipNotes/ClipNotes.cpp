/*
 * Keeps the stored notes of a card beside the edited ones, and compares the two when the changes
 * are taken for saving.
 */
#include "ClipNotes/ClipNotes.h"

#include "Cards/MediaTypes.h"

ClipNotes::ClipNotes(const CardRecord& card)
    : stored(card.clipNotes.value_or(QMap<QString, ClipNote>())), notes(stored) {}

bool ClipNotes::hasClips(const CardRecord& card) {
    const auto isClip = [](const QString& file) { return MediaTypes::ofFile(file).is(MediaUse::copyClip); };
    return !card.clipTests.isEmpty() || std::any_of(card.files.keyBegin(), card.files.keyEnd(), isClip);
}

void ClipNotes::set(const QString& clip, const ClipNote& note) {
    // An empty note is dropped, so that count leaves it out and takeChanges sees it as removed.
    if (note.isEmpty())
        notes.remove(clip);
    else
        notes[clip] = note;
    edited = true;
}

// With A and B stored, A altered and B emptied, the result holds the new A and an empty note for
// B.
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
