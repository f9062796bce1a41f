/*
 * Gives a card's kind its symbol, and puts camera name and model on one line without empty or
 * repeated parts.
 */
#include "Components/CardIdentity.h"

Symbol symbolOf(CardKind kind) {
    switch (kind) {
        case CardKind::video:
            return Symbol::video;
        case CardKind::audio:
            return Symbol::sound;
        case CardKind::photo:
            return Symbol::photo;
        case CardKind::unknown:
            break;
    }
    return Symbol::unknown;
}

QString cameraLine(const QString& name, const QString& model) {
    QStringList parts{name, model};
    // An empty part would leave a dangling dot.
    parts.removeAll(QString());
    parts.removeDuplicates();  // a sound card has one name for both
    return parts.join(u" · "_s);
}
