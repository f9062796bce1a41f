/*
 * Lays out the sheet for a newer version: icon and versions at the top, the notes in a scrolling
 * box, the actions below. The constructor builds the frame, and display() fills it as often as the
 * offer changes. The notes are the one part that is rebuilt, and only when their lines differ.
 */
#include "Updates/UpdateSheet.h"

#include <QScrollArea>
#include <QSvgRenderer>

#include "Design/Card.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Support/Program.h"

namespace {

constexpr int sheetWidth = 520, iconSide = 64;
// 520 less 24 on each side leaves 472, the width for which displayNotes() works out the height of
// the text.
constexpr int notesWidth = sheetWidth - 2 * 24;
constexpr int leastNotes = 120, mostNotes = 260;  // pixels in height

// Renders the vector image at the size of the widget with each paint, so no scaled bitmap is
// involved.
class ProgramIcon : public QWidget {
public:
    ProgramIcon() { setFixedSize(iconSide, iconSide); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        QSvgRenderer(u":/vasterline.svg"_s).render(&painter, rect());
    }
};

}  // namespace

UpdateSheet::UpdateSheet(QWidget* window)
    : Sheet(ui(u"Software-Update verfügbar"_s, u"Software Update Available"_s), window),
      actions(new UpdateActions),
      versions(new Label(DS::body, DS::textSecondary, Label::Fit::wrapped)),
      date(new Label(DS::caption, DS::textTertiary, Label::Fit::wrapped)),
      notes(new QScrollArea) {
    setFixedWidth(sheetWidth);
    setPicture(new ProgramIcon);
    heading()->addWidget(versions);
    heading()->addWidget(date);

    content()->addWidget(new Label(ui(u"Was ist neu"_s, u"What’s new"_s), DS::label));
    // The notes follow the width of the view. As there is no horizontal bar, their lines have to
    // wrap.
    notes->setWidgetResizable(true);
    notes->setFrameShape(QFrame::NoFrame);
    notes->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    notes->viewport()->setAutoFillBackground(false);
    auto* box = new Card({.fill = DS::bgInset, .line = DS::bgInset, .radius = 8});
    auto* inBox = new QVBoxLayout(box);
    inBox->setContentsMargins(0, 0, 0, 0);
    inBox->addWidget(notes);
    content()->addWidget(box);
    content()->addWidget(new Label(
        ui(u"Laufende Kopien sind nicht betroffen. Installiert wird erst, wenn nichts mehr kopiert."_s,
           u"Running copies are not affected. It installs only when nothing is copying."_s),
        DS::caption, DS::textTertiary, Label::Fit::wrapped));

    auto* later = new Button(ui(u"Später"_s, u"Later"_s));
    connect(later, &QPushButton::clicked, this, &UpdateSheet::dismissed);
    auto* row = new QHBoxLayout;
    row->addWidget(later, 0, Qt::AlignBottom);
    row->addStretch();
    row->addWidget(actions);
    content()->addLayout(row);
    // No button has the focus this way, so a space typed while the sheet appears does not press
    // one.
    setFocus();  // the window itself
}

void UpdateSheet::display(const UpdateOffer& offer) {
    versions->display(ui(u"Vasterline %1 ist da. Du hast %2."_s,
                         u"Vasterline %1 is available. You have %2."_s, offer.version, Program::version()));
    date->display(offer.date);
    // Without notes a general sentence takes their place, and it gets no bullet because it is not
    // a list.
    displayNotes(offer.notes.isEmpty() ? QStringList{ui(u"Verbesserungen und Fehlerbehebungen."_s,
                                                        u"Improvements and bug fixes."_s)}
                                       : offer.notes,
                 !offer.notes.isEmpty());
    actions->display(offer);
}

void UpdateSheet::displayNotes(const QStringList& lines, bool isList) {
    // The same lines come again with each change of stage. Leaving them alone keeps the reader's
    // scroll position.
    if (lines == shown) return;
    shown = lines;
    auto* all = new QWidget;
    auto* column = new QVBoxLayout(all);
    column->setContentsMargins(12, 12, 12, 12);
    column->setSpacing(6);
    for (const QString& line : lines) {
        auto* row = new QHBoxLayout;
        row->setSpacing(6);
        if (isList) row->addWidget(new Label(u"•"_s), 0, Qt::AlignTop);
        row->addWidget(new Label(line, DS::body, DS::textPrimary, Label::Fit::wrapped), 1);
        column->addLayout(row);
    }
    // Keeps a short text at the top when the box is taller than it needs.
    column->addStretch();
    // The scroll area deletes the widget it held before, and the old rows go with it.
    notes->setWidget(all);
    // Has to follow setWidget(), which turns the filling on; otherwise the background would cover
    // that of the card.
    all->setAutoFillBackground(false);
    // Text 90 high gets a box of 120, 200 stays 200, and 400 is cut to 260 and scrolls.
    notes->setFixedHeight(std::clamp(all->heightForWidth(notesWidth), leastNotes, mostNotes));
}
