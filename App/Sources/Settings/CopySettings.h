/*
 * Declares the page together with what it remembers between redraws. The drives belong to the
 * volumes noted in lookedAt, and the models to the cameras and history beside them, so each group
 * has to be updated together.
 */
#pragma once

#include "Account/Distribution.h"
#include "Model/AppModel.h"
#include "Settings/DriveChoiceRow.h"
#include "Settings/LockModelsList.h"
#include "Settings/SettingsPage.h"

// How cards are copied, for all projects.
class CopySettings : public SettingsPage {
    Q_OBJECT
public:
    explicit CopySettings(AppModel& model, Distribution distribution = currentDistribution());

protected:
    void showEvent(QShowEvent* event) override;

private:
    void addSafety();
    void addWorkflow(Distribution distribution);
    void addDestinations();
    void addLockModels();

    void drawDrives();
    void lookForDrives();  // if others are mounted now
    void drawModels();
    DriveChoiceRow* makeRow(const QString& mountPath);

    AppModel& model;
    // From the last finished lookup; may lag behind what is mounted while a new one runs.
    QList<ConnectedDrive> drives;
    QStringList lookedAt;  // what was mounted then
    ListBox<DriveChoiceRow, DriveChoice>* rows = nullptr;
    Label* aboutDrives = nullptr;
    LockModelsList* lockModels = nullptr;
    QList<CameraEntry> cameras;
    // Keeps a share of the list's data, which drawModels() needs to notice a change.
    QList<CardRecord> history;
    QStringList models;  // of both
};
