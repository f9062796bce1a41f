#pragma once

#include "Design/TableView.h"
#include "HistoryPage/FootageTableModel.h"

// The clips that were found, and the drives that hold them.
class FootageTable : public TableView {
    Q_OBJECT
public:
    FootageTable();
    void display(const QList<FootageIndex::Hit>& hits, const ProjectNames& projects);

signals:
    void filesRequested(const QStringList& files);  // to be shown in the file manager

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    QList<FootageIndex::Hit> chosenHits() const;

    FootageTableModel clips;
    QList<FootageIndex::Hit> shown;
    ProjectNames projects;
};
