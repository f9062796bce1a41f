/*
 * Shows cards and drives as two sections of clickable rows in a narrow, scrolling column.
 * sourceList turns the sources into plain row contents, SourceList::display hands these to the two
 * list boxes, and SourceRow::display fills one row. In the other direction, a click in a row
 * leaves the list as chosen or ejectRequested with the path of the source. The list does not mark
 * anything as open or ejecting by itself: that comes back with the next content.
 */
#include "Media/SourceList.h"

#include <QStyleOptionButton>
#include <QVBoxLayout>

#include "Components/SectionLabel.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/Paint.h"
#include "Design/Spinner.h"
#include "Design/StyleParts.h"
#include "Design/SymbolView.h"
#include "Support/ByteFormat.h"

SourceListContent sourceList(const QList<BrowseSource>& sources, const std::optional<BrowseSource>& open,
                             const QSet<QString>& ejecting) {
    SourceListContent content;
    for (const BrowseSource& source : sources) {
        // Decides both the section and the symbol. A source of any kind other than card lands
        // among the drives.
        const bool isCard = source.kind == BrowseSource::Kind::card;
        // The capacity is always there, the rest only where it applies: a read-only destination
        // shows its capacity, then “read-only”, then “destination”.
        QStringList details{ByteFormat::string(source.volume.capacity)};
        if (source.volume.isReadOnly) details << ui(u"schreibgeschützt"_s, u"read-only"_s);
        if (source.isDestination) details << ui(u"Ziel"_s, u"destination"_s);
        (isCard ? content.cards : content.drives)
            .append({.id = source.path(),
                     .name = source.volume.name,
                     .details = details.join(u" · "_s),
                     .symbol = isCard ? Symbol::card : Symbol::drive,
                     .color = source.isDestination ? DS::accent : DS::textSecondary,
                     .isOpen = open && open->path() == source.path(),
                     .isEjecting = ejecting.contains(source.path())});
    }
    return content;
}

SourceRow::SourceRow()
    : symbol(new SymbolView(14)),
      name(new Label(DS::body, DS::textPrimary, Label::Fit::shortened)),
      details(new Label(DS::caption, DS::textTertiary, Label::Fit::wrapped)),
      eject(new Button(Button::Kind::quiet)),
      spinner(new Spinner) {
    // Repaints the row when the pointer enters or leaves it, which the hover fill in paintEvent
    // relies on.
    setAttribute(Qt::WA_Hover);
    setAutoDefault(false);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
    // The eject button is left out on purpose: it has to take its own clicks, while those on the
    // other parts fall through to the row.
    for (QWidget* part : std::initializer_list<QWidget*>{symbol, name, details, spinner})
        part->setAttribute(Qt::WA_TransparentForMouseEvents);  // all of it is the button
    eject->setSymbolColor(DS::textSecondary);
    connect(eject, &QPushButton::clicked, this, &SourceRow::ejectRequested);

    auto* texts = new QVBoxLayout;
    texts->setSpacing(1);
    texts->addWidget(name);
    texts->addWidget(details);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(8, 6, 4, 6);
    row->setSpacing(8);
    row->addWidget(symbol);
    row->addLayout(texts, 1);
    row->addWidget(eject);
    row->addWidget(spinner);
}

void SourceRow::display(const SourceRowContent& content) {
    setAccessibleName(content.name);
    setHelp(this, content.name);  // where it is shortened
    symbol->display(content.symbol, content.color);
    if (const QFont font = content.isOpen ? DS::bodyStrong : DS::body; font != name->font())
        name->setFont(font);
    name->display(content.name);
    details->display(content.details);
    eject->display({}, Symbol::eject, ui(u"„%1“ auswerfen"_s, u"Eject “%1”"_s, content.name));
    // The button and the spinner take turns, so a row that is being ejected offers no second click
    // on eject.
    eject->setVisible(!content.isEjecting);
    spinner->setVisible(content.isEjecting);
    if (std::exchange(isOpen, content.isOpen) != isOpen) update();
}

void SourceRow::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    QStyleOptionButton option;
    // The base class does not paint here, so its frame and text never appear. The option is filled
    // only to learn whether the row is hovered and how it got the focus.
    initStyleOption(&option);
    const bool isHovered = option.state & QStyle::State_MouseOver;
    if (isOpen || isHovered)
        Paint::panel(painter, rect(), {.radius = 7, .fill = isOpen ? DS::accentSoft : DS::lineSubtle});
    // The ring appears when the focus came by keyboard, not after a mere click.
    if (hasFocus() && option.state & QStyle::State_KeyboardFocusChange)
        StyleParts::focusRing(painter, rect());
}

SourceList::SourceList()
    : noCard(new Label(ui(u"Keine Karte eingelegt"_s, u"No card inserted"_s), DS::caption, DS::textTertiary)),
      noDrive(new Label(ui(u"Keine Platte angeschlossen"_s, u"No drive connected"_s), DS::caption,
                        DS::textTertiary)) {
    setFixedWidth(width);
    setFocusPolicy(Qt::NoFocus);
    sections()->setContentsMargins(8, 16, 8, 16);
    sections()->setSpacing(6);
    cards = addSection(ui(u"Karten"_s, u"Cards"_s), noCard);
    sections()->addSpacing(14);
    drives = addSection(ui(u"Platten"_s, u"Drives"_s), noDrive);
}

// Title and placeholder stand above the rows in a layout of their own. Whether the placeholder is
// visible is left to display.
SourceList::Rows* SourceList::addSection(const QString& title, Label* placeholder) {
    auto* texts = new QVBoxLayout;  // above the names in the rows
    texts->setContentsMargins(8, 0, 0, 0);
    texts->addWidget(new SectionLabel(title));
    texts->addWidget(placeholder);
    sections()->addLayout(texts);
    auto* rows = new Rows(new QVBoxLayout, [this](const SourceRowContent& source) {
        auto* row = new SourceRow;
        // The path is captured when the row is made, and SourceRow::display does not change it. A
        // row must therefore stay with the id it was made for, or its clicks would name the wrong
        // source.
        connect(row, &QPushButton::clicked, this, [this, path = source.id] { emit chosen(path); });
        connect(row, &SourceRow::ejectRequested, this,
                [this, path = source.id] { emit ejectRequested(path); });
        return row;
    });
    rows->layout()->setSpacing(2);
    sections()->addWidget(rows);
    return rows;
}

void SourceList::display(const SourceListContent& content) {
    // An empty section keeps its title and shows the placeholder in place of rows.
    noCard->setVisible(content.cards.isEmpty());
    noDrive->setVisible(content.drives.isEmpty());
    cards->display(content.cards);
    drives->display(content.drives);
}
