#pragma once

#include "Model/DayCloser.h"
#include "Workflow/EditHandover.h"

// What others get of a closed day: the mail with its report, and the folder for the editors.
class DayDelivery : public Observable {
public:
    DayDelivery(const DayCloser& day, AutomationController& controller, const DriveList& drives,
                BackgroundWork& work, const WebAccount& account);

    // How the last one went, for people; empty before.
    QString mailLog() const { return mailLog_.current(); }
    QString handoverLog() const { return handoverLog_.current(); }
    bool isMailing() const { return isMailing_; }
    bool isHandingOver() const { return isHandingOver_; }

    std::optional<QString> report() const;  // the PDF on this computer, which no eject takes away
    void mail();                            // through the account, else in the user's mail program
    void handOver(const QString& folder);

    static LText handoverText(const EditHandover::Result& made, bool makesProxies);

private:
    const DayCloser& day;
    AutomationController& controller;
    const DriveList& drives;
    BackgroundWork& work;
    const WebAccount& account;
    LText mailLog_, handoverLog_;
    bool isMailing_ = false, isHandingOver_ = false;
};
