#pragma once

#include <QStringList>

#include "History/CardRecord.h"
#include "Projects/Project.h"

// Camera models on which somebody has tried that the card lock works.
namespace LockModels {

QStringList tested();  // sorted
void setTested(const QString& model, bool isTested);

// All models that the user may want to try: those of the project and of all earlier cards.
QStringList known(const QList<CameraEntry>& cameras, const QList<CardRecord>& history);

}  // namespace LockModels
