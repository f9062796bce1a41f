// The player with picture, with sound alone, and with a clip that can't be played here.
#include "Media/PlayerScreen.h"
#include "Media/PlayerSheet.h"
#include "Scene.h"

namespace {

// Shows the player in four conditions, each built by make, which gives a PlayerSheet its title,
// its playback state and its picture. The sound and blind scenes start from the shared playback
// and change a copy. The sky and hills painted here serve as the film picture, so no clip has to
// be decoded.
QImage evening() {
    QImage image(1920, 1080, QImage::Format_RGB32);
    QPainter painter(&image);
    QLinearGradient sky(0, 0, 0, 1080);
    sky.setColorAt(0, QColor(38, 52, 92));
    sky.setColorAt(0.7, QColor(231, 150, 98));
    painter.fillRect(image.rect(), sky);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(26, 30, 44));
    painter.drawEllipse(QPointF(500, 1300), 1100, 520);
    painter.drawEllipse(QPointF(1600, 1350), 900, 500);
    return image;
}

QWidget* make(const QString& name, const PlayerState& state, const QImage& picture = {}) {
    const BrowseEntry clip{.path = name, .name = name};
    ClipMetadata meta(name, name);
    meta.model = u"ILME-FX6V"_s;
    meta.codecName = u"H.264 (AVC)"_s;
    meta.chromaSubsampling = u"4:2:2"_s;
    meta.bitDepth = 10;
    meta.colorProfile = u"S-Log3"_s;
    auto* sheet = new PlayerSheet(name, nullptr);
    // The title gets metadata only when there is a picture; the other scenes pass none.
    sheet->display(playerTitle(clip, clip, picture.isNull() ? std::nullopt : std::optional(meta)));
    sheet->screen().display(playerScreen(state));
    sheet->screen().displayPicture(picture);
    return sheet;
}

// Paused at 47.48 of 187.2 seconds, about a quarter in; at 25 pictures per second that is picture
// 1187.
const Playback half{.position = 47.48, .duration = 187.2, .pictureRate = 25, .isPlaying = false};

QWidget* sound() {
    Playback playback = half;
    playback.hasPictures = false;
    playback.isPlaying = true;
    return make(u"T001.WAV"_s, {playback});
}

QWidget* blind() {
    Playback playback = half;
    playback.isBlind = true;
    return make(u"A005_C001.braw"_s, {playback});
}

const Scene scenes[] = {
    {u"player-picture"_s, [] { return make(u"A005C002_261231AB.MXF"_s, {half}, evening()); }, {960}},
    {u"player-sound"_s, sound, {960}},
    {u"player-blind"_s, blind, {960}},
    {u"player-undecodable"_s,
     [] {
         // A default playback with the second field of the state set to true.
         return make(u"A005_C003.ari"_s, {{}, true});
     },
     {960}},
};

}  // namespace
