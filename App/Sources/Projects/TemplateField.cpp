/*
 * Edits a folder template as text, typed or put together with the placeholder buttons. Both ways
 * end in edited with the whole text, and display() shows the text it is given and lists the errors
 * found in it.
 */
#include "Projects/TemplateField.h"

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/FlowLayout.h"
#include "Design/Label.h"
#include "Design/TextField.h"
#include "Projects/FolderTemplate.h"

TemplateField::TemplateField(const QString& title, bool requireRoll)
    : requireRoll(requireRoll),
      field(new TextField),
      problems(new ListBox<NoticeLine, Notice>(new QVBoxLayout)) {
    auto* column = columnIn(this, 4);
    column->addWidget(new Label(title, DS::body, DS::textSecondary));
    field->setFont(DS::data);
    field->setAccessibleName(title);
    // Emitted for typing only, not for setText(). That is why append() has to emit edited itself.
    connect(field, &QLineEdit::textEdited, this, &TemplateField::edited);
    column->addWidget(field);

    auto* placeholders = new FlowLayout(4, 4);
    for (const QString& name : FolderTemplate::placeholders()) {
        const QString placeholder = u"{%1}"_s.arg(name);
        auto* button = new Button(placeholder, Button::Kind::tag);
        connect(button, &QPushButton::clicked, this, [this, placeholder] { append(placeholder); });
        placeholders->addWidget(button);
    }
    column->addLayout(placeholders);
    column->addWidget(problems);
}

void TemplateField::append(const QString& placeholder) {
    const QString text = field->text();
    // A placeholder at the start or after a slash begins a new name, elsewhere an underscore parts
    // it from what is there: "A/" becomes "A/{x}", "A" becomes "A_{x}".
    const bool beginsAName = text.isEmpty() || text.endsWith(u'/');
    field->setText(text + (beginsAName ? QString() : u"_"_s) + placeholder);
    emit edited(field->text());
}

void TemplateField::display(const QString& text) {
    field->display(text);
    QList<Notice> found;
    // The id is the position in the list: 0, 1, 2.
    for (const auto& error : FolderTemplate::validate(text, requireRoll))
        found.append({.id = int(found.size()), .text = error.text().current(), .color = DS::error});
    problems->display(found);
}
