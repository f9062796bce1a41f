/*
 * Builds the sheet in which the plan of a day is edited, around one DayPlanForm that holds the
 * current state. The input widgets write into the form and then call display(), which brings the
 * camera rows, the optional rows and the expected total in line with it. A camera row reports a
 * whole Camera with its id, by which the editor finds the entry to replace. Saving turns the form
 * into a DayPlan and emits it.
 */
#include "Today/DayPlanEditor.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QSpinBox>

#include "Components/FormSection.h"
#include "Design/Boxes.h"
#include "Design/Counts.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Switch.h"
#include "Window/ScrollPage.h"

namespace {

QLineEdit* field(int width, const QString& name, const QString& placeholder = {}) {
    auto* field = new QLineEdit;
    field->setFixedWidth(width);
    field->setAccessibleName(name);
    field->setPlaceholderText(placeholder);
    return field;
}

// The Return key enters the number that was typed. Only the next one saves the plan.
class NumberField : public QSpinBox {
protected:
    // QSpinBox ignores the Return key after reading the text, so the key would travel on to the
    // sheet's default button. If "10" was typed over a 4 with keyboard tracking off, Return
    // changes value() from 4 to 10 and the event stops here. The next Return finds 10 before and
    // after, and passes on.
    void keyPressEvent(QKeyEvent* event) override {
        const int before = value();
        QSpinBox::keyPressEvent(event);
        if (value() != before) event->accept();
    }
};

QSpinBox* number(int least, int most, int value) {
    auto* box = new NumberField;
    // The range has to come first: QSpinBox fits a value into the range it has at that moment, and
    // starts with 0 to 99.
    box->setRange(least, most);
    box->setValue(value);
    return box;
}

// A field is only touched when its text is another one: this moves the cursor.
void fill(QLineEdit* field, const QString& text) {
    if (field->text() != text) field->setText(text);
}

}  // namespace

PlannedCameraRow::PlannedCameraRow()
    : letter(field(44, ui(u"Buchstabe"_s, u"Letter"_s))),
      name(field(150, u"Name"_s, u"Name"_s)),
      model(field(190, ui(u"Modell"_s, u"Model"_s), ui(u"Modell (z. B. FX6)"_s, u"Model (e.g. FX6)"_s))),
      cards(number(0, 40, 1)) {
    auto* row = rowIn(this, 8);
    letter->setFont(DS::data);
    for (QLineEdit* text : {letter, name, model}) {
        row->addWidget(text);
        // textEdited reports typing but not setText(), so filling the row in display() doesn't
        // count as an edit.
        connect(text, &QLineEdit::textEdited, this, &PlannedCameraRow::note);
    }
    row->addStretch();
    row->addWidget(cards);
    const auto nameCards = [this](int count) {
        cards->setSuffix(count == 1 ? ui(u" Karte"_s, u" card"_s) : ui(u" Karten"_s, u" cards"_s));
    };
    // Connecting emits nothing, so the starting value gets its suffix by a direct call.
    nameCards(cards->value());
    connect(cards, &QSpinBox::valueChanged, this, nameCards);
    cards->setAccessibleName(ui(u"Karten"_s, u"Cards"_s));
    connect(cards, &QSpinBox::valueChanged, this, &PlannedCameraRow::note);
}

void PlannedCameraRow::display(const DayPlanForm::Camera& camera) {
    id = camera.id;
    // Unlike textEdited, valueChanged also fires when code sets the value. Without the blocker,
    // showing a camera would come back through note() as an edit, and the editor would call
    // display() again from within display().
    const QSignalBlocker quiet(cards);
    fill(letter, camera.letter);
    fill(name, camera.name);
    fill(model, camera.model);
    cards->setValue(camera.cards);
}

void PlannedCameraRow::note() {
    emit edited({id, letter->text(), name->text(), model->text(), cards->value()});
}

DayPlanEditor::DayPlanEditor(const QString& day, const DayPlanForm& start, const QList<CameraEntry>& known,
                             QWidget* window)
    : Sheet(ui(u"Tagesplan für %1"_s, u"Day plan for %1"_s, Fmt::day(day)), window),
      form(start),
      known(known),
      cameras(new ListBox<PlannedCameraRow, DayPlanForm::Camera>(
          new QVBoxLayout, [this](const auto&) { return makeCamera(); })),
      total(new Label(DS::data)) {
    content()->addWidget(
        new Label(ui(u"Was wurde heute gedreht? Vasterline prüft am Ende, ob alle Karten kopiert sind."_s,
                     u"What was shot today? Vasterline checks at the end that every card was copied."_s),
                  DS::body, DS::textSecondary, Label::Fit::wrapped));

    auto* page = new ScrollPage;
    page->setMinimumSize(592, 460);
    QVBoxLayout* sections = page->sections();
    sections->setContentsMargins(0, 4, 12, 4);
    sections->setSpacing(16);
    sections->addWidget(cameraSection());

    auto* sound = new FormSection(ui(u"Ton"_s, u"Sound"_s));
    addNumber(sound, ui(u"Tonkarten"_s, u"Sound cards"_s), form.soundCards, 0);
    auto* drone = new FormSection(ui(u"Drohne"_s, u"Drone"_s));
    auto* isUsed = new Switch;
    isUsed->setChecked(form.drone);
    connect(isUsed, &QCheckBox::toggled, this, [this](bool isOn) {
        form.drone = isOn;
        display();
    });
    drone->addRow(ui(u"Drohne gedreht"_s, u"Drone used"_s), isUsed);
    droneCards = addNumber(drone, ui(u"Drohnen-Karten"_s, u"Drone cards"_s), form.droneCards, 1);
    auto* action = new FormSection(ui(u"Action Cam"_s, u"Action cam"_s));
    addNumber(action, ui(u"Action Cams"_s, u"Action cams"_s), form.actionCams, 0);
    actionCards =
        addNumber(action, ui(u"Karten je Action Cam"_s, u"Cards per action cam"_s), form.actionCards, 1);
    auto* photo = new FormSection(ui(u"Foto"_s, u"Photo"_s));
    addNumber(photo, ui(u"Fotokarten"_s, u"Photo cards"_s), form.photoCards, 0);
    for (FormSection* section : {sound, drone, action, photo}) sections->addWidget(section);
    content()->addWidget(page, 1);

    setFootnote(total);
    addButton(ui(u"Später"_s, u"Later"_s), Button::Kind::plain, [this] { reject(); });
    addButton(ui(u"Sichern"_s, u"Save"_s), Button::Kind::prominent, [this, day] {
        // The number box doesn't report while it is typed in. Reading the text here fires
        // valueChanged, which adds or removes cameras before form.plan() reads them.
        cameraCount->interpretText();  // a click on the button takes no focus from the field
        emit saved(form.plan(day));
        accept();
    });
    // display() uses droneCards and actionCards, so it can't run before both are set above.
    display();
}

QWidget* DayPlanEditor::cameraSection() {
    auto* section = new FormSection(ui(u"Kameras"_s, u"Cameras"_s));
    cameraCount = number(0, 99, int(form.cameras.size()));
    // "10" begins with a 1, which would remove all cameras but one.
    cameraCount->setKeyboardTracking(false);
    // Cameras are cut from the end and added at the end. Going from 4 to 2 drops the last two, and
    // going back to 4 appends two new ones, without what had been typed for the old.
    connect(cameraCount, &QSpinBox::valueChanged, this, [this](int wanted) {
        while (form.cameras.size() > wanted) form.cameras.removeLast();
        while (form.cameras.size() < wanted) form.addCamera(known);
        display();
    });
    section->addRow(ui(u"Anzahl Kameras"_s, u"Number of cameras"_s), cameraCount);
    section->addWidget(cameras);
    return section;
}

// `value` must be a field of `form`: the connection below keeps a reference to it for as long as
// the box lives, so a local variable would dangle.
QWidget* DayPlanEditor::addNumber(FormSection* section, const QString& name, int& value, int least) {
    auto* box = number(least, 20, value);
    // The box may have moved the number into its range. Writing it back keeps the form equal to
    // what is shown: a stored 25 becomes 20.
    value = box->value();
    connect(box, &QSpinBox::valueChanged, this, [this, &value](int next) {
        value = next;
        display();
    });
    return section->addRow(name, box);
}

PlannedCameraRow* DayPlanEditor::makeCamera() {
    auto* row = new PlannedCameraRow;
    connect(row, &PlannedCameraRow::edited, this, [this](const DayPlanForm::Camera& edited) {
        // Looks for the id, not the place, since cameras can come and go. An edit whose camera has
        // left the form is dropped.
        const auto camera = std::ranges::find(form.cameras, edited.id, &DayPlanForm::Camera::id);
        if (camera != form.cameras.end()) *camera = edited;
        // This also shows the edited row its own text again, which fill() skips, so the cursor
        // stays where it is.
        display();
    });
    return row;
}

void DayPlanEditor::display() {
    cameras->display(form.cameras);
    // A hidden number keeps its value in the form. total() leaves it out while the drone is off,
    // and it is back when the switch is turned on again.
    droneCards->setVisible(form.drone);
    actionCards->setVisible(form.actionCams > 0);
    total->display(ui(u"Erwartet: %1"_s, u"Expected: %1"_s, Counts::cards(form.total())));
}
