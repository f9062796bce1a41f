#pragma once

#include "HistoryPage/FootageFinder.h"
#include "HistoryPage/HistoryPage.h"
#include "Model/AppModel.h"

class Redraw;

// The history page, joined to the application.
class LiveHistoryPage : public HistoryPage {
    Q_OBJECT
public:
    explicit LiveHistoryPage(AppModel& model);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    std::optional<CardRecord> chosenRecord() const;
    void connectInspector();
    void draw();
    void drawInspector();
    void drawFootage();
    void forgetSeenResult(const std::optional<QUuid>& shown);
    void findReach(const CardRecord& record);
    void saveList();

    // What can be opened of the card that is shown depends on these.
    struct Reached {
        QUuid card;
        QList<QString> reports;
        QList<VerifiedCopy> copies;
        QStringList drives;
        bool isChecking = false;
        bool operator==(const Reached&) const = default;
    };

    AppModel& model;
    Redraw* redraw;
    FootageFinder finder;
    std::optional<QUuid> seenResult;  // the card whose check has ended and was told of
    Reached reached;
    std::optional<CardRecords::Reach> reach;
};
