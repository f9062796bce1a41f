/*
 * Shows the note on one clip and lets it be edited. The star and the three fields all go through
 * change, which alters the kept note, displays it and emits it whole together with its clip.
 * Calling display from outside emits nothing: the fields listen to textEdited, which Qt sends for
 * typing but not for setText.
 */
#include "ClipNotes/ClipNoteRow.h"

#include <QFileInfo>
#include <QLineEdit>

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"

// The main layout is kept as a QBoxLayout, because arrange turns its direction later.
ClipNoteRow::ClipNoteRow()
    : lines(new QHBoxLayout(this)),
      star(new Button(Button::Kind::quiet)),
      name(new Label(DS::data, DS::textPrimary, Label::Fit::shortened)),
      scene(makeField(ui(u"Szene"_s, u"Scene"_s), &ClipNote::scene)),
      take(makeField(u"Take"_s, &ClipNote::take)),
      comment(makeField(ui(u"Kommentar"_s, u"Comment"_s), &ClipNote::comment)) {
    scene->setFixedWidth(60);
    take->setFixedWidth(56);
    auto* title = new QHBoxLayout;
    title->setSpacing(8);
    title->addWidget(star);
    title->addWidget(name);
    auto* fields = new QHBoxLayout;
    fields->setSpacing(8);
    fields->addWidget(scene);
    fields->addWidget(take);
    fields->addWidget(comment, 1);
    lines->addLayout(title);
    lines->addLayout(fields, 1);
    arrange(true);
    connect(star, &QPushButton::clicked, this, [this] { change([](ClipNote& note) { note.good ^= true; }); });
}

// The pointer to member tells the handler which text of the note to write, so one function serves
// scene, take and comment.
QLineEdit* ClipNoteRow::makeField(const QString& name, QString ClipNote::*text) {
    auto* field = new QLineEdit;
    field->setPlaceholderText(name);
    connect(field, &QLineEdit::textEdited, this,
            [this, text](const QString& typed) { change([&](ClipNote& note) { note.*text = typed; }); });
    return field;
}

void ClipNoteRow::change(const std::function<void(ClipNote&)>& change) {
    change(shown.note);
    // Passes a copy, since display assigns its argument to shown.
    display(ClipNoteLine(shown));
    emit edited(shown.clip, shown.note);
}

void ClipNoteRow::display(const ClipNoteLine& line) {
    shown = line;
    // Cuts the folders and the last suffix only: “A/B001.v2.mov” becomes “B001.v2”.
    const QString clip = QFileInfo(line.clip).completeBaseName();
    name->display(clip);
    star->display({}, line.note.good ? Symbol::starFilled : Symbol::star,
                  ui(u"Guter Take"_s, u"Good take"_s));
    star->setSymbolColor(line.note.good ? DS::warn : DS::textTertiary);
    for (const auto& [field, text] :
         {std::pair(scene, line.note.scene), {take, line.note.take}, {comment, line.note.comment}}) {
        if (field->text() != text) field->setText(text);  // else the cursor would jump
        field->setAccessibleName(u"%1 %2"_s.arg(field->placeholderText(), clip));
    }
}

void ClipNoteRow::arrange(bool inOneLine) {
    lines->setDirection(inOneLine ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    lines->setSpacing(inOneLine ? 8 : 4);
    lines->setContentsMargins(0, 0, 0, inOneLine ? 0 : 4);
    // The fixed width lines up the fields of rows below each other. With the fields under the
    // name, 0 and QWIDGETSIZE_MAX lift both limits again.
    name->setMinimumWidth(inOneLine ? 170 : 0);
    name->setMaximumWidth(inOneLine ? 170 : QWIDGETSIZE_MAX);
}
