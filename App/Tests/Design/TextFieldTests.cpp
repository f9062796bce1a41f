#include "Design/TextField.h"

#include <gtest/gtest.h>

#include <QVBoxLayout>

namespace {

// What the field shows after a key, when the stored text is another one than the typed.
void type(TextField& field, const QString& text) {
    field.selectAll();
    field.insert(text);
    emit field.textEdited(text);
}

}  // namespace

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
    type(*field, "Export; ");
    field->display("Export");
    EXPECT_EQ(field->text(), "Export; ");
    next->setFocus();
    EXPECT_EQ(field->text(), "Export");
}
