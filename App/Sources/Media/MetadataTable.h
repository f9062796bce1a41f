/*
 * Declares the table's content as plain comparable values and the widget that shows it.
 * metadataTable() makes the content out of a clip's metadata and its entry, and
 * MetadataTable::display() takes it as it is, so what is left out or reworded is decided before
 * any widget is touched.
 */
#pragma once

#include <QWidget>

#include "Browse/BrowseEntry.h"
#include "Cards/ClipMetadata.h"
#include "Components/NoticeLine.h"
#include "Design/ListBox.h"

// Both texts are ready to be shown, with unit and in the language of the interface.
struct MetadataRow {
    QString id;  // its label
    QString value;
    bool operator==(const MetadataRow&) const = default;
};
struct MetadataSection {
    QString id;  // its title
    QList<MetadataRow> rows;
    bool operator==(const MetadataSection&) const = default;
};

// The notice and the sections can both be filled.
struct MetadataTableContent {
    Notice problem;
    QList<MetadataSection> sections;  // only what the clip tells
    bool operator==(const MetadataTableContent&) const = default;
};
MetadataTableContent metadataTable(const ClipMetadata& meta, const BrowseEntry& entry);

class MetadataTable : public QWidget {
    Q_OBJECT
public:
    MetadataTable();
    void display(const MetadataTableContent& content);

    static std::optional<QString> fps(double rate);  // none for what is no number

private:
    // Declared here and defined beside the table's code, so nobody else can depend on them.
    class Row;
    class Section;
    NoticeLine* problem;
    ListBox<Section, MetadataSection>* sections;
};
