// The application without a window, in a folder of a test: it makes a project, takes all drives for it and
// copies the first card that is there, until the test kills it.
#include <QGuiApplication>

#include "Automation/TestProfile.h"
#include "Model/AppModel.h"

int main(int argc, char** argv) {
    QGuiApplication app(argc, argv);
    TestProfile::setDirectory(QGuiApplication::arguments().value(1));
    AppModel model;
    QObject::connect(&model.drives, &Observable::changed, [&] {
        for (const VolumeInfo& drive : model.drives.otherDrives()) model.controller.useAsDestination(drive);
    });
    QObject::connect(&model, &Observable::changed, [&] {
        const auto& cards = model.controller.items();
        if (!cards.isEmpty() && cards.first()->state().readyToStart() &&
            cards.first()->state().prepared->destinations.size() == 2)
            model.controller.startNow(cards.first());
    });
    model.projects.newProject(u"Film"_s);
    model.start();
    return QGuiApplication::exec();
}
