/*
 * Edits the file system and the name pattern for new drives of a project. Both controls send their
 * change through one helper in the constructor, which wraps it into an edit of the project.
 * display() fills the controls from project.format() and renders two example names from the
 * current pattern.
 */
#include "Projects/DriveFormatSection.h"

#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/TextField.h"
#include "Projects/FileSystemPicker.h"

using FileSystem = DriveFormat::FileSystem;

DriveFormatSection::DriveFormatSection()
    : EditorSection(ui(u"Neue Platten formatieren"_s, u"Formatting new drives"_s)),
      fileSystem(new FileSystemPicker(ui(u"APFS (nur Mac)"_s, u"APFS (Mac only)"_s))),
      pattern(new TextField),
      example(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)) {
    // Starts from project.format() at the time the edit is applied, changes one part and stores
    // the whole format. Choosing another file system thus keeps the name pattern, and typing a
    // pattern keeps the file system. The inner function is copied into the edit, as it may outlive
    // this call.
    const auto change = [this](const std::function<void(DriveFormat&)>& edit) {
        emit edited([edit](Project& project) {
            DriveFormat format = project.format();
            edit(format);
            project.driveFormat = format;
        });
    };
    fileSystem->onChosen = [change](FileSystem chosen) {
        change([chosen](DriveFormat& format) { format.fileSystem = chosen; });
    };
    connect(pattern, &QLineEdit::textEdited, this, [change](const QString& text) {
        change([text](DriveFormat& format) { format.namePattern = text; });
    });
    addField(u"Format"_s, fileSystem);
    addField(ui(u"Name der Platten"_s, u"Drive name"_s), pattern);
    addNote(example);
    addNote(new Label(
        ui(u"exFAT ist der Standard: Mac und Windows können die Platten lesen. Formatieren geht im Heute-Tab über „Formatieren …“ bei einer Platte."_s,
           u"exFAT is the default: Mac and Windows can read the drives. Format a drive in Today with “Format …”."_s),
        DS::caption, DS::textTertiary, Label::Fit::wrapped));
}

void DriveFormatSection::display(const ProjectEditorState& state) {
    const DriveFormat format = state.project.format();
    const QString& project = state.project.name;
    fileSystem->display(format.fileSystem);
    pattern->display(format.namePattern);
    // The names for numbers 1 and 2 are rendered with the project's present name, so the example
    // follows changes to the name as well as to the pattern.
    example->display(
        ui(u"Platzhalter: {project} Projektname, {copy} A/B, {n} laufende Nummer. Beispiel: %1, %2"_s,
           u"Placeholders: {project} project name, {copy} A/B, {n} number. Example: %1, %2"_s,
           format.name(project, 1), format.name(project, 2)));
}
