#pragma once

#include <QString>
#include <optional>

#include "Support/Date.h"

struct Project;

// The texts that take the place of a folder template's placeholders, each under its placeholder's name.
struct TemplateValues {
    QString project;
    QString production;
    QString day;  // the shooting day's number
    std::optional<Date> date;
    std::optional<QString> dateString;  // the day as text, for when `date` is absent
    QString cam;
    QString camname;
    QString model;
    QString roll;
    QString cardname;
    QString type;
    QString dit;
    QString location;

    static TemplateValues example();

    // What the project itself says of a shooting day, also when that is nothing. The rest comes from the
    // card.
    void takeFrom(const Project& project, const QString& shootDay);
};
