#include "Window/ScrollPage.h"

ScrollPage::ScrollPage() {
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    auto* content = new QWidget;
    content->setMaximumWidth(2400);
    // What is left stays below the sections. An alignment would do the same, but give wrapped texts too
    // little.
    whole = new QVBoxLayout(content);
    whole->setContentsMargins(0, 0, 0, 0);
    column = new QVBoxLayout;
    column->setContentsMargins(24, 24, 24, 24);
    column->setSpacing(24);
    whole->addLayout(column);
    whole->addStretch(1);
    setWidget(content);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    content->setAutoFillBackground(false);
}

void ScrollPage::setRoomBelow(int height) {
    whole->setContentsMargins(0, 0, 0, height);
}
