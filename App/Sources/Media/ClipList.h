#pragma once

#include <QAbstractListModel>

#include "Browse/BrowseEntry.h"

// The entries as Qt's views and screen readers want them.
class ClipList : public QAbstractListModel {
    Q_OBJECT
public:
    using QAbstractListModel::QAbstractListModel;

    void display(const QList<BrowseEntry>& entries);
    using QAbstractListModel::index;
    QModelIndex index(int row) const { return index(row, 0); }

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;

    static QString size(const BrowseEntry& entry);  // in words, also for a folder

private:
    QList<BrowseEntry> entries;
};
