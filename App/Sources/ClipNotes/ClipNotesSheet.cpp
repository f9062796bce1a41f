#include "ClipNotes/ClipNotesSheet.h"

#include <QScrollArea>
#include <QVBoxLayout>

#include "ClipNotes/ClipNotesEditor.h"
#include "Design/Fmt.h"

ClipNotesSheet::ClipNotesSheet(const CardRecord& card, QWidget* window)
    : Sheet(ui(u"Clip-Notizen %1"_s, u"Clip notes %1"_s, card.roll), window) {
    setLeastWidth(720);  // so that each clip has one line
    auto* editor = new ClipNotesEditor(true, Button::Kind::plain);
    editor->display(card);
    connect(editor, &ClipNotesEditor::saved, this, &ClipNotesSheet::saved);

    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(2, 2, 14, 2);  // room for the ring around the focus, and the scroll bar
    column->addWidget(editor);
    column->addStretch();
    auto* area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setWidgetResizable(true);
    area->setWidget(page);
    area->setMinimumHeight(360);
    content()->addWidget(area, 1);

    // Return in a field presses it too.
    addButton(ui(u"Fertig"_s, u"Done"_s), Button::Kind::prominent, [this] { accept(); });
}
