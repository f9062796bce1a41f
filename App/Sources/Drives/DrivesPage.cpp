#include "Drives/DrivesPage.h"

#include "Design/Hairline.h"

DrivesPage::DrivesPage() : check(new CheckSection), third(new ThirdCopySection), archive(new ArchiveSection) {
    widget()->setMaximumWidth(1600);
    sections()->addWidget(check);
    for (QWidget* section : std::initializer_list<QWidget*>{third, archive}) {
        sections()->addWidget(new Hairline(Qt::Horizontal));
        sections()->addWidget(section);
    }
}
