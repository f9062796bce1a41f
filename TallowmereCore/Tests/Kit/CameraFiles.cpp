/*
 * Builds byte strings with the outer structure of QuickTime, MXF and Sony sidecar files, and
 * makeSonyClip puts a clip and its sidecar next to each other on a card.
 */
#include "Kit/CameraFiles.h"

#include <QtEndian>

#include "Kit/TestFiles.h"

QByteArray CameraFiles::atom(const char* type, const QByteArray& body) {
    QByteArray size(4, 0);
    // The size counts itself and the type, four bytes each: a body of 7 bytes gives 15.
    qToBigEndian(quint32(8 + body.size()), size.data());
    return size + type + body;
}

QByteArray CameraFiles::movie(const QByteArray& picture) {
    return atom("ftyp") + atom("mdat", picture) + atom("moov");
}

QByteArray CameraFiles::mxf(const QByteArray& body) {
    return body + QByteArray::fromHex("060e2b34020501010d01020101040400") + "footer";
}

QByteArray CameraFiles::SonySidecar::xml() const {
    // All six values go in with one call, so a percent sign in one isn't expanded again.
    return u"<NonRealTimeMeta><CreationDate value=\"%1\"/><VideoFormat><VideoFrame videoCodec=\"%2\" formatFps=\"%5\"/></VideoFormat><Device manufacturer=\"Sony\" modelName=\"%3\" serialNo=\"%4\"/>%6"
           "</NonRealTimeMeta>"_s.arg(created, codec, model, serial, rate, timecode)
               .toUtf8();
}

void CameraFiles::makeSonyClip(const QString& card, const QString& name, const SonySidecar& sidecar,
                               const QByteArray& body) {
    const QString path = card + u"/XDROOT/Clip/"_s + name;
    TestFiles::write(path + u".MXF"_s, mxf(body));
    TestFiles::write(path + u"M01.XML"_s, sidecar.xml());
}
