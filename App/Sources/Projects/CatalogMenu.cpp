/*
 * Builds menus of catalogue values grouped by maker, and a button that opens such a menu. A click
 * runs open(), which fills a new QMenu through addMakers() and emits chosen() with the picked
 * value. open() leaves the button's text alone; that text is set in display().
 */
#include "Projects/CatalogMenu.h"

#include <QMenu>
#include <QStylePainter>

#include "Design/ButtonStyle.h"
#include "Design/Fmt.h"

void addMakers(QMenu* menu, const QList<Catalog::Maker>& makers, const CatalogItems& items,
               const std::function<void(const QString& value)>& choose) {
    for (const Catalog::Maker& maker : makers) {
        QMenu* choices = menu->addMenu(maker.name);
        // The action keeps copies of the callback and the value, because it fires long after this
        // loop's list is gone.
        for (const Catalog::Choice& choice : items(maker))
            choices->addAction(choice.label, menu, [choose, value = choice.value] { choose(value); });
    }
}

QList<Catalog::Choice> cameraModels(const Catalog::Maker& maker) {
    return {maker.cameras.begin(), maker.cameras.end()};
}

CatalogMenu::CatalogMenu(const CatalogItems& items) : items(items) {
    setOpensMenu();
    connect(this, &QPushButton::clicked, this, &CatalogMenu::open);
}

void CatalogMenu::display(const QString& value) {
    // Read before Button::display() and put back after it, so that a screen reader hears the row's
    // label as the name and the value as the description.
    const QString name = accessibleName();  // of the row
    Button::display(value.isEmpty() ? ui(u"egal"_s, u"any"_s) : value);
    setAccessibleName(name);
    setAccessibleDescription(text());
}

void CatalogMenu::paintEvent(QPaintEvent*) {
    QStylePainter painter(this);
    QStyleOptionComboBox field;
    field.initFrom(this);
    painter.setPen(palette().color(QPalette::Text));
    painter.drawComplexControl(QStyle::CC_ComboBox, field);
    const QRect room =
        style()->subControlRect(QStyle::CC_ComboBox, &field, QStyle::SC_ComboBoxEditField, this);
    // Shortened in the middle, so both the start and the end of a long value stay readable.
    field.currentText =
        fontMetrics().elidedText(ButtonStyle::plain(text()), Qt::ElideMiddle, room.width() - 2);
    painter.drawControl(QStyle::CE_ComboBoxLabel, field);
}

void CatalogMenu::open() {
    auto* menu = new QMenu(this);
    menu->addAction(ui(u"egal"_s, u"any"_s), this, [this] { emit chosen({}); });
    menu->addSeparator();
    addMakers(menu, Catalog::videoMakers(), items, [this](const QString& value) { emit chosen(value); });
    popUp(menu);
}
