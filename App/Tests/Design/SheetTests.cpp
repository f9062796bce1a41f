#include "Design/Sheet.h"

#include <gtest/gtest.h>

#include <QLineEdit>

TEST(Sheet, GivesTheFocusToAFieldElseToTheProminentButton) {
    // On some desktops, Return presses the button that has the focus: it must not be one that ends a copy.
    Sheet question(u"Quit?"_s, nullptr);
    question.setAttribute(Qt::WA_DeleteOnClose, false);
    question.addButton(u"Quit anyway"_s, Button::Kind::plain, [] {});
    const Button* keep = question.addButton(u"Keep running"_s, Button::Kind::prominent, [] {});
    question.open();
    EXPECT_EQ(question.focusWidget(), keep);

    Sheet form(u"New project"_s, nullptr);
    form.setAttribute(Qt::WA_DeleteOnClose, false);
    auto* name = new QLineEdit;
    form.content()->addWidget(name);
    form.addButton(u"Create"_s, Button::Kind::prominent, [] {});
    form.open();
    EXPECT_EQ(form.focusWidget(), name);
}
