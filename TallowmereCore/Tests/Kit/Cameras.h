#pragma once

#include <QMap>
#include <QString>
#include <QStringList>

#include "Support/Date.h"

class TestDrive;

// A small model of a camera, or of another recorder, which fills a card as the real ones do and goes on with
// it: whatever it does, it also rewrites the small files in which it keeps its books. `card` is the card's
// folder, on a mounted disk image or anywhere else.
//
//     Camera camera(Camera::Model::fx6);
//     camera.shoot(card.path(), 2);
//     // … the card is copied …
//     camera.insert(card.path());
//     camera.shoot(card.path());
//
// The same steps always give the same files: a few KB each, and no two alike.
class Camera {
public:
    enum class Model {
        fx6,
        fx3,
        arri,
        red,
        blackmagic,
        canon,
        dji,
        olderDJI,
        gopro,
        recorder,
        pocketRecorder,
        photo,
    };
    static QList<Model> all();

    struct Options {
        QString letter = u"A"_s;
        int number = 1;         // each camera has its own, and with it other files
        bool playable = false;  // clips of two seconds, except where only the maker's own programs write them
        int megabits = 4;       // a second, of those clips
    };
    Camera(Model model, const Options& options);
    explicit Camera(Model model) : Camera(model, Options()) {}

    const char* name() const;  // "fx6"

    // Switches the camera on with the card in it.
    void insert(const QString& card);
    // Records clips, or whatever the model records. Drones and action cameras also take a photo after each
    // one. Gives the paths of what is new, without the files beside them.
    QStringList shoot(const QString& card, int takes = 1);
    // Deletes something that this camera recorded, with all that belongs to it.
    void erase(const QString& card, const QString& path);
    // The next clips have the names of the very first ones again, unless those are still on the card.
    void renumber();
    // Cinema cameras begin their next roll, and others go on counting.
    void format(const QString& card);
    // The same for a disk image: cinema cameras make a new file system, with a new id, and others only empty
    // the old one.
    void format(TestDrive& card);

    // The paths of all clips, sounds and photos on a card, sorted, without the files beside them.
    QStringList footage(const QString& card) const;
    // A clip or a file beside one, at its place on the card, is of this camera.
    bool hasMade(const QString& path) const;

    Date now = dateFromSeconds(1'772'366'400);  // by the camera's clock; 2026-03-01 12:00 UTC at first

private:
    struct Type;

    QString fill(const char* pattern, int number) const;
    QString record(const QString& card, const char* pattern, const QList<const char*>& beside);
    void write(const QString& card, const QString& path, const QByteArray& content) const;
    void keepBooks(const QString& card);
    QByteArray index(const QStringList& clips) const;
    QByteArray sidecar() const;
    void startOn(const QString& card);

    const Type& type;
    const Options options;
    int roll = 1;                          // of the card in the camera
    int lastRoll = 0;                      // of all cards
    QMap<int, int> next;                   // the number of the next clip, by roll
    int taken = 0;                         // ever recorded: each has other content
    QMap<QString, QStringList> belonging;  // files beside the clips, by the clips' paths
};
