#include "Support/Paths.h"

QString Paths::shortened(QString name, qsizetype bytes) {
    while (name.toUtf8().size() > bytes) name.chop(name.back().isLowSurrogate() ? 2 : 1);
    return name;
}
