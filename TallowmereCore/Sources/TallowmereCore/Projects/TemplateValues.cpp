/*
 * Supplies the texts for folder templates, either as a fixed sample or from a project and one of
 * its shooting days.
 */
#include "Projects/TemplateValues.h"

#include "Cards/ShootDay.h"
#include "Projects/Project.h"

TemplateValues TemplateValues::example() {
    TemplateValues values;
    values.project = u"Terra Explore"_s;
    values.production = u"Produktion"_s;
    values.day = u"03"_s;
    values.date = ShootDay::date(u"2026-12-20"_s);
    values.cam = u"A"_s;
    values.camname = u"A-Cam"_s;
    values.model = u"FX6"_s;
    values.roll = u"A001"_s;
    values.cardname = u"Untitled"_s;
    values.type = u"Video"_s;
    values.dit = u"DIT"_s;
    values.location = u"München"_s;
    return values;
}

// Overwrites these five fields even with empty values. The day's number, `dateString` and the
// card's fields stay as they were, so the caller fills them separately.
void TemplateValues::takeFrom(const Project& from, const QString& shootDay) {
    project = from.name;
    production = from.production;
    dit = from.dit;
    date = ShootDay::date(shootDay);
    location = from.locationFor(shootDay);
}
