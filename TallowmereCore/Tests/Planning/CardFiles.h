#pragma once

#include <QtEndian>

#include "Kit/TestFiles.h"

// Small files as cameras write them.
namespace CardFiles {

inline QByteArray atom(const char* type, const QByteArray& body = {}) {
    QByteArray size(4, 0);
    qToBigEndian(quint32(8 + body.size()), size.data());
    return size + type + body;
}

// A whole movie, as far as its structure goes.
inline QByteArray movie() {
    return atom("ftyp") + atom("mdat", "picture") + atom("moov");
}

// A whole MXF file, likewise.
inline QByteArray mxf() {
    return "head" + QByteArray::fromHex("060e2b34020501010d01020101040400") + "foot";
}

inline QByteArray sonySidecar(const QString& model, const QString& serial,
                              const QString& created = u"2026-03-01T12:00:00+01:00"_s,
                              const QString& gamma = u"s-log3"_s, const QString& codec = u"AVC"_s) {
    return u"<NonRealTimeMeta><CreationDate value=\"%3\"/><VideoFormat><VideoFrame videoCodec=\"%5\" "
           "formatFps=\"25p\"/></VideoFormat><Device manufacturer=\"Sony\" modelName=\"%1\" serialNo=\"%2\"/>"
           "<AcquisitionRecord><Group name=\"CameraUnitMetadataSet\"><Item name=\"CaptureGammaEquation\" "
           "value=\"%4\"/></Group></AcquisitionRecord></NonRealTimeMeta>"_s
               .arg(model, serial, created, gamma, codec)
               .toUtf8();
}

// A clip with its sidecar on an XDCAM card: "A001C001_260301AB".
inline void sonyClip(const QString& card, const QString& name, const QByteArray& sidecar) {
    TestFiles::write(card + u"/XDROOT/Clip/"_s + name + u".MXF"_s, mxf());
    TestFiles::write(card + u"/XDROOT/Clip/"_s + name + u"M01.XML"_s, sidecar);
}

}  // namespace CardFiles
