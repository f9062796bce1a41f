#pragma once

#include "Design/TableView.h"
#include "HistoryPage/CardTableModel.h"

// Every card of the history, searched and sorted.
class CardTable : public TableView {
    Q_OBJECT
public:
    explicit CardTable(CardTableModel::StateOf stateOf);

    void display(const QList<CardRecord>& cards, const ProjectNames& projects, const QString& search);
    const std::optional<QUuid>& chosenCard() const { return card; }  // also while the search hides it
    void startOver();  // nothing is chosen, and the newest card comes first

signals:
    void cardChosen();

private:
    void sortBy(int column);
    void draw();
    void showOrder();

    CardTableModel cardModel;
    std::optional<QUuid> card;
    QList<CardRecord> cards;
    ProjectNames projects;
    QString search;
    QList<CardTableModel::SortKey> order{{}};
};
