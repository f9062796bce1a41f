#pragma once

#include "Platform/Desktop.h"
#include "Projects/Project.h"

struct CardRecord;

// The mail that brings the day report to the production, in the language of the interface. It still needs its
// attachment. `hasProblems`: the check of the drives found some.
Desktop::Mail reportMail(const Project& project, const QString& day, const QList<CardRecord>& cards,
                         bool hasProblems);
