#include "Projects/CamerasSection.h"

#include <QMenu>

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/TextField.h"
#include "Projects/CatalogMenu.h"

void addCamera(Project& project, const QString& model) {
    const auto isTaken = [&](QChar letter) {
        return std::ranges::find(project.cameras, QString(letter), &CameraEntry::letter) !=
               project.cameras.end();
    };
    const QString letters = u"ABCDEFGHIJK"_s;
    const auto free = std::ranges::find_if_not(letters, isTaken);
    const QString letter = free == letters.end() ? u"X"_s : QString(*free);
    project.cameras.append({.letter = letter, .name = CameraEntry::defaultName(letter), .model = model});
}

CameraRow::CameraRow()
    : letter(new TextField),
      name(new TextField),
      model(new Button),
      serial(new Label(DS::dataSmall, DS::textTertiary)) {
    auto* row = rowIn(this, 8);
    auto* camera = new FlowLayout(6, 2);  // a long serial number takes a second line in a narrow window
    letter->setFixedWidth(32);
    letter->setFont(DS::data);
    letter->setAlignment(Qt::AlignCenter);
    letter->setAccessibleName(ui(u"Buchstabe"_s, u"Letter"_s));
    name->setFixedWidth(134);
    name->setAccessibleName(u"Name"_s);
    name->setPlaceholderText(ui(u"Name, z. B. A-Cam"_s, u"Name, e.g. A-Cam"_s));
    model->setFixedWidth(169);
    model->setOpensMenu();
    for (QWidget* widget : QList<QWidget*>{letter, name, model, serial}) camera->addWidget(widget);
    row->addLayout(camera, 1);
    auto* remove = new Button({}, Button::Kind::quiet, Symbol::minus, ui(u"Entfernen"_s, u"Remove"_s));
    remove->setSymbolColor(DS::textSecondary);
    remove->setFixedHeight(name->sizeHint().height());
    row->addWidget(remove, 0, Qt::AlignTop);

    connect(letter, &QLineEdit::textEdited, this, [this](const QString& text) {
        emit edited([text](CameraEntry& camera) { camera.letter = text; });
    });
    connect(name, &QLineEdit::textEdited, this, [this](const QString& text) {
        emit edited([text](CameraEntry& camera) { camera.name = text; });
    });
    connect(model, &QPushButton::clicked, this, &CameraRow::openModels);
    connect(remove, &QPushButton::clicked, this, &CameraRow::removed);
}

void CameraRow::display(const CameraEntry& camera) {
    letter->display(camera.letter);
    name->display(camera.name);
    model->display(camera.model.isEmpty() ? ui(u"Modell wählen"_s, u"Choose model"_s) : camera.model,
                   Symbol::none, camera.model);
    serial->display(camera.serial.value_or(QString()));
}

void CameraRow::openModels() {
    auto* menu = new QMenu(this);
    addMakers(menu, Catalog::makers(), cameraModels, [this](const QString& chosen) {
        emit edited([chosen](CameraEntry& camera) { camera.model = chosen; });
    });
    model->popUp(menu);
}

CamerasSection::CamerasSection()
    : EditorSection(ui(u"Kameras"_s, u"Cameras"_s)),
      cameras(new ListBox<CameraRow, CameraEntry>(
          new QVBoxLayout, [this](const CameraEntry& camera) { return makeRow(camera.id); })),
      add(new Button(ui(u"Kamera hinzufügen"_s, u"Add camera"_s))) {
    addWidget(cameras);
    add->setOpensMenu();
    connect(add, &QPushButton::clicked, this, &CamerasSection::openModels);
    addWidget(add);
    addWidget(new Label(
        ui(u"Den Namen kannst du frei ändern. Er erscheint im Ordner und im Bericht. Erkennt Vasterline eine Kamera an der Seriennummer, wird sie hier eingetragen."_s,
           u"You can rename freely. The name appears in folders and reports. When Vasterline recognizes a camera by its serial number, it is filled in here."_s),
        DS::caption, DS::textTertiary, Label::Fit::wrapped));
}

CameraRow* CamerasSection::makeRow(const QUuid& id) {
    auto* row = new CameraRow;
    connect(row, &CameraRow::edited, this, [this, id](const std::function<void(CameraEntry&)>& change) {
        emit edited([id, change](Project& project) {
            for (CameraEntry& camera : project.cameras)
                if (camera.id == id) change(camera);
        });
    });
    connect(row, &CameraRow::removed, this, [this, id] {
        emit edited([id](Project& project) {
            project.cameras.removeIf([&](const CameraEntry& camera) { return camera.id == id; });
        });
    });
    return row;
}

void CamerasSection::display(const ProjectEditorState& state) {
    cameras->display(state.project.cameras);
}

void CamerasSection::openModels() {
    const auto addOne = [this](const QString& model) {
        emit edited([model](Project& project) { addCamera(project, model); });
    };
    auto* menu = new QMenu(this);
    addMakers(menu, Catalog::makers(), cameraModels, addOne);
    menu->addSeparator();
    menu->addAction(ui(u"Andere Kamera"_s, u"Other camera"_s), this, [addOne] { addOne({}); });
    add->popUp(menu);
}
