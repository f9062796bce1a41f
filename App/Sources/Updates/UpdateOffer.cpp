/*
 * Condenses the state of Updates into one comparable value for the views.
 */
#include "Updates/UpdateOffer.h"

std::optional<UpdateOffer> UpdateOffer::of(const Updates& updates, bool isBusy) {
    const auto& update = updates.update();
    if (!update) return std::nullopt;
    // A missing date becomes an empty string, and of the download address only its existence is
    // kept.
    return UpdateOffer{.version = update->version,
                       .date = update->date.value_or(QString()),
                       .notes = update->noteLines(),
                       .hasDownload = update->downloadURL().has_value(),
                       .canInstall = updates.canInstall(),
                       .stage = updates.stage(),
                       .isBusy = isBusy};
}
