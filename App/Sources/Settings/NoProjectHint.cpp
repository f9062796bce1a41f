/*
 * Words a label after the active project: with one it names it in the caption font, without one it
 * asks in the body font to create one.
 */
#include "Settings/NoProjectHint.h"

#include "Design/Fmt.h"

void NoProjectHint::display(const std::optional<Project>& active) {
    setFont(active ? DS::caption : DS::body);
    Label::display(active
                       ? ui(u"Gilt für das Projekt „%1“."_s, u"Applies to the project “%1”."_s, active->name)
                       : ui(u"Diese Einstellungen gelten pro Projekt. Lege zuerst ein Projekt an."_s,
                            u"These settings are per project. Create a project first."_s));
}
