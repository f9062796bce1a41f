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
    // The button is there when the issue is open and can be acknowledged here.
    void display(const Issue& issue, bool canAcknowledge = true);

signals:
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
