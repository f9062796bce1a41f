/*
 * Shows one issue as a row of symbol, texts and button, dimmed and struck through once it is
 * acknowledged. The widgets are built once and display() refills them, so a row can show another
 * issue later. A click only emits the id of the issue shown last; the row itself does not change
 * until display() is called again.
 */
#include "Components/WarningRow.h"

#include <QMetaMethod>

#include "Components/NoticeLine.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

WarningRow::WarningRow()
    : signs(new QVBoxLayout),
      texts(new QVBoxLayout),
      symbol(new SymbolView(16)),
      message(new Label(DS::body, DS::textPrimary, Label::Fit::wrapped)),
      path(new Label(DS::dataSmall, DS::textTertiary, Label::Fit::wrapped)),
      acknowledgement(new Label(DS::caption, DS::textTertiary, Label::Fit::wrapped)),
      button(new Button) {
    auto* row = rowIn(this, 8);
    row->addLayout(signs);
    signs->addWidget(symbol);
    signs->addStretch();
    texts->setSpacing(2);
    texts->addWidget(message);
    texts->addWidget(path);
    texts->addWidget(acknowledgement);
    texts->addStretch();
    row->addLayout(texts, 1);
    row->addWidget(button, 0, Qt::AlignTop);
    // The id is read at the time of the click, so this one connection serves whichever issue is
    // displayed.
    connect(button, &QPushButton::clicked, this, [this] { emit acknowledged(id); });
}

void WarningRow::display(const Issue& issue) {
    id = issue.id;
    const auto [sign, color] = issue.severity == Severity::error ? std::pair(Symbol::error, DS::error)
                               : issue.severity == Severity::warning
                                   ? std::pair(Symbol::warning, DS::warn)
                                   : std::pair(Symbol::info, DS::textSecondary);
    symbol->display(sign, color);
    message->display(issue.message.current(), issue.acknowledgedAt ? DS::textTertiary : DS::textPrimary);
    speak(*message, color);
    message->setStruckThrough(issue.acknowledgedAt.has_value());
    path->display(Fmt::path(issue.path.value_or(QString()), 70));
    // Needs both a name and a time; with one of them missing the line stays empty, although the
    // time alone already strikes the message through.
    acknowledgement->display(issue.acknowledgedBy && issue.acknowledgedAt
                                 ? ui(u"Bestätigt von %1, %2"_s, u"Acknowledged by %1, %2"_s,
                                      *issue.acknowledgedBy, Fmt::dateTime(*issue.acknowledgedAt))
                                 : QString());
    button->display(ui(u"Gesehen"_s, u"Acknowledge"_s));
    // Listeners are looked up here and not on connect: connect to the signal before display(), or
    // the button appears only with the next display().
    const bool hasButton =
        issue.isOpen() && isSignalConnected(QMetaMethod::fromSignal(&WarningRow::acknowledged));
    button->setVisible(hasButton);
    // The first line stands beside the button's title.
    for (QVBoxLayout* column : {signs, texts}) column->setContentsMargins(0, hasButton ? 6 : 0, 0, 0);
}
