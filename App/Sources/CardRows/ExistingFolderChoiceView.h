#pragma once

#include "CardRows/CardCommands.h"
#include "Components/NoticeLine.h"
#include "Design/Card.h"

class Button;
class QLineEdit;

// Part of a card lies in its folder on the drives already.
struct ExistingFolderContent {
    Notice headline;
    std::optional<ExistingFolderChoice> choice;
    bool operator==(const ExistingFolderContent&) const = default;
};
std::optional<ExistingFolderContent> existingFolder(const CardState& card);

// Asks whether to complete that folder or to begin a new one.
class ExistingFolderChoiceView : public Card {
    Q_OBJECT
public:
    ExistingFolderChoiceView();
    void display(const ExistingFolderContent& content);

signals:
    void chosen(const PlanEdit& edit);

private:
    NoticeLine* headline;
    Button* addMissing;
    Button* newFolder;
    QLineEdit* ownName;
};
