#pragma once

#include "Model/Updates.h"

// A newer version, as the sheet and the banner show it.
struct UpdateOffer {
    QString version;
    QString date;
    QStringList notes;
    bool hasDownload = false;  // it can also be loaded in the browser
    bool canInstall = false;   // the program can replace itself
    Updates::Stage stage;
    bool isBusy = false;  // something is copied
    bool operator==(const UpdateOffer&) const = default;

    // None without a newer version.
    static std::optional<UpdateOffer> of(const Updates& updates, bool isBusy);
};
