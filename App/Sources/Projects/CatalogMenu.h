#pragma once

#include "Design/Button.h"
#include "Projects/Catalog.h"

// A menu of the catalogue, with a submenu for each maker.
//
//     auto* menu = new QMenu(this);
//     addMakers(menu, Catalog::makers(), [](const Maker& maker) { return … }, [](const QString& value) { …
//     });
using CatalogItems = std::function<QList<Catalog::Choice>(const Catalog::Maker&)>;
void addMakers(QMenu* menu, const QList<Catalog::Maker>& makers, const CatalogItems& items,
               const std::function<void(const QString& value)>& choose);
QList<Catalog::Choice> cameraModels(const Catalog::Maker& maker);

// Chooses one of the values that clips can have, or any. It looks like the fields beside it, whose choices
// stand in one list.
class CatalogMenu : public Button {
    Q_OBJECT
public:
    explicit CatalogMenu(const CatalogItems& items);
    void display(const QString& value);

signals:
    void chosen(const QString& value);  // empty for any

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void open();

    CatalogItems items;
};
