#pragma once

#include <QString>

// Tells the copies that this program has made, here or on any other computer, from what cameras record: both
// can have hash lists. Reads the disk.
namespace OwnCopies {

// Whether a folder "ascmhl" has a list that was written for a copy of ours.
bool isListed(const QString& mhlFolder);

// Whether a volume holds one in its upper folders. `clip` is any clip there: the search begins around it.
bool areOn(const QString& volume, const QString& clip = {});

// The note that makes a folder a hand-over for the editors, and how it begins.
extern const QString handoverNote;
extern const QString handoverTitle;
bool isHandover(const QString& folder);
// Whether a volume holds one, and no copies: it is the editors' drive.
bool areOnlyForEditors(const QString& volume);

}  // namespace OwnCopies
