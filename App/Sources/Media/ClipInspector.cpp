/*
 * Shows the selected entry in a scrolling column: its picture, its name, the buttons that suit its
 * kind and its metadata. clipInspector() turns the browser's state into a content; display() keeps
 * a copy of it and sets each part from that, while displayPicture() fetches only the picture again
 * when it comes later. The buttons and the space key carry nothing out themselves but emit signals
 * with the kept entry.
 */
#include "Media/ClipInspector.h"

#include <QKeyEvent>

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/SelectableLabel.h"
#include "Design/Spinner.h"
#include "Model/BrowseState.h"

// Its height follows its width at 16 to 9, rounded down. The inspector's 300 less two margins of
// 16 leave 268 when no scroll bar takes room, and 268 * 9 / 16 gives 150.
class PictureView : public QWidget {
public:
    PictureView() {
        QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        policy.setHeightForWidth(true);
        setSizePolicy(policy);
    }
    void display(const Picture& next, BrowseEntry::Kind nextKind) {
        picture = next;
        kind = nextKind;
        update();
    }
    QSize sizeHint() const override { return {16 * 16, 16 * 9}; }
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override { return width * 9 / 16; }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        picture.paint(painter, rect(), kind, 8);
    }

private:
    Picture picture;
    BrowseEntry::Kind kind = BrowseEntry::Kind::other;
};

std::optional<ClipInspectorContent> clipInspector(const BrowseState& browser) {
    if (!browser.selection) return std::nullopt;
    // Reading and metadata are carried separately, so the spinner and the table are shown or
    // hidden independently of each other.
    ClipInspectorContent content{.entry = *browser.selection, .isReading = browser.metaLoading};
    if (browser.meta) content.metadata = metadataTable(*browser.meta, *browser.selection);
    return content;
}

ClipInspector::ClipInspector(Pictures pictures)
    : pictures(std::move(pictures)),
      picture(new PictureView),
      name(new SelectableLabel(DS::title2)),
      open(new Button(ui(u"Öffnen"_s, u"Open"_s), Button::Kind::plain, Symbol::folder)),
      play(new Button(ui(u"Abspielen"_s, u"Play"_s), Button::Kind::plain, Symbol::start)),
      show(new Button(u"Finder"_s, Button::Kind::plain, Symbol::search,
                      ui(u"Im Finder zeigen"_s, u"Show in Finder"_s))),
      reading(new QWidget),
      metadata(new MetadataTable) {
    setFixedWidth(width);
    name->setMostLines(2);
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);

    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    for (Button* button : {open, play, show}) buttons->addWidget(button);
    buttons->addStretch();
    auto* line = rowIn(reading, 8);
    line->addWidget(new Spinner);
    line->addWidget(
        new Label(ui(u"Lese Metadaten …"_s, u"Reading metadata …"_s), DS::caption, DS::textSecondary));
    line->addStretch();

    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(16, 16, 16, 16);
    column->setSpacing(12);
    column->addWidget(picture);
    column->addWidget(name);
    column->addLayout(buttons);
    column->addWidget(reading);
    column->addWidget(metadata);
    column->addStretch();
    setWidget(page);
    // setWidget() switches the page's background filling on, so this has to come after it.
    page->setAutoFillBackground(false);

    // The entry is read at the click, so the signals carry the one displayed last.
    connect(open, &QPushButton::clicked, this, [this] { emit opened(content.entry); });
    connect(play, &QPushButton::clicked, this, [this] { emit playRequested(content.entry); });
    connect(show, &QPushButton::clicked, this, [this] { emit shown(content.entry); });
}

void ClipInspector::display(const ClipInspectorContent& next) {
    // Has to come first, since displayPicture() and the lines below read the member.
    content = next;
    displayPicture();
    name->display(content.entry.name);
    open->setVisible(content.entry.kind == BrowseEntry::Kind::folder);
    play->setVisible(content.entry.isClip());
    reading->setVisible(content.isReading);
    metadata->setVisible(content.metadata.has_value());
    if (content.metadata) metadata->display(*content.metadata);
}

// The view holds a copy of its picture, so one that has just been loaded only appears once it is
// handed over here.
void ClipInspector::displayPicture() {
    picture->display(pictures(content.entry), content.entry.kind);
}

void ClipInspector::keyPressEvent(QKeyEvent* event) {
    // A held key sends repeats. These go to the scroll area, as does space on anything but a clip,
    // so one press asks for playing once.
    if (event->key() == Qt::Key_Space && content.entry.isClip() && !event->isAutoRepeat())
        emit playRequested(content.entry);
    else
        QScrollArea::keyPressEvent(event);
}
