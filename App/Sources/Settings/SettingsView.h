#pragma once

#include <functional>

#include "Components/NoticeLine.h"
#include "Design/ListBox.h"
#include "Design/TabOrder.h"
#include "Support/Issue.h"

class QButtonGroup;
class QStackedWidget;

// A page of the settings window. It is made when it is first chosen.
struct SettingsTab {
    LText title;
    Symbol symbol;
    std::function<QWidget*()> make;
};

// The settings window. Its pages store every change at once; what could not be written is shown below them.
class SettingsView : public QWidget {
    Q_OBJECT
public:
    explicit SettingsView(const QList<SettingsTab>& tabs);

    void select(int tab);
    void display(const QList<Issue>& notSaved);

protected:
    bool focusNextPrevChild(bool next) override { return TabOrder::move(*this, next); }
    void keyPressEvent(QKeyEvent* event) override {
        if (!TabOrder::press(*this, *event)) QWidget::keyPressEvent(event);
    }

private:
    const QList<SettingsTab> table;
    QMap<int, QWidget*> opened;
    QButtonGroup* buttons;
    QStackedWidget* stack;
    ListBox<NoticeLine, Notice>* problems;
};
