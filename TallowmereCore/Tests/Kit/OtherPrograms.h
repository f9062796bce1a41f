#pragma once

#include <QStringList>

// Lists as other programs read them.
namespace OtherPrograms {

QList<QStringList> readCSV(const QString& list);
QString readXML(const QString& list, const QString& xpath);  // as a text

}  // namespace OtherPrograms
