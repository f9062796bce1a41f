#pragma once

#include <QByteArray>
#include <QString>

// Files as cameras write them, as far as their structure goes.
namespace CameraFiles {

QByteArray atom(const char* type, const QByteArray& body = {});
QByteArray movie(const QByteArray& picture = "picture");  // a whole QuickTime file
QByteArray mxf(const QByteArray& body = {});              // a whole MXF file

struct SonySidecar {
    QString model = u"ILME-FX6V"_s;
    QString serial = u"1"_s;
    QString created = u"2026-03-01T12:00:00+01:00"_s;
    QString codec = u"AVC_3840_2160_HP@L51"_s;
    QString rate = u"25p"_s;
    QString timecode = {};  // the LtcChangeTable element

    QByteArray xml() const;
};

// A clip of an XDCAM card, with its sidecar: "A001C001_260301AB".
void makeSonyClip(const QString& card, const QString& name, const SonySidecar& sidecar = {},
                  const QByteArray& body = {});

}  // namespace CameraFiles
