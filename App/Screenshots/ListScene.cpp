// Qt's own widgets in our style: a table and a menu bar.
#include <QHeaderView>
#include <QMainWindow>
#include <QMenuBar>
#include <QTableWidget>

#include "Design/Fmt.h"
#include "Scene.h"

namespace {

// Builds a main window with two menus and a 4 × 3 table of made-up cells, and registers it as one
// scene, 500 wide.
QWidget* table() {
    auto* window = new QMainWindow;
    window->menuBar()->addMenu(ui(u"Kopieren"_s, u"Copy"_s));
    window->menuBar()->addMenu(ui(u"Hilfe"_s, u"Help"_s));
    auto* table = new QTableWidget(4, 3);
    table->setHorizontalHeaderLabels({ui(u"Karte"_s, u"Card"_s), u"Clips"_s, ui(u"Größe"_s, u"Size"_s)});
    table->verticalHeader()->hide();
    table->setShowGrid(false);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    // Cells are numbered by row plus column, so texts repeat: row 1, column 2 and row 3, column 0
    // both read "A003". The table owns its items.
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 3; ++column)
            table->setItem(row, column, new QTableWidgetItem(u"A00%1"_s.arg(row + column)));
    table->selectRow(1);
    window->setCentralWidget(table);
    window->setMinimumHeight(220);
    return window;
}

const Scene scene(u"kit-table"_s, table, {500});

}  // namespace
