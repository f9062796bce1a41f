#include "Design/UiTexts.h"

#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QMetaProperty>
#include <mutex>

#include "Design/Help.h"
#include "Design/Redraw.h"

namespace {

// Qt's texts share their memory when they are copied. So a widget that shows a text is recognised by the
// address of its letters: two texts may be worded alike in one language, and not in the other.
using Both = std::pair<QString, QString>;  // German and English
auto& lock = *new std::mutex;              // guards what follows
auto& given = *new QHash<Both, QString>;
qsizetype most = 4096;

// Texts with values in them are made all the time. Those that nobody shows any more are forgotten.
void forgetUnused() {
    given.removeIf([](const auto& text) { return text.value().isDetached(); });
    most = std::max<qsizetype>(4096, 2 * given.size());
}

class Translator {
public:
    explicit Translator(const QHash<Both, QString>& old) {
        for (auto text = old.cbegin(); text != old.cend(); ++text)
            known[text.value().constData()] = {text.key().first, text.key().second};
    }

    void translate(QWidget& widget) const {
        if (const auto help = translated(widget.accessibleDescription())) {
            if (widget.toolTip().isEmpty())
                widget.setAccessibleDescription(*help);
            else
                setHelp(&widget, *help);
        }
        translateProperties(widget);
        for (QAction* action : widget.actions()) translateProperties(*action);
        if (auto* box = qobject_cast<QComboBox*>(&widget)) translateChoices(*box);
        for (auto* redraw : widget.findChildren<Redraw*>(Qt::FindDirectChildrenOnly)) redraw->request();
        widget.updateGeometry();
        widget.update();
    }

private:
    std::optional<QString> translated(const QString& text) const {
        const auto both = known.constFind(text.constData());
        return both == known.cend() ? std::nullopt : std::optional(UiTexts::shown(*both));
    }

    void translateProperties(QObject& object) const {
        const QMetaObject& type = *object.metaObject();
        for (int index = 0; index < type.propertyCount(); ++index) {
            const QMetaProperty property = type.property(index);
            if (!property.isWritable() || property.isUser()) continue;  // what the user types stays
            if (property.typeId() == QMetaType::QString) {
                if (const auto text = translated(property.read(&object).toString()))
                    property.write(&object, *text);
            } else if (property.typeId() == QMetaType::QStringList) {
                const QStringList shown = property.read(&object).toStringList();
                QStringList texts;
                for (const QString& text : shown) texts << translated(text).value_or(text);
                if (texts != shown) property.write(&object, texts);
            }
        }
    }

    void translateChoices(QComboBox& box) const {
        const QSignalBlocker quiet(box);
        for (int index = 0; index < box.count(); ++index)
            for (const int role : {Qt::DisplayRole, Qt::ToolTipRole})
                if (const auto text = translated(box.itemData(index, role).toString()))
                    box.setItemData(index, *text, role);
    }

    QHash<const QChar*, LText> known;
};

}  // namespace

QString UiTexts::shown(const LText& text) {
    const QString current = text.current();
    if (current.isEmpty()) return current;
    const std::lock_guard guard(lock);
    if (given.size() >= most) forgetUnused();
    QString& shown = given[{text.de, text.en}];
    if (shown != current) shown = QString(current.constData(), current.size());  // with letters of its own
    return shown;
}

void UiTexts::translate() {
    QHash<Both, QString> old;  // keeps the letters alive meanwhile
    {
        const std::lock_guard guard(lock);
        old.swap(given);
    }
    const Translator translator(old);
    for (QWidget* widget : QApplication::allWidgets()) translator.translate(*widget);
    for (QWidget* window : QApplication::topLevelWidgets())
        window->unsetLocale();  // they all take the new one
}
