#pragma once

#include "Components/FormSection.h"
#include "Design/ListBox.h"

class Button;
class SymbolView;

// A camera model, and whether somebody has tried that the card lock works with it.
struct LockModel {
    QString id;  // its name
    bool isTested = false;
    bool operator==(const LockModel&) const = default;
};

class LockModelRow : public QWidget {
    Q_OBJECT
public:
    LockModelRow();
    void display(const LockModel& model);

signals:
    void testRequested();
    void resetRequested();

private:
    Label* name;
    SymbolView* sign;
    Label* state;
    Button* reset;
    Button* test;
};

// The camera models that the user knows, each with the way to note that it was tried.
class LockModelsList : public FormSection {
    Q_OBJECT
public:
    LockModelsList();
    void display(const QStringList& models, const QStringList& tested);

signals:
    void tested(const QString& model, bool isTested);

private:
    LockModelRow* makeRow(const QString& model);
    void openTest(const QString& model);

    ListBox<LockModelRow, LockModel>* rows;
    Label* none;
};
