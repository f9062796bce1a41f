/*
 * Builds the page with the report options of the active project. The language picker reads and
 * stores through reportLanguage(), which looks up the active project on each call, so it follows
 * when another project becomes active. The function given to follow() keeps the hint and the
 * picker's enabled state in step with that.
 */
#include "Settings/ReportSettings.h"

#include "Files/AppPaths.h"
#include "Platform/Desktop.h"
#include "Settings/NoProjectHint.h"

namespace {

// Of the active project. Without one it shows German, and stores nothing.
Setting<ReportLanguage> reportLanguage(AppModel& model) {
    // Both functions hold the model by reference, so it must outlive the page that keeps them.
    return {[&model] {
                const auto project = model.projects.active();
                return project ? project->settings.language : ReportLanguage::de;
            },
            [&model](ReportLanguage language) {
                const auto active = model.projects.active();
                // Without a project there is nowhere to store the language, so the choice is
                // dropped.
                if (!active) return;
                model.context->projects->mutate(
                    active->id, [&](Project& project) { project.settings.language = language; });
                model.projects.noteChange();
            }};
}

}  // namespace

ReportSettings::ReportSettings(AppModel& model) : SettingsPage(model) {
    auto* hint = new NoProjectHint;
    sections()->addWidget(hint);
    addSection();
    QComboBox* language = addChoice<ReportLanguage>(ui(u"Sprache des Berichts"_s, u"Report language"_s),
                                                    languages(), reportLanguage(model));
    addCaption(ui(
        u"Jeder Bericht wird als PDF, HTML, CSV und JSON auf beide Platten und lokal geschrieben. Die SHA-256 jeder Berichtsdatei steht im Verlauf."_s,
        u"Every report is written as PDF, HTML, CSV and JSON to both drives and locally. The SHA-256 of every report file is kept in the history."_s));
    // Runs once right here, so the hint has its text from the start.
    follow([&model, hint, language] {
        const auto project = model.projects.active();
        hint->display(project);
        language->setEnabled(project.has_value());
    });

    addButton(ui(u"Lokalen Berichtsordner öffnen"_s, u"Open local report folder"_s),
              [] { Desktop::open(QUrl::fromLocalFile(AppPaths::support() + u"/Berichte"_s)); });
}
