#pragma once

#include <QTimer>

#include "Drives/DrivesPage.h"
#include "Model/AppModel.h"

// The drives page, joined to the application. What was ticked and chosen lasts until another page is opened.
class LiveDrivesPage : public DrivesPage {
    Q_OBJECT
public:
    explicit LiveDrivesPage(AppModel& model);

protected:
    void showEvent(QShowEvent* event) override;

private:
    struct Choices {
        QSet<QString> ticked;  // drives to check, by DriveChecks::idOf as all drives here
        bool isWholeDay = true;
        std::optional<QUuid> card;  // for the third drive
        QString third;
        bool isOnlyToday = false;
        QString archive;
    };

    template <class Change>
    void choose(Change change);
    void draw();
    void drawCheck();
    ThirdCopyContent thirdCopy() const;
    ArchiveContent archiveContent() const;
    QList<VolumeInfo> offered(bool (*isOffered)(const VolumeInfo&, bool)) const;
    QList<VolumeInfo> targets() const;  // of further copies

    void checkTicked();
    void chooseFolder();
    void ifWanted(const VolumeInfo& drive, const std::function<void()>& use);  // it may be a camera's
    void fillThird();
    void startArchive();

    AppModel& model;
    Choices choices;
    bool isOpen = false;
    QTimer clock;
};
