/*
 * Keeps one player sheet in step with the browser's player. follow() runs on each change of the
 * browser and closes or opens the sheet when the player is another one; open() connects the
 * sheet's controls to that player, and draw() brings its state and picture to the screen.
 */
#include "Media/LivePlayer.h"

#include "Media/PlayerScreen.h"

namespace {

// Has to equal inInspector in MediaPage.cpp, since a wish names the side along with the entry.
constexpr int pictureSide = 300;  // of the inspector's, which has been loaded
constexpr double soundStep = 5;   // seconds

}  // namespace

LivePlayer::LivePlayer(BrowserModel& browser, QWidget* page) : QObject(page), browser(browser), page(page) {
    connect(&browser, &Observable::changed, this, &LivePlayer::follow);
    connect(&browser.thumbnails(), &Observable::changed, this, &LivePlayer::draw);
}

void LivePlayer::follow() {
    if (player != browser.player()) {
        if (player) player->disconnect(this);
        // Set before the old sheet is closed: its finished handler then finds another player in
        // the browser and does not stop the new one.
        player = browser.player();
        if (sheet) sheet->done(QDialog::Rejected);
        sheet.clear();
        if (player) open();
    }
    // Repeated on each change, because metadata may come after the sheet has opened.
    if (sheet) sheet->display(playerTitle(clip, browser.state().selection, browser.state().meta));
}

void LivePlayer::open() {
    // Relies on the browser naming a playing entry whenever it has a player. The copy keeps title
    // and path when the selection moves on.
    clip = *browser.state().playing;
    sheet = new PlayerSheet(clip.name, page->window());
    connect(player.get(), &Observable::changed, this, &LivePlayer::draw);
    connect(sheet, &PlayerSheet::showRequested, this, [this] { BrowserModel::showInFileManager(clip.path); });
    connect(sheet, &QDialog::finished, this, [this, closed = player] {
        if (browser.player() == closed) browser.stopPlaying();
    });
    const PlayerScreen& screen = sheet->screen();
    connect(&screen, &PlayerScreen::playRequested, player.get(),
            [this](bool shallPlay) { shallPlay ? player->play() : player->pause(); });
    connect(&screen, &PlayerScreen::stepped, player.get(), [this](int pictures) {
        const auto& playback = player->playback();
        if (!playback) return;
        // Without pictures to show, a step goes by time: 2 steps move 10 seconds.
        if (playback->hasPictures && !playback->isBlind)
            player->step(pictures);
        else
            player->seek(playback->position + pictures * soundStep);
    });
    connect(&screen, &PlayerScreen::placeChosen, player.get(), [this](double place) {
        // The place is a fraction of the whole: 0.25 of 80 seconds seeks to 20.
        if (player->playback()) player->seek(place * player->playback()->duration);
    });
    connect(&screen, &PlayerScreen::volumeChosen, player.get(), &ClipPlayer::setVolume);
    connect(&screen, &PlayerScreen::resized, player.get(), &ClipPlayer::setSize);
    draw();
    sheet->open();
}

void LivePlayer::draw() {
    if (!sheet) return;
    const bool isUnseen = player->picture().isNull();
    sheet->screen().display(playerScreen({player->playback(), player->hasFailed()}));
    const bool hasNoDecoder = player->hasFailed() || (player->playback() && player->playback()->isBlind);
    if (!isUnseen)
        sheet->screen().displayPicture(player->picture());
    else if (hasNoDecoder)  // the camera may have made a picture of it
        sheet->screen().displayPicture(browser.thumbnails().picture({clip, pictureSide}).toImage());
}
