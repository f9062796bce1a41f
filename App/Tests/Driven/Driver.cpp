// Built together with the program's own main(): the real application in the folder of a test, which uses it
// like a person, by what stands on the screen. The commands come on standard input, one a line, and each is
// answered by a line of JSON:
//
//     texts           everything that can be read now
//     click NAME      a button, a field, a choice, a cell of a table or an entry of an open menu; answers
//                     whether it could be clicked
//     type TEXT       into what has the focus
//     key NAME        "Return"
//     focus           the name of what has the keys, or its kind where it has none
//     close           the window
//     logout          the desktop ends all programs
//     scan            the link in the code that a phone's camera sees
//     opened          the file or address that was last opened in another program
//
// Disk images are its cards and drives. One of 100 GB or more is shown as a portable SSD on USB, since much
// is decided otherwise for images; it takes only the space that is written.
#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDesktopServices>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QScrollArea>
#include <QSocketNotifier>
#include <QTest>
#include <QTextEdit>
#include <cstdio>
#include <iostream>
#include <nlohmann/json.hpp>

#include "Automation/TestProfile.h"
#include "Kit/ShownDisks.h"
#include "Platform/Preferences.h"

namespace {

class Driver : public QObject {
    Q_OBJECT
public:
    Driver() : input(0, QSocketNotifier::Read) {
        for (const auto& scheme : {u"file"_s, u"http"_s})
            QDesktopServices::setUrlHandler(scheme, this, "open");
        connect(&input, &QSocketNotifier::activated, this, [this] {
            std::string line;
            if (!std::getline(std::cin, line)) return input.setEnabled(false);
            const QString text = QString::fromStdString(line);
            std::cout << answer(text.section(u' ', 0, 0), text.section(u' ', 1)).dump() << std::endl;
        });
    }

public slots:
    void open(const QUrl& url) {
        opened = url.isLocalFile() ? url.toLocalFile() : QString::fromLatin1(url.toEncoded());
    }

private:
    // What a person can reach: an open menu, else a dialog, else the settings, else the window.
    static QWidget* front() {
        if (QWidget* popup = QApplication::activePopupWidget()) return popup;
        if (QWidget* dialog = QApplication::activeModalWidget()) return dialog;
        const QWidgetList windows = QApplication::topLevelWidgets();
        for (const auto& name : {u"settings"_s, u"main"_s})
            for (QWidget* window : windows)
                if (window->isVisible() && !window->isMinimized() && window->objectName() == name)
                    return window;
        return nullptr;
    }

    // Those that are in view.
    static QModelIndexList cells(const QAbstractItemView& view) {
        QModelIndexList cells;
        for (int row = 0; view.model() && row < view.model()->rowCount(); ++row)
            for (int column = 0; column < view.model()->columnCount(); ++column) {
                const QModelIndex cell = view.model()->index(row, column);
                if (view.viewport()->rect().intersects(view.visualRect(cell))) cells << cell;
            }
        return cells;
    }

    static QStringList texts() {
        QStringList texts;
        QWidget* window = front();
        if (!window) return texts;
        for (QWidget* widget : window->findChildren<QWidget*>()) {
            if (!widget->isVisible()) continue;
            const auto* label = qobject_cast<QLabel*>(widget);
            const auto* field = qobject_cast<QLineEdit*>(widget);
            const auto* area = qobject_cast<QTextEdit*>(widget);
            texts << (label ? label->text() : widget->accessibleName());
            if (field) texts << field->text();
            if (const auto* view = qobject_cast<QAbstractItemView*>(widget))
                for (const QModelIndex& cell : cells(*view)) texts << cell.data().toString();
            if (area) texts << area->toPlainText();
        }
        texts.removeAll(QString());
        return texts;
    }

    static bool click(const QString& name) {
        QWidget* window = front();
        if (auto* menu = qobject_cast<QMenu*>(window)) {
            for (QAction* action : menu->actions())
                if (action->text() == name && action->isEnabled()) {
                    QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
                    return true;
                }
            return false;
        }
        if (!window) return false;
        for (auto* widget : window->findChildren<QWidget*>()) {
            if (!qobject_cast<QAbstractButton*>(widget) && !qobject_cast<QLineEdit*>(widget) &&
                !qobject_cast<QComboBox*>(widget))
                continue;
            if (!widget->isVisible() || !widget->isEnabled() || widget->accessibleName() != name) continue;
            for (QWidget* parent = widget->parentWidget(); parent; parent = parent->parentWidget())
                if (auto* area = qobject_cast<QScrollArea*>(parent)) area->ensureWidgetVisible(widget);
            // It has to be where one sees it, and nothing may lie over it.
            if (window->childAt(widget->mapTo(window, widget->rect().center())) != widget) continue;
            QTest::mouseClick(widget, Qt::LeftButton);
            return true;
        }
        for (auto* view : window->findChildren<QAbstractItemView*>())
            for (const QModelIndex& cell : view->isVisible() ? cells(*view) : QModelIndexList())
                if (cell.data().toString() == name) {
                    QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, view->visualRect(cell).center());
                    return true;
                }
        return false;
    }

    static QString scan() {
        QWidget* window = front();
        if (!window) return {};
        for (const QWidget* code : window->findChildren<QWidget*>()) {
            const QUrl link = code->property("scannedLink").toUrl();
            if (code->isVisible() && !link.isEmpty()) return QString::fromLatin1(link.toEncoded());
        }
        return {};
    }

    static QString focused(const QWidget* focus) {
        if (!focus) return {};
        const QString name = focus->accessibleName();
        return name.isEmpty() ? QString::fromLatin1(focus->metaObject()->className()) : name;
    }

    nlohmann::json answer(const QString& command, const QString& argument) const {
        if (command == u"texts"_s) return texts().join(u'\n').toStdString();
        if (command == u"click"_s) return click(argument);
        if (command == u"scan"_s) return scan().toStdString();
        if (command == u"opened"_s) return opened.toStdString();
        QWidget* window = front();
        if (command == u"close"_s) return window && (window->close() || window->isMinimized());
        if (command == u"logout"_s) {
            QCoreApplication::quit();
            return true;
        }
        QWidget* focus = QApplication::focusWidget();
        if (command == u"focus"_s) return focused(focus).toStdString();
        if (!window) return false;
        if (!window->isActiveWindow()) {
            window->activateWindow();  // as the desktop does when a dialog closes
            return false;              // it has the keys a moment later
        }
        if (!focus) focus = window;
        if (command == u"type"_s) QTest::keyClicks(focus, argument);
        if (command == u"key"_s) QTest::keySequence(focus, QKeySequence(argument));
        return true;
    }

    QSocketNotifier input;
    QString opened;
};

class PortableDisks : public ShownDisks {
    std::optional<DiskInfo> show(DiskInfo disk) override {
        constexpr quint64 smallest = 100'000'000'000;
        if (disk.size < smallest / 2) return disk;  // asking about its whole disk takes time
        const auto whole = disk.name == disk.wholeDisk ? disk : LinuxDisks::describe(disk.wholeDisk);
        if (!whole || !whole->imagePath || whole->size < smallest) return disk;
        return asDevice(disk, u"Portable SSD"_s, false);
    }
};

void drive() {
    Disks::use(std::make_shared<PortableDisks>());
    TestProfile::setDirectory(qEnvironmentVariable("TEST_FOLDER"));
    TestProfile::prepareStorage();
    if (!qEnvironmentVariableIsSet("TEST_NEWCOMER")) Preferences::onboardingDone.set(true);
    new Driver;
}

}  // namespace

Q_COREAPP_STARTUP_FUNCTION(drive)

#include "Driver.moc"
