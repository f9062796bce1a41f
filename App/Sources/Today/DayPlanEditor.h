/*
 * Declares the sheet for editing a day's plan and the row it uses for a camera. A row is given a
 * Camera through display() and sends back a whole one in edited(). The editor gathers the changes
 * in its own copy of the form and hands out a DayPlan through saved().
 */
#pragma once

#include "Design/ListBox.h"
#include "Design/Sheet.h"
#include "Today/DayPlanForm.h"

class FormSection;
class Label;
class QLineEdit;
class QSpinBox;

// One camera of the plan.
class PlannedCameraRow : public QWidget {
    Q_OBJECT
public:
    PlannedCameraRow();
    void display(const DayPlanForm::Camera& camera);

signals:
    void edited(const DayPlanForm::Camera& camera);

private:
    void note();

    // Comes from display() and goes back with edited(), so the editor can tell which camera was
    // changed.
    QUuid id;
    QLineEdit* letter;
    QLineEdit* name;
    QLineEdit* model;
    QSpinBox* cards;
};

// Asks what was shot on a day, and how many cards to expect.
class DayPlanEditor : public Sheet {
    Q_OBJECT
public:
    DayPlanEditor(const QString& day, const DayPlanForm& form, const QList<CameraEntry>& known,
                  QWidget* window);

signals:
    void saved(const DayPlan& plan);

private:
    QWidget* cameraSection();
    QWidget* addNumber(FormSection* section, const QString& name, int& value, int least);
    PlannedCameraRow* makeCamera();
    void display();

    DayPlanForm form;
    const QList<CameraEntry> known;
    QSpinBox* cameraCount;
    ListBox<PlannedCameraRow, DayPlanForm::Camera>* cameras;
    // What addRow() returned, kept so that display() can hide it while no drone is used.
    QWidget* droneCards;
    QWidget* actionCards;
    Label* total;
};
