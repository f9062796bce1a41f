/*
 * Checks that a value set from outside does not replace what somebody is typing, and that it
 * returns once the field loses the focus.
 */
#include "Design/TextField.h"

#include <gtest/gtest.h>

#include <QVBoxLayout>

TEST(TextField, KeepsWhatIsTypedUntilItIsLeft) {
    QWidget window;
    auto* column = new QVBoxLayout(&window);
    auto *field = new TextField, *next = new TextField;
    column->addWidget(field);
    column->addWidget(next);
    window.show();
    field->setFocus();
    QApplication::processEvents();

    field->display("Export");
    EXPECT_EQ(field->text(), "Export");
    // Now the text differs from the displayed value while the field has the focus.
    field->insert("; ");  // as if it was typed
    field->display("Export");
    EXPECT_EQ(field->text(), "Export; ");
    next->setFocus();
    EXPECT_EQ(field->text(), "Export");
}
