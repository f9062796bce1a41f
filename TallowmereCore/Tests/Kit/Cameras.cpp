/*
 * Plays a camera on a folder: each model is a row of path patterns, which fill() turns into paths.
 * Whatever is done to a card goes through startOn, which reads the roll off the card and makes
 * missing fixed files, and then keepBooks, which rewrites the index and the state file. Between
 * the two, record takes the next free number, writes the clip and the files beside it, and notes
 * them in belonging, where erase and hasMade look them up. The roll, the counters and the clock
 * live in the camera and go with it from card to card.
 */
#include "Kit/Cameras.h"

#include <QBuffer>
#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QImage>
#include <QRegularExpression>
#include <QTime>
#include <QtEndian>

#include "Kit/CameraFiles.h"
#include "Kit/TestClips.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Support/ISO8601.h"

// Paths hold {roll} "A001", {clip} "001", {number} "0001", {time} "120711", which is another one for each
// number, and {id}, two letters of the camera's own. {last} is the newest clip on the card, without its
// extension.
struct Camera::Type {
    const char* name = nullptr;
    const char* clip = nullptr;
    const char* device = nullptr;  // as Sony's files name it
    bool isCinema = false;
    QList<const char*> beside = {};  // each clip
    const char* photo = nullptr;     // taken after each clip, with the next number
    const char* index = nullptr;     // names all clips
    const char* state = nullptr;     // has other bytes each time, but always the same size
    QList<const char*> fixed = {};   // made when the card is new; folders end in "/"

    static const QList<Type>& all();
};

// In the order of Model.
const QList<Camera::Type>& Camera::Type::all() {
    // The constructor takes the enumerator's value as the index into this list, and Camera::all()
    // counts its rows, so a new model needs its row at the same position as in the enumeration.
    static const QList<Type> types{
        {.name = "fx6",
         .clip = "XDROOT/Clip/{roll}C{clip}_260301{id}.MXF",
         .device = "ILME-FX6V",
         .isCinema = true,
         .beside = {"XDROOT/Clip/{roll}C{clip}_260301{id}M01.XML",
                    "XDROOT/Clip/{roll}C{clip}_260301{id}R01.BIM",
                    "XDROOT/Thmbnl/{roll}C{clip}_260301{id}T01.JPG"},
         .index = "XDROOT/MEDIAPRO.XML",
         .state = "XDROOT/DISCMETA.XML",
         .fixed = {"PRIVATE/SONY/SONYCARD.IND", "XDROOT/Clip/", "XDROOT/Edit/", "XDROOT/Sub/"}},
        {.name = "fx3",
         .clip = "PRIVATE/M4ROOT/CLIP/C{number}.MP4",
         .device = "ILME-FX3",
         .beside = {"PRIVATE/M4ROOT/CLIP/C{number}M01.XML", "PRIVATE/M4ROOT/THMBNL/C{number}T01.JPG"},
         .index = "PRIVATE/M4ROOT/MEDIAPRO.XML",
         .state = "PRIVATE/M4ROOT/STATUS.BIN",
         .fixed = {"PRIVATE/SONY/SONYCARD.IND", "PRIVATE/M4ROOT/CLIP/", "PRIVATE/M4ROOT/SUB/", "DCIM/",
                   "AVF_INFO/AVIN0001.BNP", "AVF_INFO/AVIN0001.INP", "AVF_INFO/AVIN0001.INT"}},
        {.name = "arri",
         .clip = "{roll}R1{id}/{roll}C{clip}_260301_R1{id}.mov",
         .isCinema = true,
         .index = "{roll}R1{id}/{roll}R1{id}.ale"},
        {.name = "red",
         .clip = "{roll}_0301{id}.RDM/{roll}_C{clip}_0301{id}.RDC/{roll}_C{clip}_0301{id}_001.R3D",
         .isCinema = true,
         .beside = {"{roll}_0301{id}.RDM/{roll}_C{clip}_0301{id}.RDC/{roll}_C{clip}_0301{id}.RMD"},
         .state = "digital_magdynamic.bin",
         .fixed = {"digital_magazine.bin"}},
        {.name = "blackmagic",
         .clip = "{roll}_03011200_C{clip}.braw",
         .isCinema = true,
         .beside = {"{roll}_03011200_C{clip}.sidecar", "Proxy/{roll}_03011200_C{clip}.mp4"},
         .state = "{last}.sidecar"},
        {.name = "canon",
         .clip = "CONTENTS/CLIPS001/AA{number}/AA{number}01.MXF",
         .beside = {"CONTENTS/CLIPS001/AA{number}/AA{number}01.XML",
                    "CONTENTS/CLIPS001/AA{number}/AA{number}.CIF"},
         .state = "CONTENTS/CLIPS001/INDEX.MIF"},
        {.name = "dji",
         .clip = "DCIM/DJI_001/DJI_20260301{time}_{number}_D.MP4",
         .beside = {"DCIM/DJI_001/DJI_20260301{time}_{number}_D.LRF"},
         .photo = "DCIM/DJI_001/DJI_20260301{time}_{number}_D.JPG",
         .state = "MISC/IDX/DJI_001.IDX",
         .fixed = {"DCIM/DJI_001/"}},
        {.name = "olderDJI",
         .clip = "DCIM/100MEDIA/DJI_{number}.MP4",
         .photo = "DCIM/100MEDIA/DJI_{number}.JPG",
         .index = "MISC/IDX/100MEDIA.IDX",
         .fixed = {"DCIM/100MEDIA/"}},
        {.name = "gopro",
         .clip = "DCIM/100GOPRO/GX01{number}.MP4",
         .beside = {"DCIM/100GOPRO/GX01{number}.THM", "DCIM/100GOPRO/GL01{number}.LRV"},
         .photo = "DCIM/100GOPRO/GOPR{number}.JPG",
         .state = "MISC/version.txt",
         .fixed = {"DCIM/100GOPRO/", "Get_started_with_GoPro.url"}},
        {.name = "recorder",
         .clip = "26Y03M01/26Y03M01-T{clip}.WAV",
         .index = "26Y03M01/SOUNDREPORT.CSV",
         .state = "SOUNDDEV/STATE.BIN"},
        {.name = "pocketRecorder", .clip = "260301_{time}.WAV", .state = "SETTINGS.BIN"},
        {.name = "photo",
         .clip = "DCIM/100NCZ_8/DSC_{number}.NEF",
         .beside = {"DCIM/100NCZ_8/DSC_{number}.JPG"},
         .index = "DCIM/100NCZ_8/NC_FLLST.DAT",
         .fixed = {"DCIM/100NCZ_8/", "NIKON001.DSC"}},
    };
    return types;
}

namespace {

constexpr int smallestClip = 4'000;
constexpr int photoSize = 12'000;
constexpr int besideSize = 1'500;

// Noise, as far as the sound goes.
QByteArray wave(const QByteArray& sound) {
    // Unlike in a QuickTime atom, the size is little-endian and leaves out the eight bytes of name
    // and size.
    const auto chunk = [](const char* name, const QByteArray& body) {
        QByteArray size(4, 0);
        qToLittleEndian(quint32(body.size()), size.data());
        return name + size + body;
    };
    // The text always begins at byte 256, and the padding brings the body to 602 bytes.
    const QByteArray origin =
        QByteArray(256, 0) + QByteArray("SoundDev: Mixer 8 4FA3B2C1").leftJustified(346, 0);
    // PCM, one channel, 48,000 samples a second of 16 bits
    const QByteArray format = QByteArray::fromHex("0100010080bb00000077010002001000");
    return chunk("RIFF", "WAVE" + chunk("bext", origin) + chunk("fmt ", format) + chunk("data", sound));
}

// A small picture, and then more bytes, which nobody minds.
QByteArray photo(const QByteArray& noise) {
    QByteArray file;
    QBuffer buffer(&file);
    // The picture reads 8 rows of 24 bytes straight from the noise, without a copy, so the noise
    // must hold at least 192 bytes.
    QImage(reinterpret_cast<const uchar*>(noise.constData()), 8, 8, 24, QImage::Format_RGB888)
        .save(&buffer, "JPG");
    // Cut to the length of the noise, so that the size is the one asked for, however many bytes
    // the JPEG encoder wrote.
    return (file + noise).first(noise.size());
}

// A file with the structure that its kind has when the camera has finished it.
QByteArray finished(const QString& extension, const QByteArray& noise) {
    if (extension == u"MXF") return CameraFiles::mxf(noise);
    if (extension == u"MP4" || extension == u"mov") return CameraFiles::movie(noise);
    if (extension == u"WAV") return wave(noise);
    if (extension == u"JPG") return photo(noise);
    // Others, such as R3D, braw and NEF, stay plain noise.
    return noise;
}

// How ffmpeg writes a clip of this kind; none when it can't.
QString codec(const QString& extension) {
    // The text follows "-c:v" in record's arguments, which is why it can go on with an option for
    // the sound.
    if (extension == u"MXF") return u"mpeg2video -c:a pcm_s16le"_s;
    if (extension == u"MP4") return u"mpeg4"_s;
    if (extension == u"mov") return u"prores_ks -c:a pcm_s16le"_s;
    return {};
}

}  // namespace

// The reference to the row stays valid as long as the program runs, because the list is static and
// constant.
Camera::Camera(Model model, const Options& options) : type(Type::all()[int(model)]), options(options) {}

QList<Camera::Model> Camera::all() {
    QList<Model> models;
    for (int i = 0; i < Type::all().size(); ++i) models << Model(i);
    return models;
}

const char* Camera::name() const {
    return type.name;
}

void Camera::insert(const QString& card) {
    // The roll must be known before the books are written, since a path such as arri's index
    // contains it.
    startOn(card);
    keepBooks(card);
}

QStringList Camera::shoot(const QString& card, int takes) {
    startOn(card);
    QStringList recorded;
    for (int i = 0; i < takes; ++i) {
        recorded << record(card, type.clip, type.beside);
        // The photo uses up a number of its own: on an empty card, a new dji records clip 0001 and
        // then photo 0002.
        if (type.photo) recorded << record(card, type.photo, {});
        keepBooks(card);
    }
    return recorded;
}

void Camera::erase(const QString& card, const QString& path) {
    startOn(card);
    // The entry in belonging stays, so hasMade still knows the files after they are gone.
    for (const QString& file : belonging[path] + QStringList{path}) QFile::remove(card + u'/' + file);
    const QString folder = path.section(u'/', 0, -2);
    // Only red has such folders. rmdir takes away nothing but an empty folder, and the .RDM folder
    // around it stays.
    if (folder.endsWith(u".RDC"_s)) QDir(card).rmdir(folder);  // the clip's own
    keepBooks(card);
}

void Camera::renumber() {
    // Without its counters each roll begins at 1 again, and record steps over numbers that are
    // still on the card. A cinema card with clips also keeps its roll, because startOn reads it
    // anew.
    next.clear();
    roll = 1;
    lastRoll = 0;
}

void Camera::format(const QString& card) {
    // Hidden and system entries have to be asked for, or they would survive the formatting.
    for (const QFileInfo& entry :
         QDir(card).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot)) {
        if (entry.isDir())
            QDir(entry.filePath()).removeRecursively();
        else
            QFile::remove(entry.filePath());
    }
    // Counts on from the highest roll seen on any card, not from this card's: after rolls 1 and 2,
    // formatting the card of roll 1 gives roll 3. The new roll has no entry in next, so its clips
    // begin at 1. Other models stay on one roll, and their numbers go on.
    if (type.isCinema) roll = ++lastRoll;
    insert(card);
}

void Camera::format(TestDrive& card) {
    if (type.isCinema) card.format();
    // Also needed after a new file system: this counts up the roll and makes the fixed files.
    format(card.path());
}

QStringList Camera::footage(const QString& card) const {
    const auto pattern = [](const char* path) {
        // Keeps only the extension: "*.MP4" and "*.JPG" for dji. A model's files beside its clips
        // must therefore have other extensions than its clips and photos, or they would count as
        // footage.
        return u"*."_s + QString::fromLatin1(path).section(u'.', -1);
    };
    QStringList patterns{pattern(type.clip)};
    if (type.photo) patterns << pattern(type.photo);
    QStringList paths;
    QDirIterator files(card, patterns, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) paths << QDir(card).relativeFilePath(files.next());
    // The iterator promises no order, but startOn reads the first path and keepBooks takes the
    // last one for the newest.
    paths.sort();
    return paths;
}

bool Camera::hasMade(const QString& path) const {
    return belonging.contains(path) ||
           std::ranges::any_of(belonging, [&](const QStringList& files) { return files.contains(path); });
}

// A card keeps its roll until it is formatted.
void Camera::startOn(const QString& card) {
    if (type.isCinema) {
        // Fits the names of all four cinema models: "A001C001" of fx6 and arri, "A001_C001" of red
        // and "A001_03011200_C001" of blackmagic. The folders of arri and red don't match, as no
        // "C" with three digits follows their roll.
        static const QRegularExpression name(u"[A-Z]([0-9]{3})_?[0-9]*_?C[0-9]{3}"_s);
        const QStringList clips = footage(card);
        const auto match = name.match(clips.value(0));
        // A card without clips gives no match and gets the camera's current roll.
        if (match.hasMatch()) roll = match.captured(1).toInt();
        lastRoll = std::max(lastRoll, roll);
    }
    for (const char* pattern : type.fixed) {
        const QString path = QString::fromLatin1(pattern);
        const int size = path.endsWith(u".IND"_s) ? 0 : besideSize;
        // Makes only what is missing, so these files keep their bytes and times when the card is
        // inserted again.
        if (!QFile::exists(card + u'/' + path)) TestFiles::make(card, {{path, size, now}});
    }
}

QString Camera::fill(const char* pattern, int number) const {
    const auto digits = [](int value, int width) { return u"%1"_s.arg(value, width, 10, QLatin1Char('0')); };
    // Camera 1 has "AB", camera 25 "AZ" and camera 26 "BA".
    const char id[] = {char('A' + options.number / 26 % 26), char('A' + options.number % 26), 0};
    // A placeholder that the pattern lacks does no harm, and {last} is left for keepBooks to
    // replace.
    return QString::fromLatin1(pattern)
        .replace(u"{roll}"_s, options.letter + digits(roll, 3))
        .replace(u"{clip}"_s, digits(number, 3))
        .replace(u"{number}"_s, digits(number, 4))
        .replace(u"{time}"_s, QTime(12, 0).addSecs(431 * number).toString(u"HHmmss"_s))
        .replace(u"{id}"_s, QString::fromLatin1(id));
}

QString Camera::record(const QString& card, const char* pattern, const QList<const char*>& beside) {
    // A reference, so that the count is kept for the next recording. It starts at 0 for a new
    // roll, and the first clip gets 1.
    int& number = next[roll];
    do ++number;
    while (QFile::exists(card + u'/' + fill(pattern, number)));
    now += std::chrono::minutes(5);
    ++taken;

    const QString path = fill(pattern, number);
    const QString extension = path.section(u'.', -1);
    const bool isPhoto = extension == u"JPG" || extension == u"NEF";  // all of one size
    // Steps of ten leave room for the files beside a clip, which add 1, 2 and so on: the third
    // recording of camera 2 has 2,000,030, and its first file beside has 2,000,031.
    const quint64 seed = quint64(options.number) * 1'000'000 + quint64(taken) * 10;
    // The first clip of camera 1 gets 4,100 bytes of noise and its second 4,200, while camera 2
    // has one byte more each time.
    const int size = (isPhoto ? photoSize : smallestClip + 100 * taken) + options.number - 1;
    const QByteArray noise = TestFiles::content(size, seed);
    write(card, path, finished(extension, noise));
    // The new variable hides the function of the same name even in its own initializer, hence the
    // "::".
    if (const QString codec = ::codec(extension); options.playable && !codec.isEmpty()) {
        TestClips::make(
            card + u'/' + path,
            u"-vf hue=h=%1 -b:v %2M -minrate %2M -maxrate %2M -bufsize 4M -c:v %3"_s.arg(
                QString::number(options.number * 100 + taken * 7), QString::number(options.megabits), codec));
        // The clip was written anew and has the computer's time, not the camera's.
        TestFiles::setModified(card + u'/' + path, now);
    }

    QStringList& files = belonging[path];
    // After renumber() a path can come again, and its old list would otherwise be doubled.
    files.clear();
    for (const char* other : beside) {
        files << fill(other, number);
        const QByteArray more =
            TestFiles::content(besideSize + options.number - 1, seed + quint64(files.size()));
        // Canon's sidecars end in "01.XML" without the "M" and stay noise.
        const bool isSidecar = files.last().endsWith(u"M01.XML"_s);
        write(card, files.last(), isSidecar ? sidecar() : finished(files.last().section(u'.', -1), more));
    }
    return path;
}

QByteArray Camera::sidecar() const {
    return CameraFiles::SonySidecar{.model = QString::fromLatin1(type.device),
                                    .serial = QString::number(10'000 + options.number),
                                    .created = ISO8601::string(now, QTimeZone::utc(), false)}
        .xml();
}

void Camera::write(const QString& card, const QString& path, const QByteArray& content) const {
    TestFiles::write(card + u'/' + path, content);
    // Times come from the camera's clock, or the same steps would give other times on each run.
    TestFiles::setModified(card + u'/' + path, now);
}

void Camera::keepBooks(const QString& card) {
    // The state file contains this time, so the minute is what changes its bytes.
    now += std::chrono::minutes(1);
    const QStringList clips = footage(card);
    // Sony's index exists on an empty card too, the others' only once there is footage. No index
    // path has a number in it, so 0 will do.
    if (type.index && (!clips.isEmpty() || type.device)) write(card, fill(type.index, 0), index(clips));
    // Without a clip there is no name to put in for {last}.
    if (!type.state || (clips.isEmpty() && QByteArray(type.state).startsWith("{last}"))) return;
    // For blackmagic this is the sidecar that record has just written for the newest clip,
    // "A001_03011200_C002.sidecar" after two takes, and it is overwritten here.
    const QString path =
        fill(type.state, 0).replace(u"{last}"_s, clips.value(clips.size() - 1).section(u'.', 0, -2));
    write(card, path, "switched on " + ISO8601::string(now, QTimeZone::utc(), false).toUtf8() + '\n');
}

QByteArray Camera::index(const QStringList& clips) const {
    if (!type.device) return (clips.join(u'\n') + u'\n').toUtf8();
    // The separator closes one Material and opens the next, and the template closes the last.
    // Without clips, one Material with an empty uri remains.
    return u"<MediaProfile><Properties><System systemId=\"%1\" systemKind=\"%2 ver.2.00\"/></Properties>"
           "<Contents><Material uri=\"%3\"/></Contents></MediaProfile>\n"_s
               .arg(QString::number(10'000 + options.number), QString::fromLatin1(type.device),
                    clips.join(u"\"/><Material uri=\""_s))
               .toUtf8();
}
