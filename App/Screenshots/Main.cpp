// Paints the scenes into PNG files and looks for cut texts:
//
//     Screenshots FOLDER [BEGINNING OF A NAME] [SCALE]
#include <QDir>
#include <QScrollArea>
#include <QTemporaryDir>
#include <cstdio>

#include "CutTexts.h"
#include "Design/Appearance.h"
#include "Design/Look.h"
#include "Platform/Preferences.h"
#include "Scene.h"

// Each Scene adds its own address to one shared list while it is constructed, which for the static
// scenes happens before main starts; they must therefore stay where they are. main walks that list
// and builds every matching scene anew for each language, appearance and width. It lets Qt settle
// the layout, saves a PNG and prints cut texts to stderr. The exit code is 0 only if something was
// painted, every picture was saved and no text was cut.
Scene::Scene(const QString& name, Make make, const QList<int>& widths)
    : name(name), make(std::move(make)), widths(widths) {
    all().append(this);
}

QList<const Scene*>& Scene::all() {
    // Created on the first call, because scenes in other files may register before the globals of
    // this one exist.
    static QList<const Scene*> scenes;
    return scenes;
}

namespace {

void settle() {
    // Handling one event can post others, such as layout requests, hence several turns. Deferred
    // deletions are sent explicitly, since processEvents leaves them alone while no event loop
    // runs.
    for (int turn = 0; turn < 5; ++turn) {
        QCoreApplication::sendPostedEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
    }
}

int heightOf(const QWidget& widget, int width) {
    // Pages are shown whole, without a scroll bar.
    if (const auto* page = qobject_cast<const QScrollArea*>(&widget)) return heightOf(*page->widget(), width);
    const int height = widget.hasHeightForWidth() ? widget.heightForWidth(width) : widget.sizeHint().height();
    return std::max(height, widget.minimumHeight());
}

}  // namespace

int main(int argc, char** argv) {
    // The user's own settings stay as they are.
    const QTemporaryDir settings;
    // Both variables must be set before QApplication is constructed, which picks its platform
    // there.
    qputenv("XDG_CONFIG_HOME", settings.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    const QDir folder(arguments.value(1, u"screenshots"_s));
    const double scale = arguments.value(3, u"2"_s).toDouble();
    if (!folder.mkpath(u"."_s)) return 1;

    bool isWhole = true;
    int painted = 0;
    for (const Scene* scene : std::as_const(Scene::all())) {
        if (!scene->name.startsWith(arguments.value(2))) continue;
        for (const auto& language : {u"de"_s, u"en"_s})
            for (const auto appearance : {Appearance::dark, Appearance::light})
                for (const int width : scene->widths) {
                    // Language and look come before make(), because the widgets pick their texts
                    // while they are built.
                    Preferences::appLanguage.set(language);
                    Look::apply();
                    Appearances::choose(appearance);
                    const std::unique_ptr<QWidget> widget(scene->make());
                    widget->resize(width, heightOf(*widget, width));
                    widget->show();
                    settle();
                    // Measured again, since the height may differ once the widget is shown and its
                    // events are handled.
                    widget->resize(width, heightOf(*widget, width));
                    settle();

                    const QString name =
                        QStringList{scene->name, QString::number(width), language, rawValue(appearance)}.join(
                            u'-');
                    // At scale 2 a widget 960 wide gives 1920 pixels; the ratio set next keeps the
                    // painting in widget units.
                    QPixmap picture(widget->size() * scale);
                    picture.setDevicePixelRatio(scale);
                    picture.fill(Qt::transparent);
                    widget->render(&picture);
                    if (!picture.save(folder.filePath(name + u".png"_s))) return 1;
                    ++painted;
                    for (const QString& text : cutTexts(*widget)) {
                        std::fprintf(stderr, "%s: %s\n", qPrintable(name), qPrintable(text));
                        isWhole = false;
                    }
                }
    }
    std::printf("%d pictures\n", painted);
    return isWhole && painted > 0 ? 0 : 1;
}
