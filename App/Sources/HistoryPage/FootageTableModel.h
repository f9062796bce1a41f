#pragma once

#include <QAbstractTableModel>

#include "Design/Symbol.h"
#include "History/FootageIndex.h"
#include "HistoryPage/CardTableModel.h"

// One drive on which a clip lies, as the table shows it.
struct ClipPlace {
    QString text;
    DS::Color dot;
    DS::Color color = DS::textPrimary;
    QString help;
    bool operator==(const ClipPlace&) const = default;
};
QList<ClipPlace> clipPlaces(const FootageIndex::Hit& clip);  // says so when there is none
ClipPlace inShort(const QList<ClipPlace>& places);           // how many, and what is to know of each

// The file to show of a clip: one that is there, of a copy that counts if possible.
std::optional<QString> fileToShow(const FootageIndex::Hit& clip);

// Clips with the drives that hold them, as rows of a table.
class FootageTableModel : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Column { clip, roll, camera, day, project, size, places };  // in the order of table()
    static constexpr int columns = places + 1;
    static QList<TableView::Column> widths();

    void display(const QList<FootageIndex::Hit>& hits, const ProjectNames& projects);
    const FootageIndex::Hit& hit(int row) const { return hits.at(row); }

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    // A heading, its column's width, and what stands below it for each clip.
    struct Info {
        LText heading;
        TableView::Column width;
        QString (*text)(const FootageTableModel& table, const FootageIndex::Hit& hit);
    };
    static std::span<const Info, columns> table();

    QList<FootageIndex::Hit> hits;
    ProjectNames projects;
};
