#pragma once

#include "Design/Card.h"
#include "Updates/UpdateActions.h"

// A newer version, in a few words on Today.
class UpdateBanner : public Card {
    Q_OBJECT
public:
    UpdateBanner();
    void display(const UpdateOffer& offer);

    UpdateActions* const actions;

signals:
    void notesRequested();
    void dismissed();

private:
    Label* versions;
    Label* note;
    Button* later;
};
