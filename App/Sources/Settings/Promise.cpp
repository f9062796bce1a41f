/*
 * Lays out a symbol beside a title and a wrapped explanation, with no control to operate.
 */
#include "Settings/Promise.h"

#include "Design/Boxes.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

Promise::Promise(const QString& title, const QString& explanation) {
    auto* row = rowIn(this, 8);
    // Aligned to the top, so it stays beside the title when the explanation wraps.
    row->addWidget(new SymbolView(16, Symbol::checking, DS::safe), 0, Qt::AlignTop);
    auto* texts = new QVBoxLayout;
    texts->setSpacing(2);
    texts->addWidget(new Label(title, DS::body, DS::safe));
    texts->addWidget(new Label(explanation, DS::caption, DS::textSecondary, Label::Fit::wrapped));
    row->addLayout(texts, 1);
}
