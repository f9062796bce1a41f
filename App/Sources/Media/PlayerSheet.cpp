/*
 * Builds the window that plays one clip, with a strip for the name, the format and two buttons
 * above the picture. playerTitle works out the texts without touching a widget, and display puts
 * them into the labels, so they can be replaced while the window is open. Full screen is switched
 * from the picture and hides the strip. Closing goes through reject, which leaves full screen
 * first and closes only when asked again.
 */
#include "Media/PlayerSheet.h"

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Media/PlayerScreen.h"

PlayerTitle playerTitle(const BrowseEntry& clip, const std::optional<BrowseEntry>& selection,
                        const std::optional<ClipMetadata>& meta) {
    PlayerTitle title{.name = clip.name};
    // The metadata may belong to another clip, and its format must not end up beside this name.
    // Without a match of the paths, the format stays empty.
    if (!meta || !selection || selection->path != clip.path) return title;
    QStringList parts;
    const auto add = [&](const std::optional<QString>& part) {
        if (part && !part->isEmpty()) parts << *part;
    };
    add(meta->model);
    add(meta->codecName ? meta->codecName : meta->codec);
    add(meta->chromaSubsampling);
    if (meta->bitDepth) parts << u"%1 Bit"_s.arg(*meta->bitDepth);
    add(meta->colorProfile);
    title.format = parts.join(u" · "_s);
    return title;
}

PlayerSheet::PlayerSheet(const QString& clip, QWidget* window)
    : SheetWindow(clip, window),
      head(new QWidget),
      name(new Label(DS::title2, DS::textPrimary, Label::Fit::shortened)),
      format(new Label(DS::caption, DS::textSecondary, Label::Fit::shortened)),
      picture(new PlayerScreen) {
    auto* show =
        new Button({}, Button::Kind::quiet, Symbol::folder, ui(u"Im Finder zeigen"_s, u"Show in Finder"_s));
    auto* close = new Button(ui(u"Schließen"_s, u"Close"_s));
    auto* row = new QHBoxLayout(head);
    row->setContentsMargins(12, 12, 12, 12);
    row->setSpacing(8);
    row->addWidget(name);
    row->addWidget(format);
    row->addStretch(1);
    row->addWidget(show);
    row->addWidget(close);
    auto* column = columnIn(this, 0);
    column->addWidget(head);
    column->addWidget(picture, 1);
    setMinimumSize(960, 600);
    // A window of 1600 × 1000 gives 1472 × 920. One of 1000 × 600 would give 920 × 552, which the
    // minimum size raises to 960 × 600.
    if (window) resize(window->window()->size() * 0.92);
    picture->setFocus();

    connect(show, &QPushButton::clicked, this, &PlayerSheet::showRequested);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    connect(picture, &PlayerScreen::fullScreenToggled, this, &PlayerSheet::toggleFullScreen);
}

void PlayerSheet::display(const PlayerTitle& title) {
    name->display(title.name);
    format->display(title.format);
}

void PlayerSheet::toggleFullScreen() {
    // Flips the full-screen bit alone, so a maximised window is still maximised afterwards.
    setWindowState(windowState() ^ Qt::WindowFullScreen);
    head->setVisible(!isFullScreen());
}

void PlayerSheet::reject() {
    if (isFullScreen()) return toggleFullScreen();
    SheetWindow::reject();
}
