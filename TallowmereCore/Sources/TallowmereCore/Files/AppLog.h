#pragma once

#include <QString>

// The application's log: one line for each event worth keeping, in a file that stays small. Writing returns
// at once and never fails visibly. Any thread.
namespace AppLog {

void write(const QString& text);

// Waits until every line written before is in the file.
void flush();

QString path();
QString oldPath();

}  // namespace AppLog
