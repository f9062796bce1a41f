/*
 * Shows which helper programs were found and where the application keeps its data. The facts are
 * read once while the page is built, so a program installed later does not appear on a page that
 * already exists.
 */
#include "Settings/AdvancedSettings.h"

#include "Files/AppPaths.h"
#include "Metadata/FFprobe.h"
#include "Platform/Desktop.h"
#include "Stills/Stills.h"

AdvancedSettings::AdvancedSettings(AppModel& model) : SettingsPage(model) {
    addSection();
    addFact(u"ffmpeg"_s,
            Stills::ffmpegPath().value_or(ui(u"nicht installiert (optional, für MXF-Clip-Test)"_s,
                                             u"not installed (optional, for MXF clip test)"_s)));
    addFact(u"ffprobe"_s,
            FFprobe::path().value_or(ui(u"nicht installiert (optional)"_s, u"not installed (optional)"_s)));

    addSection();
    addFact(ui(u"Datenordner"_s, u"Data folder"_s), AppPaths::support());
    // The path is asked for again on each click, and fromLocalFile() turns it into a file URL.
    addButton(ui(u"Datenordner im Finder zeigen"_s, u"Show data folder in Finder"_s),
              [] { Desktop::open(QUrl::fromLocalFile(AppPaths::support())); });
    addCaption(ui(u"Hier liegen Projekte, Verlauf, Jobs zum Fortsetzen und lokale Berichtskopien."_s,
                  u"Projects, history, resumable jobs and local report copies live here."_s));
}
