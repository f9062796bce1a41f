#pragma once

#include "History/CardRecord.h"
#include "Platform/Desktop.h"
#include "Projects/Project.h"

// The mail that brings the day report to the production, in the language of the interface. It still needs its
// attachment. `hasProblems`: the check of the drives found some. `isSafe`: whether a card may be formatted.
Desktop::Mail reportMail(const Project& project, const QString& day, const QList<CardRecord>& cards,
                         bool hasProblems,
                         const std::function<bool(const CardRecord&)>& isSafe = &CardRecord::safeToFormat);
