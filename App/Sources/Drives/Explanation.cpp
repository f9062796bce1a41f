#include "Drives/Explanation.h"

#include "Design/Boxes.h"
#include "Design/Label.h"

Explanation::Explanation(const QStringList& paragraphs) {
    // Only a row asks for the height at the width that its parts will have.
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    auto* texts = new QWidget;
    texts->setMaximumWidth(700);
    row->addWidget(texts, 1);
    row->addStretch();
    auto* column = columnIn(texts, 4);
    for (const QString& paragraph : paragraphs)
        column->addWidget(new Label(paragraph, DS::body, DS::textSecondary, Label::Fit::wrapped));
}
