#pragma once

#include <QMap>
#include <QSet>
#include <random>

#include "Kit/Cameras.h"
#include "Kit/TestDrive.h"

// A film set at random: cameras go on with their cards, cards and drives come and go, drives are erased or
// lose something, the clock is corrected and days pass. It also knows the truth, by comparing files: what lay
// on each card and drive when it was last connected.
//
//     FilmSet set(1);
//     set.connectAll();
//     // … the application copies …
//     set.look();
//     EXPECT_TRUE(set.isBackedUp(cardVolume));
//     const QString what = set.goOn();
class FilmSet {
public:
    struct Card {
        std::unique_ptr<TestDrive> medium;
        std::unique_ptr<Camera> camera;
    };
    struct Drive {
        std::unique_ptr<TestDrive> disk;
        QSet<QString> holds = {};     // the checksums of its files when it was last connected
        QSet<QString> everHeld = {};  // whatever became of them
    };
    using Files = QMap<QString, QString>;  // checksums by relative path

    struct Options {
        bool playable = false;   // the clips
        bool movesClock = true;  // that of this process
    };
    FilmSet(unsigned seed, const Options& options);
    explicit FilmSet(unsigned seed) : FilmSet(seed, Options()) {}
    ~FilmSet();

    // Lives through as many steps as FILM_SET_STEPS says, or until something is wrong. `step` gives what it
    // was, or nothing if it was not possible. All of them are returned.
    static QStringList live(int usualSteps, const std::function<QString()>& step,
                            const std::function<void(const QString& what)>& afterwards);
    static unsigned seed();  // FILM_SET_SEED, or 1

    // Something happens that does not need the application. Gives what it was, or nothing if it was not
    // possible.
    QString goOn();
    void connectAll();
    void insert(const Card& card);
    void inCamera(Card& card, const std::function<void(Camera&, const QString&)>& use);
    void pull(TestDrive& disk);
    void look();  // at the drives that are connected, once nobody writes there

    // Keeps all drives as they are at this moment, with whatever is half-written, and nobody writes there
    // `meanwhile`. goBack() makes them hold the same again, when whoever wrote there has gone.
    void keepMoment(const std::function<void()>& meanwhile);
    void goBack();

    QString volumeOf(const Card& card) const { return volumes.value(card.medium->image()); }
    // The footage that lay on a card's volume when it was last inserted.
    const Files onCard(const QString& volumeUUID) const { return seen.value(volumeUUID).files; }
    QStringList insertedCards() const { return seen.keys(); }  // whenever that was
    // Those that were inserted on this shooting day or later, or still are.
    QStringList cardsSince(const QString& day) const;
    bool isInserted(const QString& volumeUUID) const;
    QStringList mountedCards() const;  // volume UUIDs; the application may have ejected one that is inserted

    // On how many drives all of these files lie whole.
    int drivesWith(const Files& files) const;
    bool isBackedUp(const Files& files) const { return drivesWith(files) >= 2; }
    // The same, as if no drive had ever lost anything: the application may need a moment to notice that.
    bool wasBackedUp(const Files& files) const;
    bool wasCopied(const QString& checksum) const;

    int random(int below) { return int(generator() % unsigned(below)); }
    template <class List>
    auto& any(List& list) {
        return list[random(int(list.size()))];
    }

    std::vector<Card> cards;
    std::vector<Drive> drives;

private:
    struct Sight {
        Files files;
        QString day;  // the shooting day, by the computer's clock
    };

    void look(Drive& drive);

    const Options options;
    std::mt19937 generator;
    int steps = 0;
    QMap<QString, Sight> seen;       // by volume UUID
    QMap<QString, QString> volumes;  // the UUID of each medium's volume, by image
};
