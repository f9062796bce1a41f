#pragma once

#include "Design/Sheet.h"
#include "History/CardRecord.h"

// The clip notes of a finished card, for typing them in one go. Closing it saves them.
class ClipNotesSheet : public Sheet {
    Q_OBJECT
public:
    ClipNotesSheet(const CardRecord& card, QWidget* window);

signals:
    void saved(const QUuid& card, const QMap<QString, ClipNote>& changed);
};
