/*
 * Lists camera models with a mark for whether the card lock was tried on each, and lets the user
 * change that mark. display() pairs each model with its presence in the tested list and hands the
 * pairs to the ListBox, which gets its rows from makeRow(). A row's signals carry no model; the
 * list adds the name and emits tested(). The mark is not changed here, so a new one shows when
 * display() is called with new lists.
 */
#include "Settings/LockModelsList.h"

#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Sheet.h"
#include "Design/SymbolView.h"

LockModelRow::LockModelRow()
    : name(new Label(DS::body, DS::textPrimary, Label::Fit::shortened)),
      sign(new SymbolView),
      state(new Label),
      reset(new Button(ui(u"Zurücksetzen"_s, u"Reset"_s), Button::Kind::link)),
      test(new Button(ui(u"Test bestätigen …"_s, u"Confirm test …"_s))) {
    auto* row = rowIn(this, 8);
    row->addStrut(28);
    row->addWidget(name, 1);
    for (QWidget* widget : std::initializer_list<QWidget*>{sign, state, reset, test}) row->addWidget(widget);
    connect(test, &QPushButton::clicked, this, &LockModelRow::testRequested);
    connect(reset, &QPushButton::clicked, this, &LockModelRow::resetRequested);
}

// A row offers one of two actions: reset for a tested model, the test for an untested one.
void LockModelRow::display(const LockModel& model) {
    name->display(model.id);
    sign->display(model.isTested ? Symbol::safe : Symbol::none, DS::safe);
    state->display(model.isTested ? ui(u"geprüft"_s, u"tested"_s) : ui(u"nicht geprüft"_s, u"not tested"_s),
                   model.isTested ? DS::safe : DS::warn);
    reset->setVisible(model.isTested);
    test->setVisible(!model.isTested);
}

LockModelsList::LockModelsList()
    : FormSection(ui(u"Wirkung pro Kameramodell"_s, u"Effect per camera model"_s)),
      rows(new ListBox<LockModelRow, LockModel>(
          new QVBoxLayout, [this](const LockModel& model) { return makeRow(model.id); })),
      none(new Label(ui(u"Noch keine Kameras bekannt."_s, u"No cameras known yet."_s), DS::body,
                     DS::textSecondary)) {
    addWidget(rows);
    addWidget(none);
}

// The parameter tested hides the signal of the same name in here. With models {A, B} and tested
// {B, C}, the rows are A untested and B tested; C gets no row.
void LockModelsList::display(const QStringList& models, const QStringList& tested) {
    QList<LockModel> shown;
    for (const QString& model : models) shown << LockModel{model, tested.contains(model)};
    rows->display(shown);
    none->setVisible(models.isEmpty());
}

// The name is captured when the row is made. Calling display() on the row later changes its text,
// but not the model that these signals report.
LockModelRow* LockModelsList::makeRow(const QString& model) {
    auto* row = new LockModelRow;
    connect(row, &LockModelRow::testRequested, this, [this, model] { openTest(model); });
    connect(row, &LockModelRow::resetRequested, this, [this, model] { emit tested(model, false); });
    return row;
}

// Opens the steps and returns without waiting; the answer comes through the sheet's buttons.
// Cancel emits nothing, so the model keeps the mark it had.
void LockModelsList::openTest(const QString& model) {
    auto* sheet = new Sheet(ui(u"Sperre testen: %1"_s, u"Test the lock: %1"_s, model), window());
    sheet->setFixedWidth(460);
    const QStringList steps{
        ui(u"1. Leere Karte in der Kamera formatieren und einen kurzen Clip drehen."_s,
           u"1. Format an empty card in the camera and shoot a short clip."_s),
        ui(u"2. Karte mit Vasterline sichern, mit „Karte sperren“."_s,
           u"2. Back up the card with Vasterline with “Lock card”."_s),
        ui(u"3. Gesperrte Karte in die Kamera stecken und die Meldung notieren."_s,
           u"3. Insert the locked card into the camera and note the message."_s),
        ui(u"4. Erwartet: Die Kamera verlangt das Formatieren oder meldet die Karte als unbrauchbar, und bietet kein „Wiederherstellen“ an."_s,
           u"4. Expected: the camera asks to format or reports the card as unusable, and offers no “restore”."_s)};
    for (const QString& step : steps)
        sheet->content()->addWidget(new Label(step, DS::body, DS::textPrimary, Label::Fit::wrapped));
    sheet->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::plain, [sheet] { sheet->reject(); });
    sheet->addButton(ui(u"Kamera verhält sich so"_s, u"Camera behaves like this"_s), Button::Kind::prominent,
                     [this, sheet, model] {
                         emit tested(model, true);
                         sheet->accept();
                     });
    sheet->open();
}
