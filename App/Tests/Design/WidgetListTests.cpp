/*
 * Shows a list of rows as fields, then displays a changed list and checks that the field of a row
 * that stays is kept, with its typed text and its focus. Rows are recognised by their id, while
 * their text and place may change.
 */
#include "Design/WidgetList.h"

#include <gtest/gtest.h>

#include <QLineEdit>

namespace {

struct Row {
    int id;
    QString text;
};

class Field : public QLineEdit {
public:
    // Only the placeholder shows the row, so the text remains free for what the user types.
    void display(const Row& row) { setPlaceholderText(row.text); }
};

QStringList shownIn(const QLayout& layout) {
    QStringList texts;
    for (int index = 0; index < layout.count(); ++index)
        texts += static_cast<Field*>(layout.itemAt(index)->widget())->placeholderText();
    return texts;
}

}  // namespace

TEST(WidgetList, KeepsWhatTheUserTypesWhenTheListChanges) {
    QWidget window;
    auto* column = new QVBoxLayout(&window);
    WidgetList<Field, Row> fields(column);
    fields.display({{1, u"A"_s}, {2, u"B"_s}, {3, u"C"_s}});
    window.show();
    QApplication::processEvents();
    Field* second = fields.find(2);
    second->setText(u"München"_s);
    second->setFocus();

    // Row 1 goes, row 4 is new, and row 2 moves to the end with another text, all in one call.
    fields.display({{4, u"D"_s}, {3, u"C"_s}, {2, u"B 2"_s}});
    QApplication::processEvents();
    EXPECT_EQ(shownIn(*column), QStringList({u"D"_s, u"C"_s, u"B 2"_s}));
    EXPECT_EQ(fields.find(2), second);
    EXPECT_EQ(second->text(), u"München"_s);
    EXPECT_TRUE(second->hasFocus() && second->isVisible() && fields.find(4)->isVisible());
    EXPECT_FALSE(fields.find(1));
    EXPECT_LT(fields.find(4)->y(), second->y());
    QStringList read;
    // findChildren goes by the order of the child widgets and not by the layout, so the list has
    // to keep both in step.
    for (const auto* field : window.findChildren<Field*>())
        if (field->isVisible()) read << field->placeholderText();
    EXPECT_EQ(read, shownIn(*column)) << "what a screen reader goes by";
}
