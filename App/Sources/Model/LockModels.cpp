/*
 * Keeps the tested camera models in the preferences and gathers the models to offer. Lists pass
 * through a set on their way, so duplicates vanish, and they come out sorted.
 */
#include "Model/LockModels.h"

#include "Platform/Preferences.h"
#include "Support/Text.h"

namespace {

QStringList sorted(const QSet<QString>& models) {
    QStringList list(models.begin(), models.end());
    std::sort(list.begin(), list.end(), Text::precedes);
    return list;
}

}  // namespace

QStringList LockModels::tested() {
    const QStringList stored = Preferences::lockTestedModels.value();
    return sorted(QSet<QString>(stored.begin(), stored.end()));
}

void LockModels::setTested(const QString& model, bool isTested) {
    // Reads, changes and stores the whole list, so setting a model twice changes nothing.
    const QStringList stored = tested();
    QSet<QString> models(stored.begin(), stored.end());
    if (isTested)
        models.insert(model);
    else
        models.remove(model);
    Preferences::lockTestedModels.set(sorted(models));
}

QStringList LockModels::known(const QList<CameraEntry>& cameras, const QList<CardRecord>& history) {
    QSet<QString> models;
    for (const CameraEntry& camera : cameras) models.insert(camera.model);
    for (const CardRecord& card : history)
        if (card.model) models.insert(*card.model);
    // An empty model name is nothing to choose from.
    models.remove(QString());
    return sorted(models);
}
