#pragma once

#include <QAbstractTableModel>
#include <span>

#include "Components/CardVisualState.h"
#include "Design/TableView.h"

using ProjectNames = QMap<QUuid, QString>;  // by the projects' ids

// The cards of the history as rows of a table.
class CardTableModel : public QAbstractTableModel {
    Q_OBJECT
public:
    using StateOf = std::function<CardVisualState(const CardRecord&)>;
    // In the order of table().
    enum Column { status, roll, camera, project, day, clips, size, createdAt, lock };
    static constexpr int columns = lock + 1;
    static QList<TableView::Column> widths();  // those of status and date are up to the texts there

    // One key of the order: the first counts most.
    struct SortKey {
        int column = createdAt;
        bool isAscending = false;
        bool operator==(const SortKey&) const = default;
    };

    explicit CardTableModel(StateOf stateOf) : stateOf(std::move(stateOf)) {}

    static bool isSortable(int column);
    // The cards that match the text, by their places in the list, in order.
    static QList<qsizetype> find(const QList<CardRecord>& cards, const ProjectNames& projects,
                                 const QString& text, const QList<SortKey>& order);

    // Whether the same cards stand in the same rows.
    bool hasRows(const QList<CardRecord>& cards, const QList<qsizetype>& rows) const;
    void display(const QList<CardRecord>& cards, const QList<qsizetype>& rows, const ProjectNames& projects);
    const CardRecord& card(int row) const { return cards.at(rows.at(row)); }
    CardVisualState state(int row) const { return stateOf(card(row)); }

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    // A heading, its column's width, and what stands below it for each card.
    struct Info {
        LText heading;
        TableView::Column width;
        QString (*text)(const CardTableModel& table, const CardRecord& card);
    };
    static std::span<const Info, columns> table();

    const StateOf stateOf;
    QList<CardRecord> cards;
    QList<qsizetype> rows;
    ProjectNames projects;
};
