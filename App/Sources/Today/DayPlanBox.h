/*
 * Shows how the cards of a day measure up against its plan. dayPlan() boils the optional plan and
 * the list of card records down to a plain DayPlanContent, and DayPlanBox::display() takes nothing
 * but that, so the widgets need neither the plan nor the records. spaceForecast() likewise turns a
 * forecast for the drives into a Notice.
 */
#pragma once

#include "Components/NoticeLine.h"
#include "Design/Card.h"
#include "Design/ListBox.h"
#include "Projects/DayPlanChecker.h"
#include "Projects/SpaceForecast.h"

class Button;

// The cards of the day against its plan.
struct DayPlanContent {
    struct Device {
        int id;  // its place in the plan
        QString name;
        QString count;
        DS::Color color;
        QString cards;
        bool operator==(const Device&) const = default;
    };

    bool hasPlan = false;
    QString count;
    DS::Color color;
    QList<Device> devices;
    QString unexpected;
    // Compares member by member, so a field added above counts by itself, provided its type can be
    // compared too.
    bool operator==(const DayPlanContent&) const = default;
};
DayPlanContent dayPlan(const std::optional<DayPlan>& plan, const QList<CardRecord>& done);

// Whether the drives will hold what is still to come today.
Notice spaceForecast(const std::optional<SpaceForecast::Result>& forecast);

class PlannedDevice : public Card {
    Q_OBJECT
public:
    PlannedDevice();
    void display(const DayPlanContent::Device& device);

private:
    Label* name;
    Label* count;
    Label* cards;
};

class DayPlanBox : public QWidget {
    Q_OBJECT
public:
    DayPlanBox();
    void display(const DayPlanContent& content);

signals:
    void editRequested();

private:
    Button* create;
    QWidget* plan;
    Label* count;
    ListBox<PlannedDevice, DayPlanContent::Device>* devices;
    Label* unexpected;
};
