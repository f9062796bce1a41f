/*
 * Shows one folder level as a row and reports what the user wants done with it. The row does not
 * alter its level itself: it emits changed(), moved() or removed() and shows the outcome once
 * display() is called with new content. The last content stays in the row, since choose() compares
 * with it and the end of typing shows it again. Text typed as an own name is remembered apart from
 * the content, so switching to another kind and back brings it back.
 */
#include "Projects/LevelRow.h"

#include <QValidator>

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"
#include "Design/TextField.h"
#include "Support/Text.h"

using Level = FolderStructure::Level;

namespace {

// The name of one folder: a "/" would make two levels of it.
class FolderName : public QValidator {
public:
    using QValidator::QValidator;
    // Takes out slashes instead of refusing the input, so pasted text still arrives. The slashes
    // before the cursor are counted before they are removed: "a/b" with the cursor at 3 becomes
    // "ab" with the cursor at 2.
    State validate(QString& text, int& cursor) const override {
        cursor -= int(text.left(cursor).count(u'/'));
        text.remove(u'/');
        return Acceptable;
    }
};

}  // namespace

LevelRow::LevelRow()
    : number(new Label(DS::data, DS::textTertiary)),
      kind(new ValuePicker<Level::Kind>),
      example(new Label(DS::data, DS::textSecondary, Label::Fit::shortened)),
      leftOut(new Label(DS::caption, DS::textTertiary, Label::Fit::shortened)),
      name(new TextField),
      up(new Button({}, Button::Kind::quiet, Symbol::chevronUp, ui(u"Nach oben"_s, u"Move up"_s))),
      down(new Button({}, Button::Kind::quiet, Symbol::chevron, ui(u"Nach unten"_s, u"Move down"_s))),
      remove(new Button({}, Button::Kind::quiet, Symbol::minus, ui(u"Entfernen"_s, u"Remove"_s))) {
    auto* row = rowIn(this, gap);
    number->setFixedWidth(numberWidth);
    number->setAlignment(Qt::AlignRight);
    row->addWidget(number);
    row->addWidget(new SymbolView(16, Symbol::folder, DS::textSecondary));

    QList<ValuePicker<Level::Kind>::Choice> choices;
    for (const Level& level : Level::choices()) choices.append({level.kind, ui(level.label())});
    kind->offer(choices);
    kind->setFixedWidth(nameWidth);
    kind->setAccessibleName(ui(u"Ordnerebene"_s, u"Folder level"_s));
    kind->onChosen = [this](Level::Kind chosen) { choose(chosen); };
    row->addWidget(kind);

    // The factors of 1000 give these fields nearly all spare width against the final stretch of 1.
    // The name stops at 220, and the stretch then takes the rest.
    row->addWidget(example, 1000);
    row->addWidget(leftOut, 1000);
    const QString placeholder = ui(u"Ordnername"_s, u"Folder name"_s);
    name->setPlaceholderText(placeholder);
    name->setAccessibleName(placeholder);
    name->setFont(DS::data);
    name->setMaximumWidth(220);
    name->setValidator(new FolderName(name));
    row->addWidget(name, 1000);
    row->addStretch(1);
    // Blank text is remembered but not emitted, so a level never gets a blank name from typing
    // here.
    connect(name, &QLineEdit::textEdited, this, [this](const QString& text) {
        custom = text;
        if (!Text::trimmed(text).isEmpty()) emit changed(Level::custom(text));
    });
    // Shows the stored level again once typing ends, which replaces a blank name that was not
    // emitted. With the focus gone, a typed token of another level is now shown as that level. A
    // copy is passed because display() overwrites content.
    connect(name, &QLineEdit::editingFinished, this, [this] { display(LevelContent(content)); });

    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(0);
    for (Button* button : {up, down, remove}) {
        button->setSymbolColor(DS::textSecondary);
        buttons->addWidget(button);
    }
    row->addLayout(buttons);
    connect(up, &QPushButton::clicked, this, [this] { emit moved(-1); });
    connect(down, &QPushButton::clicked, this, [this] { emit moved(1); });
    connect(remove, &QPushButton::clicked, this, &LevelRow::removed);
}

void LevelRow::choose(Level::Kind chosen) {
    if (chosen == content.level.kind) return;  // an own name would be lost
    // Without a remembered name that has more than blanks, the level starts as "Footage".
    if (chosen == Level::Kind::custom)
        emit changed(Level::custom(Text::trimmed(custom).isEmpty() ? u"Footage"_s : custom));
    else
        emit changed({chosen});
}

void LevelRow::display(const LevelContent& next) {
    content = next;
    const Level& level = content.level;
    // On the way to a longer name somebody may type what stands for another level, such as "{date}".
    const bool isOwnName = level.isCustom() || (name->hasFocus() && name->text() == level.token());
    // Places count from 0 but are shown from 1: id 0 reads "1.".
    number->display(u"%1."_s.arg(content.id + 1));
    kind->display(isOwnName ? Level::Kind::custom : level.kind);
    example->display(isOwnName ? QString() : content.example);
    leftOut->display(isOwnName || !content.example.isEmpty()
                         ? QString()
                         : ui(u"entfällt, solange leer"_s, u"left out while empty"_s));
    name->display(level.token());
    name->setVisible(isOwnName);
    // The first level cannot go up, nor the last one down: with id 2 of 3 levels, 2 + 1 < 3 is
    // false. A single level cannot be removed, so the list does not become empty from here.
    up->setEnabled(content.id > 0);
    down->setEnabled(content.id + 1 < content.count);
    remove->setEnabled(content.count > 1);
}
