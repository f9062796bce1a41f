#pragma once

#include "Components/CardVisualState.h"
#include "Model/DriveList.h"

class AppSettings;

// The cards of the history, as screens show them, and what the user does with one. Whatever asks a drive or
// reads a file answers later, on the main thread.
class CardRecords : public Observable {
public:
    CardRecords(AutomationController& controller, DriveList& drives, const AppSettings& settings);

    // Of the active project, in the history's order; without a day all of them. A night that is closed in the
    // morning goes on until the next day.
    QList<CardRecord> records(const std::optional<QString>& day = std::nullopt,
                              const std::optional<QString>& until = std::nullopt) const;
    static QString today();                        // the shooting day
    std::optional<CardRecord> lastRecord() const;  // the newest of the active project
    CardStanding standing(const CardRecord& record) const;
    CardVisualState state(const CardRecord& record) const { return CardVisualState::of(standing(record)); }
    // Whether its copies are still there, once somebody has looked.
    std::optional<BackupCheck> check(const QUuid& record) const;

    void acknowledge(const QUuid& record, const QUuid& issue);
    void saveClipNotes(const QUuid& record, const QMap<QString, ClipNote>& notes);  // those that changed
    void unlockCard(const CardRecord& record, std::function<void(const QString& result)> done);

    // What of a card can be opened now. A drive that does not answer counts as not connected.
    struct Reach {
        bool report = false;
        bool copies = false;
        bool operator==(const Reach&) const = default;
    };
    void findReach(const CardRecord& record, std::function<void(const Reach&)> done);
    void openReport(const CardRecord& record, std::function<void(bool opened)> done);
    // The card whose details are open: the menu's commands are meant for it.
    void noteOpened(const std::optional<QUuid>& record) { opened_ = record; }
    const std::optional<QUuid>& opened() const { return opened_; }
    // Shows the folders of the copies that are there in the file manager: of those that count, if one is.
    void showCopies(const QList<VerifiedCopy>& copies, std::function<void(bool shown)> done = nullptr);

private:
    void noteDrives();
    void lookForReports(const QList<VolumeInfo>& arrived);
    void renewReport(const QUuid& record);
    void renewNextReport();

    AutomationController& controller;
    const DriveList& drives;
    const AppSettings& settings;
    std::optional<QUuid> opened_;
    QSet<QString> connected;  // the UUIDs of the drives
    QList<QUuid> outdated;    // cards whose reports are to be renewed
    bool isRenewing = false;
};
