#pragma once

#include <QCache>
#include <QPixmap>

#include "Browse/BrowseEntry.h"
#include "Model/DriveVisit.h"
#include "Support/Observable.h"

// The pictures of clips and photos. They are made in the background, a few at a time, and kept while there is
// room. changed() says that one has come, or will not come.
//
//     thumbnails.want(visit, {{clip, 220}, …});
//     painter.drawPixmap(box, thumbnails.picture({clip, 220}));
class Thumbnails : public Observable {
public:
    struct Wish {
        BrowseEntry entry;
        int side = 0;  // the longest side, in logical pixels
    };

    Thumbnails();

    // All that is on the screen now, the most urgent first. Whatever else was wanted is not made any more.
    void want(const DriveVisitPtr& visit, const QList<Wish>& wishes);

    QPixmap picture(const Wish& wish) const;  // null while there is none
    bool isAwaited(const Wish& wish) const;

    // Whether such a file may have one.
    static bool hasPicture(BrowseEntry::Kind kind);

private:
    void makeNext();
    void take(const QString& key, const QImage& picture);

    struct Waiting {
        QString key;
        Wish wish;
    };
    DriveVisitPtr visit;
    QCache<QString, QPixmap> pictures;
    QList<Waiting> waiting;
    QHash<QString, std::shared_ptr<CancelToken>> running;
    std::shared_ptr<int> atWork;  // how many are being made on this visit, with those that are cancelled
    QSet<QString> failed;         // on this visit: a card that comes back is tried again
};
