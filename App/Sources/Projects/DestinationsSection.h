#pragma once

#include "Design/ListBox.h"
#include "Projects/EditorSection.h"
#include "Projects/ValuePicker.h"

class Button;
class Label;
class SymbolView;
class TextField;

// One backup drive of the project.
struct DestinationContent {
    QString id;  // its volume's UUID
    QString name;
    bool isConnected = false;
    QString space;
    QString location;  // where it is stored
    bool untrusted = false;
};

// What the section shows of the drives.
struct DestinationsContent {
    struct Offer {
        VolumeInfo volume;
        QString text;
    };

    DestinationMode mode = DestinationMode::connected;
    QString explanation;
    Notice automaticsOff;
    QList<DestinationContent> drives;
    QList<Offer> offers;  // connected drives that can be added
    QString needsTwo;
};
DestinationsContent destinationsContent(const ProjectEditorState& state);

class DestinationRow : public QWidget {
    Q_OBJECT
public:
    DestinationRow();
    void display(const DestinationContent& drive);

signals:
    void locationEdited(const QString& location);
    void removeRequested();

private:
    SymbolView* symbol;
    Label* name;
    Label* space;
    TextField* location;
    Label* untrusted;
};

// How the project finds its backup drives, and which ones it has.
class DestinationsSection : public EditorSection {
    Q_OBJECT
public:
    DestinationsSection();
    void display(const ProjectEditorState& state) override;

private:
    DestinationRow* makeRow(const QString& id);
    void openOffers();

    QList<DestinationsContent::Offer> offers;
    ValuePicker<DestinationMode>* mode;
    Label* explanation;
    NoticeLine* automaticsOff;
    ListBox<DestinationRow, DestinationContent>* drives;
    Button* add;
    Label* needsTwo;
};
