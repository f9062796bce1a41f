#include "Window/ScrollPage.h"

ScrollPage::ScrollPage() {
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    auto* content = new QWidget;
    content->setMaximumWidth(2400);
    auto* page = new QVBoxLayout(content);
    page->setContentsMargins(24, 24, 24, 24);
    page->setSpacing(0);
    column = new QVBoxLayout;
    column->setSpacing(24);
    page->addLayout(column);
    page->addStretch(1);  // an alignment would take too little room for texts that break
    setWidget(content);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    content->setAutoFillBackground(false);
}
