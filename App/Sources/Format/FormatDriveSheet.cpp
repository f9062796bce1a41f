/*
 * Leads through formatting a drive as a sheet with one view at a time: first the note that the
 * drive is being checked, then either a refusal or the form. It neither checks nor erases by
 * itself. The owner calls refuse() or offer() once the check is over, gets the user's choice
 * through eraseRequested, and answers with fail() or closes the sheet. isErasing is what refresh()
 * and reject() go by, so it is changed only through showErasing().
 */
#include "Format/FormatDriveSheet.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLineEdit>

#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/Spinner.h"
#include "Design/SymbolView.h"
#include "Projects/FileSystemPicker.h"
#include "Support/ByteFormat.h"
#include "Support/Text.h"

namespace {

constexpr int twoLines = 90, longestName = 40;  // characters

// Names on a drive can be of any length.
QString shortened(const QString& text, int longest) {
    // Cut to 40, a name of 50 characters keeps its first 20 and last 20 with the … between them.
    // The end stays because similar names often differ there.
    const QStringList characters = Text::characters(text);
    if (characters.size() <= longest) return text;
    const int half = longest / 2;
    return characters.first(half).join(QString()) + u'…' + characters.last(half).join(QString());
}

QWidget* spinning(const QString& text, DS::Font font) {
    auto* widget = new QWidget;
    auto* row = rowIn(widget, 8);
    row->addWidget(new Spinner);
    row->addWidget(new Label(text, font, DS::textSecondary));
    return widget;
}

QString namesOf(const QList<VolumeInfo>& volumes) {
    QStringList names;
    for (const VolumeInfo& volume : volumes) names << volume.name;
    return names.join(u", "_s);
}

}  // namespace

FormatDriveSheet::FormatDriveSheet(const VolumeInfo& volume, QWidget* window)
    : Sheet(ui(u"„%1“ formatieren"_s, u"Format “%1”"_s, volume.name), window),
      volume(volume),
      checking(spinning(ui(u"Prüfe die Platte …"_s, u"Checking the drive …"_s), DS::body)),
      refusal(new QWidget),
      reason(new Label(DS::body, DS::error, Label::Fit::wrapped)),
      form(new QWidget),
      rows(new QGridLayout),
      name(new QLineEdit),
      fileSystem(new FileSystemPicker(u"APFS"_s)),
      understood(new QCheckBox),
      error(new Label(DS::caption, DS::error, Label::Fit::wrapped)),
      formatting(spinning(ui(u"Formatiert …"_s, u"Formatting …"_s), DS::caption)) {
    setLeastWidth(560);
    content()->addWidget(checking, 0, Qt::AlignHCenter);

    auto* line = rowIn(refusal, 8);
    line->addWidget(new SymbolView(16, Symbol::error, DS::error), 0, Qt::AlignTop);
    line->addWidget(reason, 1);
    content()->addWidget(refusal);

    auto* column = columnIn(form, 16);
    rows->setHorizontalSpacing(8);
    rows->setVerticalSpacing(8);
    rows->setColumnMinimumWidth(0, 110);
    rows->setColumnStretch(1, 1);
    column->addLayout(rows);
    column->addWidget(understood);
    column->addWidget(error);
    content()->addWidget(form);
    QPalette red = understood->palette();
    red.setColor(QPalette::WindowText, DS::error);
    understood->setPalette(red);
    const QString consent =
        ui(u"Ich weiß: Alles auf „%1“ wird unwiderruflich gelöscht."_s,
           u"I understand: everything on “%1” is erased for good."_s, shortened(volume.name, longestName));
    understood->setText(QString(consent).replace(u'&', u"&&"_s));  // a single one would mark a shortcut
    understood->setAccessibleName(consent);

    setFootnote(formatting);
    close = addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::plain, [this] { reject(); });
    // With the focus on it, Return cancels as long as the user has not moved on.
    close->setAutoDefault(true);
    close->setFocus();
    format = addButton(ui(u"Löschen und formatieren"_s, u"Erase and format"_s), Button::Kind::plain,
                       [this] { erase(); });
    format->display(format->accessibleName(), Symbol::warning);
    format->setSymbolColor(DS::error);
    // What belongs to a later step stays hidden until refuse(), offer() or showErasing() brings it
    // up.
    for (QWidget* later : std::initializer_list<QWidget*>{refusal, form, formatting, format}) later->hide();
    error->display(QString());
    connect(understood, &QCheckBox::toggled, this, &FormatDriveSheet::refresh);
    connect(name, &QLineEdit::textChanged, this, &FormatDriveSheet::refresh);
}

// An empty value adds no row, so offer() can pass whatever the plan holds, such as no other
// volumes.
void FormatDriveSheet::addRow(const QString& title, const QString& value) {
    if (value.isEmpty()) return;
    // Read before anything is added: with the title in place the count is one higher, and the
    // value would land a row below it.
    const int row = rows->rowCount();
    auto* text = new Label(shortened(value, twoLines), DS::data, DS::textPrimary, Label::Fit::wrapped);
    if (text->text() != value) setHelp(text, value);
    rows->addWidget(new Label(title, DS::body, DS::textSecondary), row, 0, Qt::AlignTop);
    rows->addWidget(text, row, 1);
}

void FormatDriveSheet::addField(const QString& title, QWidget* field) {
    const int row = rows->rowCount();
    // The title is a label of its own and not tied to the field, so a screen reader needs the name
    // here.
    field->setAccessibleName(title);
    rows->addWidget(new Label(title, DS::body, DS::textSecondary), row, 0);
    rows->addWidget(field, row, 1);
}

// The form and the erase button are still hidden at this point and stay so, which leaves closing
// as the only way on.
void FormatDriveSheet::refuse(const QString& text) {
    checking->hide();
    reason->display(text);
    refusal->show();
    close->display(ui(u"Schließen"_s, u"Close"_s));
}

// To be called once, after the check: rows are only ever added, so a second call would list
// everything twice. The erase button appears disabled, since the consent is not ticked yet.
void FormatDriveSheet::offer(const DriveFormatter::Plan& checked) {
    plan = checked;
    addRow(ui(u"Platte"_s, u"Drive"_s),
           u"%1 · %2 · %3 · /dev/%4"_s.arg(volume.name, ByteFormat::string(volume.capacity),
                                           volume.fileSystem, plan.wholeDisk));
    addRow(ui(u"Belegt"_s, u"Used"_s), ByteFormat::string(plan.usedBytes));
    addRow(ui(u"Inhalt"_s, u"Contents"_s), plan.sample.join(u", "_s));
    addRow(ui(u"Auch gelöscht"_s, u"Also erased"_s), namesOf(plan.otherVolumes));
    addField(ui(u"Neuer Name"_s, u"New name"_s), name);
    addField(u"Format"_s, fileSystem);
    name->setText(plan.newName);
    fileSystem->display(plan.fileSystem);
    checking->hide();
    form->show();
    format->show();
    refresh();
}

// Erasing ends first, because a disabled button does not take the focus. The name, the file system
// and the tick stay as they were for another try.
void FormatDriveSheet::fail(const QString& text) {
    showErasing(false);
    error->display(text);
    close->setFocus();
}

// Blanks around the name go before it is cut, so they use up none of the length. For exFAT, “
// Berlin Archive 2” becomes “Berlin Arch”, 11 characters; other file systems get up to 63.
QString FormatDriveSheet::volumeName(const QString& typed, DriveFormat::FileSystem fileSystem) {
    const int longest = fileSystem == DriveFormat::FileSystem::exfat ? 11 : 63;
    return Text::characters(typed.trimmed()).mid(0, longest).join(QString());
}

void FormatDriveSheet::erase() {
    // A copy, so that the plan stays as it was checked and a second try starts from it again. The
    // file system is set before the name, whose length depends on it.
    DriveFormatter::Plan chosen = plan;
    chosen.fileSystem = fileSystem->value();
    chosen.newName = volumeName(name->text(), chosen.fileSystem);
    error->display(QString());
    // Has to come before the signal: a slot may call fail() at once, and its showErasing(false)
    // would otherwise be overridden here.
    showErasing(true);
    emit eraseRequested(chosen);
}

void FormatDriveSheet::showErasing(bool now) {
    isErasing = now;
    setFocus();  // there is nothing to type now
    formatting->setVisible(now);
    refresh();
}

// Works both buttons out anew from the widgets and isErasing, so it can be called after any
// change. A name of blanks alone counts as none.
void FormatDriveSheet::refresh() {
    close->setEnabled(!isErasing);
    format->setEnabled(understood->isChecked() && !isErasing && !name->text().trimmed().isEmpty());
}

// The close button is disabled while erasing, but this also holds for other ways in. After success
// the sheet is closed with accept(), with isErasing still set.
void FormatDriveSheet::reject() {
    if (!isErasing) Sheet::reject();
}

// A button that has the focus takes Return itself. From anywhere else it would press one.
void FormatDriveSheet::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) Sheet::keyPressEvent(event);
}
