#include "Window/ScrollPage.h"

ScrollPage::ScrollPage() {
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    auto* content = new QWidget;
    content->setMaximumWidth(2400);
    column = new QVBoxLayout(content);
    column->setContentsMargins(24, 24, 24, 24);
    column->setSpacing(24);
    column->setAlignment(Qt::AlignTop);
    setWidget(content);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    content->setAutoFillBackground(false);
}
