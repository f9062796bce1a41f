/*
 * Reduces "ascmhl" folders to their existing roots, compared by canonical composed path but kept
 * as first spelled, so links count once.
 */
#include "MHL/MHLRoots.h"

#include <QFileInfo>

#include "MHL/MHLLocation.h"
#include "Support/Text.h"

void MHLRoots::add(const QString& mhlFolder) {
    const QString root = MHLLocation::dataRoot(mhlFolder);
    const QString real = QFileInfo(root).canonicalFilePath();  // empty when it does not exist
    const QString key = Text::composed(real);
    if (real.isEmpty() || seen.contains(key)) return;
    seen.insert(key);
    roots << root;
}
