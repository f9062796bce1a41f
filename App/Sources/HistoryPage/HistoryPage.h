#pragma once

#include "HistoryPage/CardTable.h"
#include "HistoryPage/FootageSearch.h"
#include "HistoryPage/RecordInspector.h"

class QSplitter;
class QStackedWidget;
class SearchField;
class Segments;

// All cards of all projects with the details of the chosen one, or all clips with the drives that hold them.
// Both are searched with the same words.
class HistoryPage : public QWidget {
    Q_OBJECT
public:
    enum Mode { showsCards, showsClips };
    HistoryPage(CardTableModel::StateOf stateOf, qint64 mode);

    Mode mode() const;
    QString search() const;
    void setSearch(const QString& text);
    void choose(Mode mode);

    CardTable* const cards;
    RecordInspector* const inspector;
    FootageSearch* const footage;

signals:
    void modeChosen(int mode);
    void changed();  // what is searched, or where

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void showMode();

    QSplitter* panes;
    bool isShared = true;  // until somebody moves the edge between the cards and the details
    Segments* modes;
    SearchField* field;
    QStackedWidget* stack;
};
