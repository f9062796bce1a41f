#pragma once

#include <QPushButton>

#include "Design/ListBox.h"
#include "Design/Symbol.h"
#include "Model/BrowseSource.h"
#include "Window/ScrollPage.h"

class Button;
class Label;
class Spinner;
class SymbolView;

struct SourceRowContent {
    QString id;  // where it is mounted
    QString name;
    QString details;
    Symbol symbol;
    DS::Color color;
    bool isOpen = false;
    bool isEjecting = false;
    bool operator==(const SourceRowContent&) const = default;
};

struct SourceListContent {
    QList<SourceRowContent> cards;
    QList<SourceRowContent> drives;
    bool operator==(const SourceListContent&) const = default;
};
SourceListContent sourceList(const QList<BrowseSource>& sources, const std::optional<BrowseSource>& open,
                             const QSet<QString>& ejecting);

// A card or drive. All of it is one button, besides the one that ejects it.
class SourceRow : public QPushButton {
    Q_OBJECT
public:
    SourceRow();
    void display(const SourceRowContent& content);

    QSize sizeHint() const override { return layout()->totalSizeHint(); }
    QSize minimumSizeHint() const override { return layout()->totalMinimumSize(); }

signals:
    void ejectRequested();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool isOpen = false;
    SymbolView* symbol;
    Label* name;
    Label* details;
    Button* eject;
    Spinner* spinner;
};

// What can be looked at. It scrolls: a film set has more drives than a small screen has room for.
class SourceList : public ScrollPage {
    Q_OBJECT
public:
    SourceList();
    static constexpr int width = 200;

    void display(const SourceListContent& content);

signals:
    void chosen(const QString& mountPath);
    void ejectRequested(const QString& mountPath);

private:
    using Rows = ListBox<SourceRow, SourceRowContent>;
    Rows* addSection(const QString& title, Label* placeholder);

    Label* noCard;
    Label* noDrive;
    Rows* cards;
    Rows* drives;
};
