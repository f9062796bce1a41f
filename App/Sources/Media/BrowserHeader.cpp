/*
 * Shows where the media browser is: a back button, the path as clickable crumbs, the camera and a
 * few actions. browserHeader() reduces the BrowseState to plain content, and display() puts that
 * content on the widgets. Clicks do not change the path by themselves; they go out as signals, and
 * the crumbs change with the next display() that brings other names.
 */
#include "Media/BrowserHeader.h"

#include <QScrollArea>
#include <QScrollBar>
#include <QShortcut>

#include "Design/Button.h"
#include "Design/Card.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/Switch.h"
#include "Design/SymbolView.h"
#include "Model/BrowseState.h"
#include "Support/Paths.h"

namespace {

// Shows the end of the path, also while it is still being laid out.
class PathArea : public QScrollArea {
public:
    PathArea() {
        setFrameShape(QFrame::NoFrame);
        setWidgetResizable(true);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setFocusPolicy(Qt::NoFocus);
        viewport()->setAutoFillBackground(false);
        // The range changes when the crumbs are laid out, which can be later than display().
        // Following each change keeps the end in view: 500 pixels of crumbs in a view of 300 give
        // a range up to 200, and the value goes to 200.
        connect(horizontalScrollBar(), &QScrollBar::rangeChanged, this,
                [this](int, int end) { horizontalScrollBar()->setValue(end); });
    }
    QSize sizeHint() const override { return widget() ? widget()->sizeHint() : QSize(); }
    QSize minimumSizeHint() const override { return {60, 28}; }
};

}  // namespace

BrowserHeaderContent browserHeader(const BrowseState& browser) {
    // Without a source the crumbs stay empty, which display() takes as nothing being open.
    if (!browser.source) return {};
    BrowserHeaderContent content{.crumbs = {browser.source->volume.name},
                                 .camera = browser.folderCamera.value_or(QString()),
                                 .isFlat = browser.flat};
    for (const QString& folder : browser.stack) content.crumbs << Paths::name(folder);
    return content;
}

BrowserHeader::BrowserHeader()
    : back(new Button({}, Button::Kind::quiet, Symbol::chevronLeft, ui(u"Zurück"_s, u"Back"_s))),
      title(new Label(ui(u"Medien"_s, u"Media"_s), DS::title2)),
      path(new PathArea),
      camera(new Card({.line = DS::bgRaised, .radius = 10})),
      cameraName(new Label(DS::caption, DS::textSecondary, Label::Fit::shortened)),
      flat(new Switch(ui(u"Alle Clips"_s, u"All clips"_s))),
      show(new Button({}, Button::Kind::quiet, Symbol::folder,
                      ui(u"Im Finder zeigen"_s, u"Show in Finder"_s))) {
    setFixedHeight(44);
    setMinimumWidth(250);  // beside the inspector in a small window
    auto* names = new QWidget;
    names->setAutoFillBackground(false);
    crumbs = new QHBoxLayout(names);
    crumbs->setContentsMargins(0, 0, 0, 0);
    crumbs->setSpacing(0);
    path->setWidget(names);
    path->setFixedHeight(28);
    path->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);

    auto* chip = new QHBoxLayout(camera);
    chip->setContentsMargins(8, 3, 8, 3);
    chip->setSpacing(5);
    chip->addWidget(new SymbolView(12, Symbol::video));
    chip->addWidget(cameraName);
    flat->setAccessibleName(flat->text());
    setHelp(flat, ui(u"Alle Clips aus allen Unterordnern zeigen"_s, u"Show all clips from all subfolders"_s));

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(12, 0, 16, 0);
    row->setSpacing(8);
    row->addWidget(back);
    row->addWidget(title);
    row->addWidget(path, 1);
    row->addStretch();
    row->addWidget(camera, 0, Qt::AlignVCenter);
    row->addWidget(flat);
    row->addWidget(show);

    connect(back, &QPushButton::clicked, this, &BrowserHeader::backRequested);
    // The keys press the button instead of emitting the signal, so they do nothing while display()
    // has it disabled at the source.
    for (const QKeySequence& keys :
         {QKeySequence(Qt::CTRL | Qt::Key_BracketLeft), QKeySequence(Qt::ALT | Qt::Key_Left)})
        connect(new QShortcut(keys, this), &QShortcut::activated, back, &QPushButton::click);
    // clicked does not come from setChecked(), so a state set by display() is not reported back as
    // the user's choice.
    connect(flat, &QCheckBox::clicked, this, &BrowserHeader::flatChosen);
    connect(show, &QPushButton::clicked, this, &BrowserHeader::showRequested);
}

void BrowserHeader::display(const BrowserHeaderContent& content) {
    const bool isOpen = !content.crumbs.isEmpty();
    back->setEnabled(content.crumbs.size() > 1);
    title->setVisible(!isOpen);
    path->setVisible(isOpen);
    displayCrumbs(content.crumbs);
    // The text must be set first, because displayCamera() reads it back to decide whether the chip
    // is visible.
    cameraName->display(content.camera);
    displayCamera();
    flat->setChecked(content.isFlat);
    flat->setVisible(isOpen);
    show->setVisible(isOpen);
}

void BrowserHeader::resizeEvent(QResizeEvent*) {
    displayCamera();
}

// The first thing to go when there is little room.
void BrowserHeader::displayCamera() {
    // The header may be as narrow as 250 pixels, so from there up to 359 the camera is hidden even
    // when it is known.
    constexpr int enough = 360;
    camera->setVisible(!cameraName->text().isEmpty() && width() >= enough);
}

void BrowserHeader::displayCrumbs(const QStringList& names) {
    // Stores the new names and compares the old ones in one go; with an unchanged path the buttons
    // stay as they are.
    if (std::exchange(shown, names) == names) return;
    while (QLayoutItem* item = crumbs->takeAt(0)) {
        // A crumb's own click may have led here, so the button is not deleted on the spot but
        // later, from the event loop. The stretch at the end has no widget.
        if (item->widget()) item->widget()->deleteLater();
        delete item;
    }
    for (int index = 0; index < names.size(); ++index) {
        if (index > 0) crumbs->addWidget(new SymbolView(9, Symbol::chevronRight, DS::textTertiary));
        auto* crumb = new Button(names[index], Button::Kind::quiet);
        crumb->setFont(index == names.size() - 1 ? DS::bodyStrong : DS::body);
        // Crumb 0 is the source and sends -1; crumb 1 sends 0, the first folder of the browser's
        // stack.
        connect(crumb, &QPushButton::clicked, this, [this, index] { emit crumbChosen(index - 1); });
        crumbs->addWidget(crumb);
    }
    crumbs->addStretch();
}
