#pragma once

#include "Support/LText.h"

// The user's note on one clip.
struct ClipNote {
    bool good = false;
    QString scene;
    QString take;
    QString comment;

    bool isEmpty() const { return !good && scene.isEmpty() && take.isEmpty() && comment.isEmpty(); }
    // One line for reports: "★ Gut · Szene 12 · Take 3 · Fokus".
    QString line(ReportLanguage language) const;

    JSON_FIELDS(ClipNote, good, scene, take, comment)
    bool operator==(const ClipNote&) const = default;
};
