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
//     EXPECT_TRUE(set.isBackedUp(set.lastOn(set.cards[0])));
//     const QString what = set.goOn();
class FilmSet {
public:
    struct Card {
        std::shared_ptr<TestDrive> medium;
        std::unique_ptr<Camera> camera;
        bool isOfBatch = false;  // another one has its number
    };
    struct Drive {
        std::shared_ptr<TestDrive> disk;
        QSet<QString> holds = {};     // the checksums of its files when it was last connected
        QSet<QString> everHeld = {};  // whatever became of them
        // Only its name and the number of its dock tell that it was erased elsewhere. In another dock, nobody
        // can know that what lay there before has gone.
        bool changesDocks = false;
        QSet<QString> believed = {};
    };
    using Files = QMap<QString, QString>;  // checksums by relative path

    // What a camera had on a card when that was inserted. Nothing else tells which card it is: its clips are
    // on no other one, whatever numbers that has.
    struct Footage {
        const TestDrive* medium = nullptr;
        QString volumeID;
        Files files;
        QSet<QString> clips;                 // the same as clipsOf() gives them
        Files allFiles;                      // also those that no camera has recorded
        QString day;                         // the shooting day, by the computer's clock
        bool isRead = false;                 // the application has seen all of it
        std::optional<int> takenOffAt = {};  // somebody knows that it lies on so few drives
    };

    struct Options {
        bool playable = false;   // the clips
        bool movesClock = true;  // that of this process
        // Disks whose numbers say nothing: two cards of one batch, drives that are used in turn in one dock,
        // and an SSD that a camera records on, with the number of a drive or taken for one. Also the editors'
        // drive.
        bool hasTwins = false;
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

    // All that somebody has to know of. What the application never read is forgotten when it reads a card
    // with the same number: nobody can tell whose that was.
    const QList<Footage>& footage() const { return seen; }
    Footage lastOn(const Card& card) const { return recorded.value(card.medium.get()); }
    void noteAllRead();  // whatever is inserted
    void noteTakenOff(const std::function<bool(const Footage&)>& isMeant);
    // Whether the application knows it. Asked when a card is pulled.
    std::function<bool(const Footage&)> isKnown = [](const Footage&) { return true; };

    // How a clip is known in a list of files: by its name, size and date.
    static QSet<QString> clipsOf(const QMap<QString, quint64>& sizes, const QMap<QString, qint64>& dates);

    QList<const TestDrive*> mountedCards() const;  // the application may have ejected one that is inserted
    bool isSSD(const TestDrive* medium) const { return ssd && ssd == medium; }
    QString nameOf(const TestDrive* medium) const;  // for people
    QStringList state() const;                      // the same as FilmCrew::state()

    // On how many drives all of these clips lie whole, besides the medium itself.
    int drivesWith(const Footage& footage) const { return drivesWith(footage, &Drive::holds); }
    bool isBackedUp(const Footage& footage) const { return drivesWith(footage) >= 2; }
    // The same, as if no drive had ever lost anything: the application may need a moment to notice that.
    bool wasBackedUp(const Footage& footage) const { return drivesWith(footage, &Drive::everHeld) >= 2; }
    bool wasCopied(const Footage& footage) const { return drivesWith(footage, &Drive::everHeld) > 0; }
    // Somebody knows that it is not backed up, and nothing has happened with it since.
    bool isTakenOff(const Footage& footage) const;

    // What has changed since on disks on which a camera has recorded, and on the editors' drive.
    QStringList writtenTo() const;

    int random(int below) { return int(generator() % unsigned(below)); }
    template <class List>
    auto& any(List& list) {
        return list[random(int(list.size()))];
    }

    std::vector<Card> cards;    // the last one may be an SSD, which is among the drives, too
    std::vector<Drive> drives;  // first those of the projects
    static constexpr int projectDrives = 3;
    std::unique_ptr<TestDrive> editors;  // their drive, with nothing but what they got from us

private:
    void look(Drive& drive);
    void noteRead(qsizetype insertion);
    qsizetype lastInsertion(const TestDrive* medium) const;  // or -1
    int drivesWith(const Footage& footage, QSet<QString> Drive::*held) const;
    QString changeDock(Drive& drive);
    QString exchangeTwins();

    const Options options;
    std::mt19937 generator;
    int steps = 0;
    const TestDrive* ssd = nullptr;
    QMap<const TestDrive*, Footage> recorded;  // what their cameras have left on the cards
    QList<Footage> seen;                       // the last insertion last
    Files handedOver;                          // on the editors' drive
};
