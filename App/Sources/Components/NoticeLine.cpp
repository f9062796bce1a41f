/*
 * Shows a notice as a wrapped text behind a symbol, or behind a spinner that takes the symbol's
 * place. The same line can be filled again with another notice, so display sets each part anew. It
 * ends by hiding the whole line if there is no text.
 */
#include "Components/NoticeLine.h"

#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Spinner.h"
#include "Design/SymbolView.h"

void speak(Label& text, DS::Color color) {
    // Any colour but these two clears the name, so that a "Warning" from an earlier notice is not
    // read out with a later one.
    const QString kind = color == DS::warn    ? ui(u"Warnung"_s, u"Warning"_s)
                         : color == DS::error ? ui(u"Fehler"_s, u"Error"_s)
                                              : QString();
    text.setAccessibleName(kind.isEmpty() ? QString() : u"%1: %2"_s.arg(kind, text.text()));
}

NoticeLine::NoticeLine()
    : symbol(new SymbolView(14)),
      spinner(new Spinner),
      text(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)) {
    // Beside something higher, both stay together in its middle.
    auto* line = new QWidget;
    columnIn(this, 0)->addWidget(line, 0, Qt::AlignVCenter);
    auto* row = rowIn(line, 8);
    row->addWidget(symbol, 0, Qt::AlignTop);
    row->addWidget(spinner, 0, Qt::AlignTop);
    row->addWidget(text, 1);
}

void NoticeLine::display(const Notice& notice) {
    symbol->display(notice.isWorking ? Symbol::none : notice.symbol, notice.color);
    spinner->setVisible(notice.isWorking);
    // Has to come before the symbol's height, which is measured with this font.
    if (const QFont font = notice.font; font != text->font()) text->setFont(font);
    symbol->setFixedHeight(std::max(14, text->fontMetrics().height()));  // in the middle of the first line
    text->display(notice.text, notice.color);
    // Needs the new text in the label, because speak reads it from there.
    speak(*text, notice.color);
    setVisible(!notice.text.isEmpty());
}
