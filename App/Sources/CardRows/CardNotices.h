#pragma once

#include "Automation/CardItem.h"
#include "Components/NoticeLine.h"
#include "Design/Card.h"

// Its files are not known: it is new, or it was finished and goes on.
bool isBeingRead(const CardState& card);

// Why a card waits, what was found out about it, and what goes wrong while it is copied.
QList<Notice> cardNotices(const CardState& card, Date now, bool isAutomationOn = true);

// Copies of the card that were found on the drives.
struct ExistingCopiesContent {
    Notice headline;
    QStringList folders;
    bool operator==(const ExistingCopiesContent&) const = default;
};
std::optional<ExistingCopiesContent> existingCopies(const CardState& card);

class ExistingCopiesWarning : public Card {
    Q_OBJECT
public:
    ExistingCopiesWarning();
    void display(const ExistingCopiesContent& content);

private:
    NoticeLine* headline;
    Label* folders;
};
