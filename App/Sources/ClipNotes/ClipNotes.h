#pragma once

#include "History/CardRecord.h"

// The notes on the clips of one card while somebody edits them. Clips are known by their paths on the card.
class ClipNotes {
public:
    ClipNotes() = default;
    explicit ClipNotes(const CardRecord& card);

    static bool hasClips(const CardRecord& card);

    ClipNote of(const QString& clip) const { return notes.value(clip); }
    void set(const QString& clip, const ClipNote& note);
    qsizetype count() const { return notes.size(); }  // of clips with a note

    // Edited since they were loaded or saved.
    bool isEdited() const { return edited; }
    // What has to be stored; an empty note removes the stored one. From now on these are the stored notes.
    QMap<QString, ClipNote> takeChanges();

private:
    QMap<QString, ClipNote> stored;
    QMap<QString, ClipNote> notes;
    bool edited = false;
};
