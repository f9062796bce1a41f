/*
 * A line edit with a search icon in front and a clearing action behind it, which is visible only
 * while there is text. The shortcut focuses the field and selects its text, so that typing
 * replaces it.
 */
#include "Design/SearchField.h"

#include <QAction>
#include <QKeyEvent>
#include <QShortcut>

#include "Design/Fmt.h"
#include "Design/Symbol.h"

SearchField::SearchField()
    : clearing(addAction(Symbol(Symbol::close).icon(DS::textSecondary), QLineEdit::TrailingPosition)) {
    addAction(Symbol(Symbol::search).icon(DS::textTertiary), QLineEdit::LeadingPosition);
    clearing->setToolTip(ui(u"Suche leeren"_s, u"Clear search"_s));
    clearing->setVisible(false);
    connect(clearing, &QAction::triggered, this, &QLineEdit::clear);
    connect(this, &QLineEdit::textChanged, clearing,
            [this](const QString& text) { clearing->setVisible(!text.isEmpty()); });
    auto* find = new QShortcut(QKeySequence::Find, this);
    connect(find, &QShortcut::activated, this, [this] {
        setFocus(Qt::ShortcutFocusReason);
        selectAll();
    });
    setPrompt({});
}

void SearchField::setPrompt(const QString& prompt) {
    const QString usual = ui(u"Suchen"_s, u"Search"_s);
    setPlaceholderText(prompt.isEmpty() ? usual : prompt);
    // The accessible name stays the usual word, whatever the prompt says.
    setAccessibleName(usual);
    setToolTip(ui(u"Strg+F"_s, u"Ctrl+F"_s));
}

void SearchField::keyPressEvent(QKeyEvent* event) {
    // Escape is used up only while there is text. In an empty field it goes on to QLineEdit.
    if (event->key() == Qt::Key_Escape && !text().isEmpty()) {
        clear();
        return setModified(false);
    }
    QLineEdit::keyPressEvent(event);
}
