// Every tab of the settings window, with and without a project.
#include <QTemporaryDir>

#include "Automation/TestProfile.h"
#include "Model/AppModel.h"
#include "SampleCards.h"
#include "Scene.h"
#include "Settings/DriveChoiceRow.h"
#include "Settings/LockModelsList.h"
#include "Shell/SettingsTabs.h"

namespace {

std::shared_ptr<AppModel> newModel() {
    // Being static, the folder is made on the first call, shared by all models made here, and
    // removed when the program ends. What one scene stores there can still be present for the
    // next.
    static const QTemporaryDir folder;
    // Has to come before the model is constructed, so that the model finds the temporary directory
    // already set.
    TestProfile::setDirectory(folder.path());
    return std::make_shared<AppModel>();
}

// Makes the content of a single tab without the window around it.
QWidget* pageOf(int tab) {  // in its whole length
    const auto model = newModel();
    QWidget* page = settingsTabs(*model)[tab].make();
    // The empty lambda is there for its capture: the connection holds a shared pointer to the
    // model and is dropped when the page is destroyed. Without it the model would be deleted at
    // the end of this function, while the tab was built with a reference to it.
    QObject::connect(page, &QObject::destroyed, [model] {});  // lives as long
    return page;
}

QWidget* settings(int tab, bool withProject) {
    const auto model = newModel();
    // The list is a copy, so removing projects from the model doesn't disturb the loop over it.
    const QList<Project> others = model->projects.all();  // of earlier scenes
    for (const Project& project : others) model->projects.remove(project.id);
    if (withProject) model->projects.newProject(u"Northern Light"_s);
    auto* window = new SettingsView(settingsTabs(*model));
    QObject::connect(window, &QObject::destroyed, [model] {});
    window->select(tab);
    return window;
}

Scene scene(const QString& name, int tab, bool withProject = true) {
    // Captures by value, because the function runs long after the parameters of this call are
    // gone.
    return {u"settings-"_s + name, [=] { return settings(tab, withProject); }, {660}};
}

// Changes the capacity of a sample drive and keeps its uuid, which depends on the name alone.
VolumeInfo drive(const QString& name, quint64 capacity = 4'000'000'000'000) {
    VolumeInfo volume = SampleCards::drive(name);
    volume.capacity = capacity;
    return volume;
}

// One drive for each reason that people meet.
QWidget* drives() {
    VolumeInfo blank = drive(u"Untitled"_s, 2'000'000'000'000);
    blank.fileSystem = u"exfat"_s;
    blank.available = blank.capacity;
    // Pairs a drive with the reason why it can't be chosen. The first three drives in the list are
    // made without a reason.
    const auto never = [](const VolumeInfo& volume, const LText& reason) {
        return ConnectedDrive{volume, reason};
    };
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    for (const ConnectedDrive& one :
         {ConnectedDrive{drive(u"SHOOT_A"_s)}, ConnectedDrive{drive(u"SHOOT_B"_s)}, ConnectedDrive{blank},
          never(drive(u"A001"_s, 256'000'000'000),
                text(u"Karte oder Kartenleser"_s, u"card or card reader"_s)),
          never(drive(u"STICK"_s, 16'000'000'000),
                text(u"kleiner als 32 GB (Stick oder Karte)"_s, u"smaller than 32 GB (stick or card)"_s)),
          never(
              drive(u"OLD_SHOOT"_s),
              text(u"hat oben Kameraordner (z. B. DCIM, PRIVATE, XDROOT) und sieht aus wie eine Karte"_s,
                   u"has camera folders at the top (e.g. DCIM, PRIVATE, XDROOT) and looks like a card"_s))}) {
        auto* row = new DriveChoiceRow;
        // Every row gets the same set with one uuid. It matches the SHOOT_B row, since drive()
        // gives that name the same uuid each time.
        row->display(DriveChoice::of(one, {*drive(u"SHOOT_B"_s).uuid}));
        column->addWidget(row);
    }
    return page;
}

QWidget* lockModels() {
    auto* list = new LockModelsList;
    list->display({u"FX3"_s, u"FX6"_s}, {u"FX6"_s});
    return list;
}

// The numbers are positions in the list from settingsTabs(). If the tabs are reordered there,
// these have to follow, or pictures end up under the wrong names. Tab 4 appears twice, with and
// without a project, and tab 2 also without its window.
const Scene scenes[] = {scene(u"general"_s, 0),
                        scene(u"automation"_s, 1),
                        scene(u"copying"_s, 2),
                        scene(u"notifications"_s, 3),
                        scene(u"report"_s, 4),
                        scene(u"report-no-project"_s, 4, false),
                        scene(u"advanced"_s, 5),
                        {u"settings-page-copying"_s, [] { return pageOf(2); }, {660}},
                        {u"settings-drives"_s, drives, {588}},
                        {u"settings-lock-models"_s, lockModels, {612}}};

}  // namespace
