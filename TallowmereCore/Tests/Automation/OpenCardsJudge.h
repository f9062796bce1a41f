#pragma once

#include <map>

#include "FakeFilmSet.h"

// Knows what really lies where, and compares it with what the program shows.
//
// A clip is open while it lies whole on less than two drives, and so is a card while nobody could read it.
// Until that changes, or somebody takes off a row or the line that told of just that, Today names it and the
// light is not green. What is called safe to format has nothing open on it.
class OpenCardsJudge {
public:
    explicit OpenCardsJudge(FakeFilmSet& set);

    void noteDeleted(int clip) { clips.erase(clip); }  // somebody wanted that
    void noteTakenOff(const KnownCard& row);

    QStringList falseWords() const;

private:
    struct Clip {
        int card = 0;
        struct Excuse {  // somebody has taken it off, when so many drives had it
            int drives = 0;
            bool isOfCopy = false;  // else of what was only seen
        };
        std::optional<Excuse> excuse = {};
    };
    struct Told {
        Clips clips;
        QSet<int> unread;
    };
    void noteRead(int card);
    Told told(const KnownCard& row) const;  // with all that may be on its card
    bool isOpen(int clip) const;
    QStringList unnamed() const;
    QStringList calledSafe() const;
    QString describe(int clip) const;

    const FakeFilmSet& set;
    std::map<int, Clip> clips;  // that the program has seen
    QSet<int> unread;           // cards that nobody has read since they came, nor taken off
};
