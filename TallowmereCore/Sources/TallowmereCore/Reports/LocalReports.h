#pragma once

#include "Reports/CardReport.h"

// What lies of a production on this computer: a folder for each shooting day, with the reports and stills of
// its cards.
//
// They are found by the cards' records: the name of a project can be corrected, and two projects can have the
// same one.
namespace LocalReports {

bool isLocal(const QString& file);

// The folder of a project's day. `cards` are all cards of the history. None when the day is no folder name.
std::optional<QString> folder(const QUuid& project, const QString& projectName, const QString& day,
                              const QList<CardRecord>& cards);
// The same for a card, whose report stays where it is.
std::optional<QString> folder(const CardRecord& card, const QString& projectName,
                              const QList<CardRecord>& cards);

// What a card's last report says. None when it has none, or it cannot be read.
std::optional<CardReport> cardReport(const CardRecord& card);
QList<CardReport> cardReports(const QList<CardRecord>& cards);  // by roll

// The reports of these cards and that of the day, by name. Two can have the same name.
QList<QString> pdfs(const Project& project, const QString& day, const QList<CardRecord>& cards);

}  // namespace LocalReports
