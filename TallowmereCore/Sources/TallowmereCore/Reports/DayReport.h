#pragma once

#include "History/CardRecord.h"
#include "Projects/DayPlan.h"
#include "Projects/Project.h"

// One shooting day of a project: its cards with their copies, what the plan still expects, and the day's
// problems.
struct DayReport {
    struct CardLine {
        QString cardName;
        QString roll;
        QString cameraName;
        std::optional<QString> model;
        CardKind kind = CardKind::unknown;
        quint64 totalBytes = 0;
        qint64 clipCount = 0;
        CardStatus status = CardStatus::copying;
        bool safeToFormat = false;
        QList<QString> copies;  // the names of the drives
        QMap<QString, QString> reportSHA256;

        JSON_FIELDS(CardLine, cardName, roll, cameraName, model, kind, totalBytes, clipCount, status,
                    safeToFormat, copies, reportSHA256)
        bool operator==(const CardLine&) const = default;
    };

    // One device of the day plan.
    struct PlanLine {
        QString label;
        DeviceKind kind = DeviceKind::other;
        qint64 expected = 0;
        QList<QString> copied;  // the rolls of its verified cards
        qint64 missing = 0;

        JSON_FIELDS(PlanLine, label, kind, expected, copied, missing)
        bool operator==(const PlanLine&) const = default;
    };

    Date generatedAt;
    ReportLanguage language = ReportLanguage::de;
    QString project;
    QString production;
    QString dit;
    QString day;
    qint64 dayNumber = 0;
    QList<CardLine> cards;  // by camera, then by roll
    quint64 totalBytes = 0;
    QList<QString> missingRolls;  // gaps in the numbering
    QList<PlanLine> plan;
    std::optional<bool> planComplete;  // none without a day plan
    QMap<QString, QString> drives;     // where each backup drive is stored
    QList<Issue> issues;               // the caller adds what the day close found
    // In the file: the checksums of every version that this computer wrote, so that the next one replaces
    // them.
    std::optional<QList<QString>> writtenSHA256 = {};

    // Never fails. `records` may hold other days and projects too. Without a language the report has the
    // project's. `otherRolls` are no gaps: their cards were copied again under another roll.
    static DayReport build(const Project& project, const QString& day, const QList<CardRecord>& records,
                           const std::optional<DayPlan>& plan, const QList<Issue>& timecodeIssues,
                           std::optional<ReportLanguage> language, Date now,
                           const QStringList& otherRolls = {});

    // Which shooting day it is. Cards that were copied on it may be of another one, by their cameras' clocks.
    static qint64 numberOf(const Project& project, const QString& day, const QList<CardRecord>& records);

    JSON_FIELDS(DayReport, generatedAt, language, project, production, dit, day, dayNumber, cards, totalBytes,
                missingRolls, plan, planComplete, drives, issues, writtenSHA256)
    bool operator==(const DayReport&) const = default;
};
