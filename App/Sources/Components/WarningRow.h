#pragma once

#include <QWidget>

#include "Support/Issue.h"

class Button;
class QVBoxLayout;
class Label;
class SymbolView;

// One issue, with its acknowledgement.
class WarningRow : public QWidget {
    Q_OBJECT
public:
    WarningRow();
    void display(const Issue& issue);

signals:
    // The button is there when the issue is open and somebody listens.
    void acknowledged(const QUuid& issue);

private:
    QUuid id;
    QVBoxLayout* signs;
    QVBoxLayout* texts;
    SymbolView* symbol;
    Label* message;
    Label* path;
    Label* acknowledgement;
    Button* button;
};
