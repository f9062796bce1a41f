/*
 * Tests the notes on a card's clips at three levels: ClipNotes, which works out what differs from
 * the stored notes; ClipNotesSheet, typed into with keys alone; and ClipNotesEditor, which shows
 * one card after another. What is typed gets out through the saved signal, which the tests collect
 * in a list to see both its content and how often it came. The rule behind the last test is that
 * typed text belongs to the card it was typed for and may not overwrite newer stored notes.
 */
#include "ClipNotes/ClipNotes.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QLineEdit>

#include "ClipNotes/ClipNotesEditor.h"
#include "ClipNotes/ClipNotesSheet.h"
#include "Kit/Eventually.h"

namespace {

const ClipNote good{.good = true, .scene = {}, .take = {}, .comment = {}};

// Of the four files two count as clips, a.MXF and b.mov: the xml doesn't, nor does "mov", which is
// a whole name and no ending. BelongToOneCard relies on each call making another card, while a
// copied record stays the same one.
CardRecord card() {
    return {.roll = u"A001"_s,
            .files = {{u"a.MXF"_s, 1}, {u"b.mov"_s, 1}, {u"b.xml"_s, 1}, {u"mov"_s, 1}},
            .clipNotes = QMap<QString, ClipNote>{{u"a.MXF"_s, good}}};
}

using Saved = QList<QMap<QString, ClipNote>>;

// The text is needed besides the key, because a QLineEdit inserts the event's text. A failed
// ASSERT_TRUE leaves only this function, not the test that called it.
void press(QWidget* widget, int key, const QString& text = {}) {
    ASSERT_TRUE(widget);
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent event(type, key, {}, text);
        QApplication::sendEvent(widget, &event);
    }
}

// Asks for the focus again before each letter, as a key may have moved it. Using the letter's code
// as the key is right for digits, whose Qt::Key values are the same.
void type(const QWidget& window, const QString& text) {
    for (const QChar letter : text) press(window.focusWidget(), letter.unicode(), letter);
}

}  // namespace

TEST(ClipNotes, TellWhatHasToBeStored) {
    ClipNotes notes(card());
    notes.set(u"b.mov"_s, good);
    // An empty note on a clip that had none takes the edit back. The notes still count as edited
    // until takeChanges() is called, but there is nothing to store.
    notes.set(u"b.mov"_s, {});
    EXPECT_EQ(notes.count(), 1);
    EXPECT_TRUE(notes.isEdited());
    EXPECT_TRUE(notes.takeChanges().isEmpty());
    EXPECT_FALSE(notes.isEdited());
    // A comment of one blank is not the same as no note, so it is handed on as it is.
    const ClipNote blank{.good = false, .scene = {}, .take = {}, .comment = u" "_s};
    notes.set(u"a.MXF"_s, {});
    notes.set(u"b.mov"_s, blank);
    // The note removed from a.MXF appears as an empty one; left out of the map, the stored note
    // would remain. Afterwards the present state is the new base, so a second call returns
    // nothing.
    EXPECT_EQ(notes.takeChanges(), (QMap<QString, ClipNote>{{u"a.MXF"_s, {}}, {u"b.mov"_s, blank}}));
    EXPECT_TRUE(notes.takeChanges().isEmpty());
}

TEST(ClipNotes, AreTypedWithTheKeyboardAlone) {
    Saved saved;
    for (const Qt::Key last : {Qt::Key_Escape, Qt::Key_Return}) {
        auto* sheet = new ClipNotesSheet(card(), nullptr);
        QObject::connect(sheet, &ClipNotesSheet::saved,
                         [&](const QUuid&, const QMap<QString, ClipNote>& notes) { saved << notes; });
        sheet->open();
        // Without an active window the keys would have no focus to go to. The wait below covers
        // the rows too, as they needn't be there right after open().
        QApplication::setActiveWindow(sheet);
        ASSERT_TRUE(
            happens([&] { return sheet->focusWidget() && sheet->findChildren<ClipNoteRow*>().size() == 2; },
                    std::chrono::seconds(20)));
        EXPECT_GE(sheet->width(), 720);
        EXPECT_GE(sheet->height(), 480);
        type(*sheet, u"12"_s);  // the scene of the first clip
        press(sheet->focusWidget(), Qt::Key_Tab);
        type(*sheet, u"3"_s);
        // From take to comment; the next Tab leaves the first clip.
        press(sheet->focusWidget(), Qt::Key_Tab);
        press(sheet->focusWidget(), Qt::Key_Tab);  // the star of the second
        press(sheet->focusWidget(), Qt::Key_Space);
        press(sheet->focusWidget(), Qt::Key_Tab);
        press(sheet->focusWidget(), last);
        EXPECT_FALSE(sheet->isVisible());
    }
    // The star of a.MXF was set before and has to survive the typing in its other fields.
    const ClipNote first{.good = true, .scene = u"12"_s, .take = u"3"_s, .comment = {}};
    const QMap<QString, ClipNote> typed{{u"a.MXF"_s, first}, {u"b.mov"_s, good}};
    EXPECT_EQ(saved, (Saved{typed, typed})) << "whichever way it is closed";
}

TEST(ClipNotes, BelongToOneCard) {
    ClipNotesEditor editor(true, Button::Kind::prominent);
    Saved saved;
    QObject::connect(&editor, &ClipNotesEditor::saved,
                     [&](const QUuid&, const QMap<QString, ClipNote>& notes) { saved << notes; });
    const CardRecord record = card();
    editor.display(record);
    editor.show();
    // The row and its first field, the scene, are looked up once and used to the end, so the
    // editor has to keep these widgets when it displays another record with the same clips.
    const auto* row = editor.findChild<ClipNoteRow*>();
    ASSERT_TRUE(row);
    auto* scene = row->findChild<QLineEdit*>();
    press(scene, Qt::Key_7, u"7"_s);
    editor.display(record);  // its report was written again
    EXPECT_EQ(scene->text(), u"7"_s);
    EXPECT_TRUE(saved.isEmpty());
    // Changing the card saves what was typed for the former one, then shows the new card's empty
    // scene.
    editor.display(card());  // another one
    EXPECT_EQ(scene->text(), QString());
    const ClipNote seven{.good = true, .scene = u"7"_s, .take = {}, .comment = {}};
    EXPECT_EQ(saved, (Saved{{{u"a.MXF"_s, seven}}}));

    // Somebody left, noted more elsewhere, and comes back: nothing old may be saved over that.
    press(scene, Qt::Key_7, u"7"_s);
    editor.hide();
    // Hiding the editor saves as well, which makes this the second entry.
    EXPECT_EQ(saved.size(), 2);
    saved.clear();
    editor.show();
    CardRecord noted = record;
    noted.clipNotes->first().comment = u"soft"_s;
    editor.display(noted);
    // The 7 was saved on hiding, so it is no longer an edit of the editor's own, and the record it
    // is given now wins.
    EXPECT_EQ(scene->text(), QString());
    // The record changes once more while nothing is being typed. The editor must take this over,
    // or the save below would lose the take.
    noted.clipNotes->first().take = u"3"_s;
    editor.display(noted);
    press(scene, Qt::Key_7, u"7"_s);
    editor.save();
    const ClipNote whole{.good = true, .scene = u"7"_s, .take = u"3"_s, .comment = u"soft"_s};
    EXPECT_EQ(saved, (Saved{{{u"a.MXF"_s, whole}}}));
}
