/*
 * Lays out the tools one below the other, with a line between them. It connects nothing and holds
 * no data: the sections are public, and a subclass feeds them and listens to them.
 */
#include "Drives/DrivesPage.h"

#include "Design/Fmt.h"
#include "Design/Hairline.h"
#include "Design/Label.h"

DrivesPage::DrivesPage()
    : check(new CheckSection),
      third(new ThirdCopySection),
      archive(new ArchiveSection),
      deviceTest(new DeviceTestPanel) {
    widget()->setMaximumWidth(1600);
    sections()->addWidget(check);
    // Each of these brings its line along, above it.
    for (QWidget* section : std::initializer_list<QWidget*>{third, archive}) {
        sections()->addWidget(new Hairline(Qt::Horizontal));
        sections()->addWidget(section);
    }
    sections()->addWidget(new Hairline(Qt::Horizontal));
    // The heading and the panel share a layout of their own, to stand closer together.
    auto* test = new QVBoxLayout;
    test->setSpacing(12);
    test->addWidget(new Label(ui(u"Karten, Leser und Platten testen"_s, u"Test cards, readers and drives"_s),
                              DS::title2));
    test->addWidget(deviceTest);
    sections()->addLayout(test);
}
