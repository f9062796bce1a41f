/*
 * Hands a text to a separate tool through a file in a temporary folder, python3 for CSV and
 * xmllint for XML, and takes the answer from its output.
 */
#include "Kit/OtherPrograms.h"

#include "Kit/Command.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Support/JSON.h"

QList<QStringList> OtherPrograms::readCSV(const QString& list) {
    const TemporaryFolder folder;
    TestFiles::write(folder.path("list.csv"), list.toUtf8());
    return fromJSON<QList<QStringList>>(parseJSON(runTool(
        "python3", {"-c",
                    "import csv, json, sys\n"
                    "print(json.dumps(list(csv.reader(open(sys.argv[1], encoding='utf-8', newline='')))))",
                    folder.path("list.csv")})));
}

QString OtherPrograms::readXML(const QString& list, const QString& xpath) {
    const TemporaryFolder folder;
    TestFiles::write(folder.path("list.xml"), list.toUtf8());
    QString text =
        QString::fromUtf8(runTool("xmllint", {"--xpath", "string(" + xpath + ")", folder.path("list.xml")}));
    // xmllint ends its output with a line break that isn't part of the value.
    text.chop(1);
    return text;
}
