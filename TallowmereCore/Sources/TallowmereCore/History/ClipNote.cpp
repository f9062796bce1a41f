/*
 * Joins the filled parts of a clip's note into one line. Empty parts leave no separator behind,
 * and an empty note gives an empty text.
 */
#include "History/ClipNote.h"

#include <QStringList>

QString ClipNote::line(ReportLanguage language) const {
    const bool german = language == ReportLanguage::de;
    QStringList pieces;
    if (good) pieces << (german ? u"★ Gut"_s : u"★ Good"_s);
    if (!scene.isEmpty()) pieces << (german ? u"Szene "_s : u"Scene "_s) + scene;
    if (!take.isEmpty()) pieces << u"Take "_s + take;
    if (!comment.isEmpty()) pieces << comment;
    return pieces.join(u" · "_s);
}
