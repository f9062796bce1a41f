#pragma once

#include "Reports/CardReport.h"

// One clip in the lists for the editors.
struct ExportClip {
    ClipMetadata meta;
    QString file;  // the clip's full path on a backup drive
    QString roll;
    QString cameraName;
    QString day;
    qint64 dayNumber = 0;
    std::optional<QString> model;  // as the plan or the report knows it
};

// The lists with which clips are handed to the editors. They stay readable whatever the clips are called.
namespace MetadataExport {

QString clipCSV(const CardReport& report);
QString resolveCSV(const QList<ExportClip>& clips);

// An Avid log has one frame rate for all of its clips.
struct AvidLog {
    QString ending;  // of its file's name: ".ale", and "_50fps.ale" beside it
    QString content;
};
// The first one has the rate of the first clip, and is there also without clips. Every other rate has its
// own.
QList<AvidLog> ale(const QList<ExportClip>& clips);
QString fcp7XML(const QList<ExportClip>& clips, const QString& binName);

}  // namespace MetadataExport
