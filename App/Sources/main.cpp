#include "Design/Look.h"
#include "Window/MainWindow.h"

// What the screens show and steer.
class AppModel {};

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    Look::apply();
    AppModel model;
    MainWindow window(model);
    window.show();
    return QApplication::exec();
}
