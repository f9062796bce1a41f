/*
 * Makes a small proxy movie of a clip by running a helper program, if wanted with a look-up table.
 * LUT::load() parses a ".cube" file into floats, and make() writes them out again as a plain
 * ".cube" file for the helper. make() leaves a proxy that is recent enough, picks the clip or its
 * camera double as the source, and has the movie written under a temporary name. Only a finished
 * and synced movie gets its final name.
 */
#include "Proxies/ProxyMaker.h"

#include <QFileInfo>
#include <QStringDecoder>
#include <QTemporaryDir>

#include "MediaHelper/HelperStatus.h"
#include "Metadata/MediaHelper.h"
#include "Metadata/MediaInspector.h"
#include "Projects/ProjectFiles.h"
#include "Stills/Stills.h"
#include "Support/Numbers.h"
#include "Support/Paths.h"
#include "Support/Program.h"
#include "Volumes/Shell.h"

namespace {

using ProxyMaker::LUT, ProxyMaker::ProxyError;

constexpr double timeLimit = 24 * 3600;  // it only gets what others leave of the computer

// Latin-1 has a character for every byte, so text that isn't valid UTF-8 still gives lines to
// parse.
QString decode(const QByteArray& content) {
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(content);
    return utf8.hasError() ? QString::fromLatin1(content) : text;
}

// A CR and LF pair counts as two breaks; the empty line between them is skipped by
// CubeFile::read().
bool isLineBreak(QChar character) {
    return (character >= u'\n' && character <= u'\r') || character == QChar(0x85) ||
           character == QChar(0x2028) || character == QChar(0x2029);
}

QStringView trimmed(QStringView line) {
    const auto isBlank = [](QChar character) { return character == u' ' || character == u'\t'; };
    while (!line.isEmpty() && isBlank(line.front())) line = line.sliced(1);
    while (!line.isEmpty() && isBlank(line.back())) line.chop(1);
    return line;
}

// Tokens that aren't numbers are left out, so callers have to check how many came back.
QList<double> numbersIn(const QList<QStringView>& tokens) {
    QList<double> numbers;
    for (const QStringView token : tokens)
        if (const auto number = Numbers::real(token)) numbers << *number;
    return numbers;
}

struct CubeFile {
    qint64 size = 0;
    QList<double> minimum{0, 0, 0}, maximum{1, 1, 1};
    QList<double> values;

    void read(QStringView line) {
        line = trimmed(line);
        if (line.isEmpty() || line.startsWith(u'#') || line.startsWith(u"TITLE")) return;
        QList<QStringView> tokens = line.split(u' ', Qt::SkipEmptyParts);
        const QStringView keyword = tokens.first();
        if (keyword == u"LUT_3D_SIZE") {
            // A missing or unreadable number gives 0, which load() rejects as a size.
            size = tokens.value(1).toLongLong();
        } else if (keyword == u"LUT_1D_SIZE") {
            throw ProxyError(ProxyError::Kind::lut, u"1D LUTs are not supported"_s);
        } else if (keyword == u"DOMAIN_MIN") {
            minimum = numbersIn(tokens.sliced(1));
        } else if (keyword == u"DOMAIN_MAX") {
            // Other lines are ignored here. If a line of values is lost that way, the count in
            // load() no longer fits.
            maximum = numbersIn(tokens.sliced(1));
        } else if (const QList<double> entry = numbersIn(tokens); entry.size() == 3) {
            values << entry;
        }
    }
};

// As a ".cube" file, which the helper can read.
void write(const LUT& lut, const QString& file) {
    QByteArray text = "LUT_3D_SIZE " + QByteArray::number(lut.size) + '\n';
    // Each entry takes four floats in memory, of which the file gets the first three.
    for (qsizetype i = 0; i < lut.data.size(); i += 4)
        for (const qsizetype channel : {0, 1, 2})
            text += QByteArray::number(double(lut.data[i + channel]), 'f', 6) + (channel < 2 ? ' ' : '\n');
    QFile output(file);
    if (!output.open(QFile::WriteOnly) || output.write(text) != text.size() || !output.flush())
        throw ProxyError(ProxyError::Kind::exporting, output.errorString());
}

// What a proxy is made from, and its timecode.
struct Source {
    QString file;
    std::optional<Timecode> timecode;
};

// Nothing here can decode some clips. Their cameras have made small doubles, which anybody can.
Source sourceOf(const QString& clip, const CancelToken* cancel) {
    const ClipMetadata facts = MediaInspector::read(clip, cancel);
    const auto small = Stills::cameraDouble(clip);
    // Asking for a tiny picture tests whether the clip can be decoded. It is done only when there
    // is a double to turn to.
    const MediaHelper::Questions first{.picture = MediaHelper::PictureRequest{.maxSize = 64}};
    if (!small || !MediaHelper::ask(clip, first, cancel).isPictureUndecodable)
        return {clip, facts.fileTimecode};
    // A timecode counts the pictures of its own file.
    const ClipMetadata smallFacts = MediaInspector::read(*small, cancel);
    // At equal frame rates the clip's timecode also fits the double. For a clip at 50 and a double
    // at 25 pictures a second, the double's own is taken, as a picture number such as 40 doesn't
    // exist at 25.
    return {*small, facts.fps == smallFacts.fps ? facts.fileTimecode : smallFacts.fileTimecode};
}

std::string describe(ProxyError::Kind kind, const QString& text) {
    if (kind == ProxyError::Kind::cannotOpen) return "clip cannot be opened";
    return (kind == ProxyError::Kind::lut ? "LUT: " : "") + text.toStdString();
}

}  // namespace

ProxyError::ProxyError(Kind kind, const QString& text) : kind(kind), description(describe(kind, text)) {}

LUT LUT::load(const QString& file) {
    QString text;
    try {
        text = decode(ProjectFiles::lut(file));
    } catch (const TMError&) {
        throw ProxyError(ProxyError::Kind::lut, u"not readable"_s);
    }
    CubeFile cube;
    for (auto begin = text.cbegin(); begin != text.cend();) {
        const auto end = std::find_if(begin, text.cend(), isLineBreak);
        cube.read(QStringView(begin, end));
        // Steps over the break, but not past the end when the last line has none.
        begin = end == text.cend() ? end : end + 1;
    }
    // The size is checked first, which keeps the product small: 33 needs 3 * 33 * 33 * 33 = 107811
    // values. The limits need three numbers each, because the loop below reads them by channel.
    if (cube.size < 2 || cube.size > 64 || cube.values.size() != 3 * cube.size * cube.size * cube.size ||
        cube.minimum.size() != 3 || cube.maximum.size() != 3)
        throw ProxyError(ProxyError::Kind::lut, u"unexpected size or entries"_s);

    LUT lut{.size = cube.size, .name = QFileInfo(file).completeBaseName()};
    lut.data.reserve(cube.values.size() / 3 * 4);
    for (qsizetype i = 0; i < cube.values.size(); ++i) {
        const qsizetype channel = i % 3;
        // The lower bound prevents a division by zero when both limits are equal.
        const double range = std::max(cube.maximum[channel] - cube.minimum[channel], 0.0001);
        lut.data << float(std::clamp((cube.values[i] - cube.minimum[channel]) / range, 0.0, 1.0));
        // Completes the entry with a constant fourth float, so 107811 values become 143748.
        if (channel == 2) lut.data << 1;
    }
    return lut;
}

QString ProxyMaker::proxyFile(const QString& clipName, const QString& folder) {
    // Both arguments go in at once, so a "%1" inside a folder's name isn't taken for a
    // placeholder.
    return u"%1/%2_proxy.mov"_s.arg(folder, clipName);
}

bool ProxyMaker::isOlder(const struct stat& proxy, const struct stat& source) {
    constexpr time_t step = 2;  // of the dates on FAT
    // With a source of second 100, a proxy of second 98 still counts as current and one of 97 as
    // older.
    return proxy.st_mtim.tv_sec + step < source.st_mtim.tv_sec;
}

// Returns true when a proxy was made and false when the present one stays; failures are thrown.
bool ProxyMaker::make(const QString& clip, const QString& output, Size size, const std::optional<LUT>& lut,
                      const CancelToken* cancel, const VolumeFolder::Volume& volume) {
    const HeldFolder folder = VolumeFolder::make(Paths::parent(output), volume);
    const QString name = Paths::name(output);
    const auto recorded = RawIO::stat(clip);
    if (const auto present = folder.stat(name)) {
        // When the clip's dates can't be read, there is nothing to compare with and the present
        // proxy stays.
        if (!recorded || !isOlder(*present, *recorded)) return false;
        // The outdated proxy goes before the work starts, so a failure after this leaves no proxy.
        folder.removeFile(name);
    }

    // Has to live until the helper has ended, which reads the table from it; the folder is deleted
    // on return.
    QTemporaryDir lutFolder;
    if (lut) write(*lut, lutFolder.filePath(u"lut.cube"_s));
    const auto [source, timecode] = sourceOf(clip, cancel);
    const bool isHD = size == Size::hd;
    // The helper gets these by position, so an absent timecode or table is passed as an empty text
    // and not left out.
    const QStringList request{QFileInfo(source).absoluteFilePath(),
                              isHD ? u"hevc"_s : u"h264"_s,
                              isHD ? u"1920"_s : u"1280"_s,
                              isHD ? u"1080"_s : u"720"_s,
                              timecode ? timecode->description() : QString(),
                              lut ? lutFolder.path() : QString()};

    const QString temporary = u".%1.tmpart.mov"_s.arg(name);
    folder.removeFile(temporary);  // of a time when the application ended early
    const RawIO::File file(folder.createExclusive(temporary));
    try {
        FileIO::setDirect(file.fd(), false);
        // The request names no output; the open descriptor of the temporary file is handed over
        // instead.
        const auto result = Shell::run(Program::helper(u"ProxyHelper"_s), request, std::nullopt, timeLimit,
                                       nullptr, cancel, file.fd());
        if (result.status == helperNoMedia) throw ProxyError(ProxyError::Kind::cannotOpen);
        if (result.status != helperDone)
            throw ProxyError(ProxyError::Kind::exporting, result.error.isEmpty()
                                                              ? u"status %1"_s.arg(result.status)
                                                              : result.error.trimmed());
        // The proxy takes the clip's modification time, which isOlder() compares on the next call.
        // A clip changed later then gets a new proxy.
        if (recorded)
            RawIO::setDates(file.fd(), dateFromSeconds(double(recorded->st_mtim.tv_sec)), std::nullopt);
        // The content has to be on the drive before the final name appears, or a power cut could
        // leave a damaged movie that passes for a finished one.
        RawIO::fullSync(file.fd());
        folder.putInPlace(temporary, name, false);
    } catch (...) {
        // Whatever was thrown, the unfinished file goes and the caller still gets the exception.
        folder.removeFile(temporary);
        throw;
    }
    folder.syncFolder({});
    return true;
}
