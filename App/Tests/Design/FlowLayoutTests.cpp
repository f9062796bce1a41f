/*
 * Puts a flowing row into a column far higher than its contents and checks that the row gets just
 * the height its layout asks for at that width.
 */
#include "Design/FlowLayout.h"

#include <gtest/gtest.h>

#include "Design/Label.h"

// On a page that is higher than what stands on it.
TEST(FlowLayout, TakesNoMoreHeightThanItNeeds) {
    QWidget page;
    auto* column = new QVBoxLayout(&page);
    column->setAlignment(Qt::AlignTop);
    auto* row = new QWidget;
    auto* flow = new FlowLayout(8, 8);
    row->setLayout(flow);
    flow->addWidget(new Label("A004"));
    column->addWidget(row);
    column->addWidget(new Label("below"));
    page.resize(300, 900);
    page.show();
    // Lets pending layout requests run before the heights are read.
    QCoreApplication::processEvents();
    EXPECT_EQ(row->height(), flow->heightForWidth(row->width()));
}
