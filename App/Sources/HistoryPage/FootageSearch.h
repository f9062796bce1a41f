#pragma once

#include <QWidget>

#include "HistoryPage/FootageTable.h"

class Button;
class Label;
class QCheckBox;
class Spinner;

// What was found, and how the search goes on.
struct FootageContent {
    QList<FootageIndex::Hit> hits;
    ProjectNames projects;
    bool isSearching = false;
    bool hasAnswer = true;  // else nobody knows yet
};

// Tells on which drives a clip lies.
class FootageSearch : public QWidget {
    Q_OBJECT
public:
    FootageSearch();
    void display(const FootageContent& content);
    bool onlyClips() const;
    void startOver();

    FootageTable* const table;

signals:
    void changed();  // what is searched
    void saveRequested();

private:
    QCheckBox* clips;
    Spinner* spinner;
    Label* count;
    Button* save;
};
