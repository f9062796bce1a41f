/*
 * Builds windows with hidden, disabled, scrolled and floating widgets and checks where the Tab key
 * leads. TabOrder::of gives the widgets that can be reached, in the order of the layout, and
 * TabOrder::move goes one step through them, starting over at the end.
 */
#include "Design/TabOrder.h"

#include <gtest/gtest.h>

#include <QButtonGroup>
#include <QLineEdit>
#include <QMainWindow>
#include <QPushButton>
#include <QScrollArea>
#include <QStackedWidget>

TEST(TabOrder, FollowsWhatIsSeen) {
    class Window : public QMainWindow {
    public:
        // Qt calls this for Tab and for Shift+Tab, so overriding it is how a window puts its own
        // order in force.
        bool focusNextPrevChild(bool next) override { return TabOrder::move(*this, next); }
    } window;
    auto* page = new QScrollArea;
    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    // The last field is created before the first, so the order of creation cannot pass for the
    // right one.
    QLineEdit *last = new QLineEdit, *first = new QLineEdit, *off = new QLineEdit, *hidden = new QLineEdit;
    for (QLineEdit* field : {first, off, hidden, last}) column->addWidget(field);
    // The gap goes in before the last field and is ten times the height of the window, so that
    // field starts out of sight and must be listed all the same.
    column->insertSpacing(3, 2000);
    off->setEnabled(false);
    hidden->hide();
    page->setWidget(content);
    window.setCentralWidget(page);
    window.resize(300, 200);
    window.show();
    QApplication::processEvents();

    EXPECT_EQ(TabOrder::of(window), (QList<QWidget*>{first, last}));
    first->setFocus();
    window.focusNextPrevChild(true);
    EXPECT_TRUE(last->hasFocus());
    EXPECT_FALSE(last->visibleRegion().isEmpty());  // the page scrolls to it
    // From the last field the focus goes round to the first, and the step back below goes round
    // the other way.
    window.focusNextPrevChild(true);
    EXPECT_TRUE(first->hasFocus());
    window.focusNextPrevChild(false);
    EXPECT_TRUE(last->hasFocus());
}

TEST(TabOrder, ReachesWhatFloatsOverThePagesAndTheChosenOfSeveralButtons) {
    QWidget window;
    auto* column = new QVBoxLayout(&window);
    QPushButton *first = new QPushButton, *chosen = new QPushButton, *floating = new QPushButton;
    // A button group is exclusive by default, so its buttons act as one choice and Tab stops only
    // at the checked one.
    QButtonGroup group;
    for (QPushButton* button : {first, chosen}) {
        button->setCheckable(true);
        group.addButton(button);
        column->addWidget(button);
    }
    chosen->setChecked(true);
    auto* pages = new QStackedWidget;
    auto* field = new QLineEdit;
    for (QWidget* page : {static_cast<QWidget*>(field), new QWidget}) pages->addWidget(page);
    // It becomes a child of the stack without being one of its pages, so it does not go away with
    // a page.
    floating->setParent(pages);
    column->addWidget(pages);
    window.show();
    EXPECT_EQ(TabOrder::of(window), (QList<QWidget*>{chosen, field, floating}));
}

// The button that started a card goes when the copy begins.
TEST(TabOrder, GoesOnBesideWhatIsGone) {
    QWidget window;
    auto* column = new QVBoxLayout(&window);
    QList<QPushButton*> buttons;
    for (int card = 0; card < 2; ++card) {
        auto* row = new QWidget;
        auto* inRow = new QHBoxLayout(row);
        for (int number = 0; number < 2; ++number) inRow->addWidget(buttons.emplaceBack(new QPushButton));
        column->addWidget(row);
    }
    window.show();
    // Each row has two buttons, so this is the right one of the second row, and buttons[2] is its
    // neighbour there. Starting over from the top would lead to buttons[0].
    buttons[3]->setFocus();
    buttons[3]->hide();
    TabOrder::move(window, true);
    EXPECT_EQ(window.focusWidget(), buttons[2]);
}
