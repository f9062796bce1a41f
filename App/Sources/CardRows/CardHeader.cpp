/*
 * One large button that shows a card's symbol, roll, camera, facts, volume and state through child
 * widgets. The constructor builds the layout once, and display refills the same widgets on each
 * call. Chips for the facts are added as needed and reused afterwards. The button's own painting
 * is replaced, so that it draws nothing but the focus ring.
 */
#include "CardRows/CardHeader.h"

#include <QStyleOptionFocusRect>
#include <QStylePainter>

#include "Components/StatusBadge.h"
#include "Design/BaselineRow.h"
#include "Design/Card.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

CardHeader::CardHeader()
    : kind(new SymbolView(18, Symbol::unknown, DS::textPrimary)),
      roll(new Label(DS::Font{17, QFont::DemiBold, true})),
      camera(new Label(DS::body, DS::textSecondary, Label::Fit::shortened)),
      chevron(new SymbolView(11)),
      facts(new FlowLayout(4, 4)),
      volume(new Label(DS::dataSmall, DS::textTertiary, Label::Fit::shortened)),
      badge(new StatusBadge) {
    // An auto-default button in a dialog can be pressed by Return from another widget, which would
    // open or close the details unasked.
    setAutoDefault(false);
    // The size hint is the least height the header accepts. The class takes that hint from its
    // layout, because QPushButton would work it out from its own text and icon, which are not set
    // here.
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);

    auto* tile = new Card({.fill = DS::bgInset, .line = DS::bgInset, .radius = 8});
    tile->setFixedSize(40, 40);
    auto* inTile = new QHBoxLayout(tile);
    inTile->setContentsMargins(0, 0, 0, 0);
    inTile->addWidget(kind);

    auto* title = new BaselineRow(8);
    title->addWidget(roll);
    title->addWidget(camera);
    title->addWidget(chevron);
    title->addStretch(1);
    volume->setMinimumHeight(20);  // on one baseline with the chips
    facts->addWidget(volume);
    auto* texts = new QVBoxLayout;
    texts->setSpacing(4);
    texts->addLayout(title);
    texts->addLayout(facts);
    texts->addStretch();

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(margin, margin, margin, margin);
    row->setSpacing(12);
    row->addWidget(tile, 0, Qt::AlignTop);
    row->addLayout(texts, 1);
    row->addWidget(badge, 0, Qt::AlignTop);
}

void CardHeader::display(const CardRowContent& content, bool isExpanded) {
    setAccessibleName(content.headline);
    kind->display(content.kind, DS::textPrimary);
    roll->display(content.roll);
    camera->display(content.camera);
    chevron->display(isExpanded ? Symbol::chevronUp : Symbol::chevron, DS::textTertiary);
    const bool hasDetails = content.details.has_value();
    chevron->setVisible(hasDetails);
    setCursor(hasDetails ? Qt::PointingHandCursor : Qt::ArrowCursor);
    setAccessibleDescription(hasDetails ? ui(u"Details ein- oder ausblenden"_s, u"Show or hide details"_s)
                                        : QString());
    badge->display(content.state);

    // removeWidget takes the label out of the layout without deleting it. Adding it again after
    // the new chips puts it last.
    facts->removeWidget(volume);  // it stands behind the chips
    while (chips.size() < content.facts.size()) {
        chips << new MetaChip;
        facts->addWidget(chips.last());
    }
    facts->addWidget(volume);
    // Surplus chips are hidden, not deleted. With four chips and two facts, the last two get an
    // empty default from value(), which tolerates an index past the end, and are then hidden.
    for (qsizetype index = 0; index < chips.size(); ++index) {
        chips[index]->display(content.facts.value(index));
        chips[index]->setVisible(index < content.facts.size());
    }
    volume->display(content.volume);
}

// The base class is not called on purpose of this look: no button frame or background appears, and
// the children paint themselves.
void CardHeader::paintEvent(QPaintEvent*) {
    if (!hasFocus()) return;
    QStylePainter painter(this);
    QStyleOptionFocusRect option;
    option.initFrom(this);
    painter.drawPrimitive(QStyle::PE_FrameFocusRect, option);
}
