#pragma once

#include <QImage>

#include "Files/RawIO.h"
#include "Support/CancelToken.h"
#include "Support/Observable.h"
#include "Support/Record.h"

// How far a clip is, as the program says that plays it.
struct Playback {
    double position = 0, duration = 0;  // in seconds
    double pictureRate = 0;             // per second
    bool isPlaying = true;
    bool isWaiting = false;   // for the drive, or a picture
    bool hasPictures = true;  // or only sound
    bool isBlind = false;     // there is no decoder for its pictures here

    JSON_FIELDS(Playback, position, duration, pictureRate, isPlaying, isWaiting, hasPictures, isBlind)
    bool operator==(const Playback&) const = default;
};

// Plays a clip in a program of its own: a clip that breaks it, and a card that hangs, only stop the clip.
// changed() says that there is a new picture, or something else to show.
class ClipPlayer : public Observable {
    Q_OBJECT
public:
    // Ends when `end` says so, and holds it for as long as the clip is open.
    ClipPlayer(const QString& clip, std::shared_ptr<const CancelToken> end);
    ~ClipPlayer() override;

    const std::optional<Playback>& playback() const { return playback_; }  // none before it has begun
    const QImage& picture() const { return picture_; }                     // the newest one, upright
    bool hasFailed() const { return failed; }  // it can't be played here, or not any more

    void play() { send(u"play"_s); }
    void pause() { send(u"pause"_s); }
    void step(int pictures) { send(u"step %1"_s.arg(pictures)); }  // below 0 back; it pauses
    void seek(double seconds) { send(u"seek %1"_s.arg(seconds, 0, 'f', 4)); }
    void setVolume(int percent) { send(u"volume %1"_s.arg(percent)); }
    void setSize(const QSize& pixels);  // into which the pictures shall fit
    void stop();

private:
    struct News;
    void send(const QString& command);
    void takeNews();

    const std::shared_ptr<CancelToken> cancel;
    const std::shared_ptr<News> news;
    RawIO::File commands;
    std::optional<Playback> playback_;
    QImage picture_;
    bool failed = false;
};
