#include "Projects/TemplateValues.h"

#include "Cards/ShootDay.h"

TemplateValues TemplateValues::example() {
    TemplateValues values;
    values.project = QStringLiteral("Terra Explore");
    values.production = QStringLiteral("Produktion");
    values.day = QStringLiteral("03");
    values.date = ShootDay::date(QStringLiteral("2026-12-20"));
    values.cam = QStringLiteral("A");
    values.camname = QStringLiteral("A-Cam");
    values.model = QStringLiteral("FX6");
    values.roll = QStringLiteral("A001");
    values.cardname = QStringLiteral("Untitled");
    values.type = QStringLiteral("Video");
    values.dit = QStringLiteral("DIT");
    values.location = QStringLiteral("München");
    return values;
}
