#pragma once

#include "Kit/FakeDisks.h"
#include "Kit/TestQueue.h"

using Clips = QSet<int>;  // each is a number of its own: cameras use the same names again

// A card, or an SSD on which cameras record.
struct FakeCard {
    QString name;                       // of its volume
    std::optional<QString> volumeUUID;  // factories stamp whole batches alike, and some have none
    QString label = name;               // in stories
    bool isSSD = false;                 // a drive by its make, which waits for a click
    QMap<QString, int> clips = {};      // by path
    int nextName = 1;

    bool isReadable = true;      // its first clip, too, in this reader
    QString path = {};           // where it is mounted
    CardItemPtr item = nullptr;  // in the queue, since its disk has answered
    bool isRead = false;         // the program knows what is on it

    bool isInserted() const { return !path.isEmpty(); }
    Clips content() const { return {clips.begin(), clips.end()}; }
    // The program can't tell cards with the same one apart before it has read them.
    QString key() const { return keyOf(volumeUUID, name); }
    static QString keyOf(const std::optional<QString>& volumeUUID, const QString& name) {
        return volumeUUID.value_or(u"named "_s + name);
    }
};

struct FakeDrive {
    QString name;                     // and its volume UUID
    QMap<QUuid, Clips> folders = {};  // by record: the clips that lie there whole
};

// A film set without disks, so that thousands of steps take seconds: cards and drives are lists of clips, and
// a copy ends when the test says how. The queue and all that it knows of cards are real.
class FakeFilmSet {
public:
    FakeFilmSet();
    ~FakeFilmSet();

    // Everybody else knows them by their place here.
    std::vector<FakeCard> cards{{u"A"_s, u"ID_A"_s},
                                {u"B"_s, u"ID_B"_s},
                                {u"TWIN_1"_s, u"ID_TWINS"_s},
                                {u"TWIN_2"_s, u"ID_TWINS"_s},
                                {u"PLAIN"_s, {}},
                                {u"PLAIN"_s, {}, u"the other PLAIN"_s},
                                {u"SSD"_s, u"ID_SSD"_s, u"SSD"_s, true}};
    std::vector<FakeDrive> drives{{u"FILM_A"_s}, {u"FILM_B"_s}, {u"FILM_C"_s}};

    int record(int card);  // the clip
    void insert(int card);
    // The disk answers, and the program begins to read it; not while an interrupted copy of it still ends. An
    // SSD is only copied when somebody has chosen that.
    bool answer(int card, bool isChosen = false);
    void pull(int card);

    bool isCopying(int card) const { return copying(card) != nullptr; }
    // To so many drives. Without any, somebody has stopped it. False when it had not begun.
    bool endCopy(int card, int drives, CardStatus status = CardStatus::verified);
    bool copy(int card, int drives);  // from its coming to the end, in a good reader
    void lose(FakeDrive& drive, const QUuid& record);

    void chooseNextProject();
    void restart();  // without any card
    void settle();   // waits until the queue has nothing to do but to copy
    void look();     // only takes note of what it has read and begun until now

    std::function<void(int card)> onInserted, onRead;
    std::function<void(const Clips&)> onCopying;

    History& history() const { return *context->history; }
    AutomationController& program() const { return *queue; }
    int drivesWith(int clip) const;
    static Clips clipsOf(const CardRecord& record);  // also those whose copy has only begun
    static Clips clipsOf(const CardSight& sight);

private:
    struct Readers;
    void start();
    void end();
    CardItemPtr copying(int card) const;

    const TemporaryFolder folder;
    const std::shared_ptr<FakeVolumes> volumes = std::make_shared<FakeVolumes>();
    FakeDisks disks;
    std::shared_ptr<Readers> readers;
    ContextPtr context;
    std::unique_ptr<AutomationController> queue;
    QSet<QUuid> begun;  // the copies that run
    int clips = 0, visits = 0;
};
