#include "History/ClipNote.h"

#include <QStringList>

QString ClipNote::line(ReportLanguage language) const {
    const bool german = language == ReportLanguage::de;
    QStringList pieces;
    if (good) pieces << (german ? QStringLiteral("★ Gut") : QStringLiteral("★ Good"));
    if (!scene.isEmpty()) pieces << (german ? QStringLiteral("Szene ") : QStringLiteral("Scene ")) + scene;
    if (!take.isEmpty()) pieces << QStringLiteral("Take ") + take;
    if (!comment.isEmpty()) pieces << comment;
    return pieces.join(QStringLiteral(" · "));
}
