// Notes on clips, as wide as in their sheet and as narrow as beside the history.
#include <QVBoxLayout>

#include "ClipNotes/ClipNotesEditor.h"
#include "ClipNotes/ClipNotesSheet.h"
#include "Design/Fmt.h"
#include "SampleCards.h"
#include "Scene.h"

namespace {

// Adds five clips, A004C001 to A004C005, and puts notes on entries 1 and 2 of the list: the first
// has all its values, the second has no text. The others stay without a note.
CardRecord card() {
    CardRecord card = SampleCards::done();
    for (int number = 1; number <= 5; ++number)
        card.clipTests << ClipTestResult{.path = u"XDROOT/Clip/A004C00%1_261231AB.MXF"_s.arg(number)};
    card.clipNotes = QMap<QString, ClipNote>{
        {card.clipTests[1].path, {true, u"12"_s, u"3"_s, ui(u"Fokus am Ende weich"_s, u"Soft at the end"_s)}},
        {card.clipTests[2].path, {false, u"12"_s, u"4"_s, {}}}};
    return card;
}

QWidget* notes() {
    auto* editor = new ClipNotesEditor(true, Button::Kind::prominent);
    editor->display(card());
    auto* frame = new QWidget;
    auto* column = new QVBoxLayout(frame);
    column->setContentsMargins(16, 16, 16, 16);
    column->addWidget(editor);
    return frame;
}

// The editor comes in two widths, 340 and 720, the sheet in one. The sheet is made inside a
// lambda, since no widget can exist before the QApplication.
const Scene scenes[] = {{u"clip-notes"_s, notes, {340, 720}},
                        {u"clip-notes-sheet"_s, [] { return new ClipNotesSheet(card(), nullptr); }, {720}}};

}  // namespace
