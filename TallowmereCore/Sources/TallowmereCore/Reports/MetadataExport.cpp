/*
 * Writes the metadata of clips as text for other programs: two comma-separated lists,
 * tab-separated logs split by frame rate, and an XML bin. The lists and logs are driven by tables
 * of columns, each pairing a heading with a function that draws one cell from a clip; headings and
 * values walk the same table, so they stay aligned. The XML is put together by xmlClip from small
 * tag helpers. Missing values become empty cells or stated defaults, and numbers that are not
 * finite are dropped before they enter a calculation. The results are returned as strings, and
 * saving them is left to the caller.
 */
#include "Reports/MetadataExport.h"

#include <QUrl>
#include <cmath>

#include "MHL/XMLOut.h"
#include "Reports/ReportHTML.h"
#include "Support/DateText.h"
#include "Support/Paths.h"

using ReportHTML::fmtRate;

namespace {

// Stands in where no clip rate is usable: for a single clip in the XML, and in the logs when the
// first clip has none.
constexpr double usualRate = 25;

// For lists that people open in a spreadsheet: there, a name from a card that begins like a formula would be
// one.
QStringList withoutFormulas(QStringList fields) {
    // "=1+1" becomes "'=1+1", and a name that begins with a minus gets the apostrophe too. This
    // has to run before csvRecord, whose quotation mark would otherwise be the first character and
    // hide the sign.
    for (QString& field : fields)
        if (!field.isEmpty() && u"=+-@\t\r"_s.contains(field.front())) field.prepend(u'\'');
    return fields;
}

// A field with a comma, a quotation mark or a line break is put in quotation marks, and those
// inside it are doubled: a"b,c becomes "a""b,c". Each record ends with CR LF, the last one too.
QString csvRecord(const QStringList& fields) {
    QStringList written;
    for (QString field : fields) {
        if (field.contains(u',') || field.contains(u'"') || field.contains(u'\n') || field.contains(u'\r'))
            field = u'"' + field.replace(u'"', u"\"\""_s) + u'"';
        written << field;
    }
    return written.join(u',') + u"\r\n"_s;
}

// A heading, and what stands below it for each clip.
template <class Clip>
struct Column {
    QString heading;
    // A plain function pointer, so a lambda in the tables must capture nothing. Whatever a cell
    // needs has to be in the clip itself.
    QString (*value)(const Clip&);
};

template <class Clip>
QStringList headings(const QList<Column<Clip>>& columns) {
    QStringList headings;
    for (const Column<Clip>& column : columns) headings << column.heading;
    return headings;
}

template <class Clip>
QStringList values(const QList<Column<Clip>>& columns, const Clip& clip) {
    QStringList values;
    for (const Column<Clip>& column : columns) values << column.value(clip);
    return values;
}

QString text(const std::optional<Timecode>& timecode) {
    return timecode ? timecode->description() : QString();
}

QString text(const std::optional<QString>& value) {
    return value.value_or(QString());
}

// Day 3 gives DT03 and day 12 DT12; a day with three digits is written in full.
QString dayTag(const ExportClip& clip) {
    return u"DT%1"_s.arg(clip.dayNumber, 2, 10, QLatin1Char('0'));
}

// The model set on the clip goes before the one from its metadata; with neither, the text is
// empty.
QString modelOf(const ExportClip& clip) {
    return text(clip.model ? clip.model : clip.meta.model);
}

// Clips come from outside: a number that is none counts as absent.
std::optional<double> finite(const std::optional<double>& number) {
    return number && std::isfinite(*number) ? number : std::nullopt;
}

// A given number of frames is taken as it is. Otherwise the seconds are multiplied by the rate and
// rounded: 10.5 s at 25 are 262.5, so 263 frames. The limit keeps the product within what llround
// can return, and rate must be finite, which the callers see to.
std::optional<qint64> lengthInFrames(const ClipMetadata& meta, double rate) {
    if (meta.durationFrames) return meta.durationFrames;
    const auto seconds = finite(meta.durationSeconds);
    const double frames = seconds.value_or(0) * rate;
    if (!seconds || std::abs(frames) > 1e15) return std::nullopt;
    return std::llround(frames);
}

// The end is the start plus the length, so it names the frame after the last one: at 25, a start
// at frame 90000 and a length of 250 give 90250. The dropFrame setting of the start is kept.
// Without a start or a length the cell stays empty.
QString endTimecode(const ClipMetadata& meta, double rate) {
    const auto start = meta.timecode();
    const auto length = lengthInFrames(meta, rate);
    if (!start || !length) return {};
    qint64 end;
    // The length can come straight from the metadata, so the sum may not fit; then there is no end
    // rather than a wrapped one.
    if (__builtin_add_overflow(start->frames(rate), *length, &end)) return {};
    return Timecode::from(end, rate, start->dropFrame).description();
}

// No channels, or a number below 1, means picture only. Two tracks are the most that is written,
// so a clip with 8 channels also gives VA1A2.
QString tracks(const ClipMetadata& meta) {
    const qint64 channels = meta.audioChannels.value_or(0);
    return channels < 1 ? u"V"_s : channels == 1 ? u"VA1"_s : u"VA1A2"_s;
}

// The timebase is a whole number, and the ntsc flag carries the difference: 23.976 is written as
// 24, with TRUE when Timecode::isSlowed says so. Negative rates become 0 and huge ones are capped.
// A NaN would pass through clamp, so the rate must have gone through finite before.
QString rateElement(double fps) {
    const double timebase = std::round(std::clamp(fps, 0.0, 1e9));
    return u"<rate><timebase>%1</timebase><ntsc>%2</ntsc></rate>"_s.arg(
        QString::number(timebase, 'f', 0), Timecode::isSlowed(fps) ? u"TRUE"_s : u"FALSE"_s);
}

QString xml(const QString& value) {
    return QString::fromUtf8(XMLOut::escape(value));
}

// The content goes in unchanged, since it is often made of other tags. Plain text has to pass
// through xml first, or a "&" in a name would break the document.
QString tag(const QString& name, const QString& content) {
    return u'<' + name + u'>' + content + u"</"_s + name + u'>';
}

QString tag(const QString& name, qint64 number) {
    return tag(name, QString::number(number));
}

QString pathURL(const QString& file) {
    QString url = QString::fromLatin1(QUrl::fromLocalFile(file).toEncoded());
    if (url.startsWith(u"file:///"_s)) url.replace(0, 8, u"file://localhost/"_s);
    return xml(url);
}

// The number makes the ids of clip, item and file, so it must be different for each clip of a
// document. Name, duration and rate are built once because the clip, its item and its file repeat
// them. An unknown length is written as 0.
QString xmlClip(const ExportClip& clip, qsizetype number) {
    const ClipMetadata& meta = clip.meta;
    const double fps = finite(meta.fps).value_or(usualRate);
    const QString rate = rateElement(fps);
    const QString duration = tag(u"duration"_s, lengthInFrames(meta, fps).value_or(0));
    const QString name = tag(u"name"_s, xml(meta.name));
    const QString id = QString::number(number);

    // Without a start timecode this stays empty and the whole element is left out.
    QString timecode;
    if (const auto start = meta.timecode())
        timecode = tag(u"timecode"_s, rate + tag(u"string"_s, start->description()) +
                                          tag(u"frame"_s, start->frames(fps)) +
                                          tag(u"displayformat"_s, start->dropFrame ? u"DF"_s : u"NDF"_s) +
                                          tag(u"reel"_s, tag(u"name"_s, xml(clip.roll)))) +
                   u'\n';
    // A clip without dimensions is entered as 1920 by 1080.
    QString media =
        tag(u"video"_s, tag(u"samplecharacteristics"_s, rate + tag(u"width"_s, meta.width.value_or(1920)) +
                                                            tag(u"height"_s, meta.height.value_or(1080))));
    // An empty optional compares as less than any number, so this also rules out a missing value
    // before it is dereferenced.
    if (meta.audioChannels > 0) media += tag(u"audio"_s, tag(u"channelcount"_s, *meta.audioChannels));

    QString description = u"Kamera "_s + clip.cameraName + u", Rolle "_s + clip.roll + u", "_s + dayTag(clip);
    if (meta.colorProfile) description += u", "_s + *meta.colorProfile;
    if (meta.audioTimecode) description += u", Audio TC "_s + meta.audioTimecode->description();

    const QStringList lines{
        u"<clip id=\"clip-"_s + id + u"\">"_s,
        name,
        duration,
        rate,
        u"<in>-1</in><out>-1</out>"_s,
        u"<media><video><track><clipitem id=\"item-"_s + id + u"\">"_s + name + duration + rate,
        u"<file id=\"file-"_s + id + u"\">"_s + tag(u"name"_s, xml(Paths::name(clip.file))) +
            tag(u"pathurl"_s, pathURL(clip.file)) + rate + duration,
        timecode + tag(u"media"_s, media) + u"</file></clipitem></track></video></media>"_s,
        tag(u"logginginfo"_s, tag(u"description"_s, xml(description)) +
                                  u"<scene></scene><shottake></shottake>"_s +
                                  tag(u"lognote"_s, xml(modelOf(clip)))),
        tag(u"labels"_s, tag(u"label2"_s, xml(clip.cameraName))),
        u"</clip>"_s,
    };
    return lines.join(u'\n') + u'\n';
}

using ReportClip = CardReport::Clip;

// The order here is the order of the columns in the file. The list is built on first use and then
// shared by all calls.
const QList<Column<ReportClip>>& clipColumns() {
    static const QList<Column<ReportClip>> columns{
        {u"Clip"_s, [](const ReportClip& clip) { return clip.meta.name; }},
        {u"Path"_s, [](const ReportClip& clip) { return clip.meta.path; }},
        {u"Size"_s, [](const ReportClip& clip) { return QString::number(clip.size); }},
        {u"Hash"_s, [](const ReportClip& clip) { return text(clip.hash); }},
        {u"Codec"_s, [](const ReportClip& clip) { return text(clip.meta.codec); }},
        {u"Resolution"_s,
         [](const ReportClip& clip) {
             // Half a resolution is of no use: unless both sides are known the cell stays empty.
             const auto &width = clip.meta.width, &height = clip.meta.height;
             return width && height ? u"%1x%2"_s.arg(*width).arg(*height) : QString();
         }},
        {u"FPS"_s,
         [](const ReportClip& clip) { return clip.meta.fps ? fmtRate(*clip.meta.fps) : QString(); }},
        {u"Duration"_s,
         [](const ReportClip& clip) { return ReportHTML::fmtDuration(clip.meta.durationSeconds); }},
        {u"Timecode"_s, [](const ReportClip& clip) { return text(clip.meta.fileTimecode); }},
        {u"Audio TC"_s, [](const ReportClip& clip) { return text(clip.meta.audioTimecode); }},
        {u"Colour"_s, [](const ReportClip& clip) { return text(clip.meta.colorProfile); }},
        {u"Lens"_s, [](const ReportClip& clip) { return text(clip.meta.lens); }},
        {u"ISO"_s, [](const ReportClip& clip) { return text(clip.meta.iso); }},
        {u"WB"_s, [](const ReportClip& clip) { return text(clip.meta.whiteBalance); }},
        {u"Shutter"_s, [](const ReportClip& clip) { return text(clip.meta.shutter); }},
        {u"Test"_s,
         [](const ReportClip& clip) { return clip.test ? rawValue(clip.test->status) : QString(); }},
    };
    return columns;
}

QString comments(const ClipMetadata& meta) {
    QStringList comments;
    if (meta.audioTimecode) comments << u"Audio TC "_s + meta.audioTimecode->description();
    if (meta.timecodeOffsetFrames) comments << u"TC offset %1 fr"_s.arg(*meta.timecodeOffsetFrames);
    return comments.join(u"; "_s);
}

// dayTag and modelOf can stand here directly because they take an ExportClip. Start TC is the
// timecode of the file itself; an audio timecode and an offset in frames go into the comments
// instead.
const QList<Column<ExportClip>>& resolveColumns() {
    static const QList<Column<ExportClip>> columns{
        {u"File Name"_s, [](const ExportClip& clip) { return Paths::name(clip.file); }},
        {u"Clip Directory"_s, [](const ExportClip& clip) { return Paths::parent(clip.file); }},
        {u"Reel Name"_s, [](const ExportClip& clip) { return clip.roll; }},
        {u"Camera #"_s, [](const ExportClip& clip) { return clip.cameraName; }},
        {u"Shoot Day"_s, dayTag},
        {u"Date Recorded"_s,
         [](const ExportClip& clip) {
             // The day in local time on which the clip was made, which can differ from the
             // shooting day; that one is used only when the clip has no date.
             const auto& date = clip.meta.creationDate;
             return date ? DateText::local(*date, u"yyyy-MM-dd"_s) : clip.day;
         }},
        {u"Camera Type"_s, modelOf},
        {u"Camera Serial #"_s, [](const ExportClip& clip) { return text(clip.meta.serial); }},
        {u"Gamma Notes"_s, [](const ExportClip& clip) { return text(clip.meta.colorProfile); }},
        {u"Lens Type"_s, [](const ExportClip& clip) { return text(clip.meta.lens); }},
        {u"ISO"_s, [](const ExportClip& clip) { return text(clip.meta.iso); }},
        {u"White Point (Kelvin)"_s, [](const ExportClip& clip) { return text(clip.meta.whiteBalance); }},
        {u"Shutter"_s, [](const ExportClip& clip) { return text(clip.meta.shutter); }},
        {u"Start TC"_s, [](const ExportClip& clip) { return text(clip.meta.fileTimecode); }},
        {u"Comments"_s, [](const ExportClip& clip) { return comments(clip.meta); }},
    };
    return columns;
}

// The functions of the columns see nothing but the clip, so the rate that End and FPS need travels
// with it.
struct AvidClip : ExportClip {
    double rate;  // its own, else that of the log
};

// dayTag and modelOf are wrapped in lambdas here: a pointer to a function that takes an ExportClip
// does not convert to one that takes an AvidClip.
const QList<Column<AvidClip>>& avidColumns() {
    static const QList<Column<AvidClip>> columns{
        {u"Name"_s, [](const AvidClip& clip) { return clip.meta.name; }},
        {u"Tape"_s, [](const AvidClip& clip) { return clip.roll; }},
        {u"Source File"_s, [](const AvidClip& clip) { return Paths::name(clip.file); }},
        {u"Start"_s, [](const AvidClip& clip) { return text(clip.meta.timecode()); }},
        {u"End"_s, [](const AvidClip& clip) { return endTimecode(clip.meta, clip.rate); }},
        {u"Tracks"_s, [](const AvidClip& clip) { return tracks(clip.meta); }},
        {u"Camera"_s, [](const AvidClip& clip) { return clip.cameraName; }},
        {u"Roll"_s, [](const AvidClip& clip) { return clip.roll; }},
        {u"Shoot Day"_s, [](const AvidClip& clip) { return dayTag(clip); }},
        {u"Camera Type"_s, [](const AvidClip& clip) { return modelOf(clip); }},
        {u"Serial"_s, [](const AvidClip& clip) { return text(clip.meta.serial); }},
        {u"Colour"_s, [](const AvidClip& clip) { return text(clip.meta.colorProfile); }},
        {u"Audio TC"_s, [](const AvidClip& clip) { return text(clip.meta.audioTimecode); }},
        {u"FPS"_s, [](const AvidClip& clip) { return fmtRate(clip.rate); }},
    };
    return columns;
}

// All clips have the same rate, or none: then it is the usual one.
QString avidLog(const QList<ExportClip>& clips, double usual) {
    // The first clip speaks for the whole log, in its rate as in its format: a height of 720 gives
    // "720", 1080 up to 2159 gives "1080", and 2160 or more gives "UHD". Without a height it
    // counts as 1080.
    const ClipMetadata first = clips.isEmpty() ? ClipMetadata() : clips.first().meta;
    const double listRate = finite(first.fps).value_or(usual);
    const qint64 height = first.height.value_or(1080);
    QStringList lines{u"Heading"_s,
                      u"FIELD_DELIM\tTABS"_s,
                      u"VIDEO_FORMAT\t"_s + (height < 1080   ? u"720"_s
                                             : height < 2160 ? u"1080"_s
                                                             : u"UHD"_s),
                      u"AUDIO_FORMAT\t48khz"_s,
                      u"FPS\t"_s + fmtRate(listRate),
                      QString(),
                      u"Column"_s,
                      headings(avidColumns()).join(u'\t'),
                      QString(),
                      u"Data"_s};
    for (const ExportClip& clip : clips) {
        QStringList cells = values(avidColumns(), AvidClip{clip, finite(clip.meta.fps).value_or(listRate)});
        // The format knows no way to write what separates its cells and lines.
        for (QString& cell : cells)
            for (QChar& c : cell)
                if (c == u'\t' || c == u'\n' || c == u'\r') c = u' ';
        lines << cells.join(u'\t');
    }
    return lines.join(u'\n') + u'\n';
}

}  // namespace

// The headings are fixed texts and need no guard against formulas; the cells get it before they
// are quoted.
QString MetadataExport::clipCSV(const CardReport& report) {
    QString list = csvRecord(headings(clipColumns()));
    for (const CardReport::Clip& clip : report.clips)
        list += csvRecord(withoutFormulas(values(clipColumns(), clip)));
    return list;
}

QString MetadataExport::resolveCSV(const QList<ExportClip>& clips) {
    QString list = csvRecord(headings(resolveColumns()));
    for (const ExportClip& clip : clips) list += csvRecord(values(resolveColumns(), clip));
    return list;
}

// One log for each rate, since a log states a single FPS for all its clips. Clips belong together
// when fmtRate writes their rates alike, and those without a rate join the first clip's. With
// rates of 25, 50 and none, the first log holds clips one and three, the second log clip two. An
// empty list still gives one log, with headings and no rows.
QList<MetadataExport::AvidLog> MetadataExport::ale(const QList<ExportClip>& clips) {
    const double firstRate = clips.isEmpty() ? usualRate : finite(clips.first().meta.fps).value_or(usualRate);
    // Keeps the rates in the order in which they first appear, while the map would sort them as
    // text. The first clip's rate is entered at once, so its log always leads and gets the ending
    // without a rate.
    QStringList rates{fmtRate(firstRate)};
    QMap<QString, QList<ExportClip>> clipsOf;
    for (const ExportClip& clip : clips) {
        const QString rate = fmtRate(finite(clip.meta.fps).value_or(firstRate));
        if (!rates.contains(rate)) rates << rate;
        clipsOf[rate] << clip;
    }
    QList<AvidLog> logs;
    for (const QString& rate : std::as_const(rates)) {
        const QString mark = logs.isEmpty() ? QString() : u"_%1fps"_s.arg(rate);
        logs << AvidLog{mark + u".ale"_s, avidLog(clipsOf[rate], firstRate)};
    }
    return logs;
}

QString MetadataExport::fcp7XML(const QList<ExportClip>& clips, const QString& binName) {
    QString list =
        u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!DOCTYPE xmeml>\n<xmeml version=\"5\">\n<bin>\n"_s +
        tag(u"name"_s, xml(binName)) + u"\n<children>\n"_s;
    // Counted up before each clip, so the ids run from 1 and none occurs twice within the bin.
    qsizetype number = 0;
    for (const ExportClip& clip : clips) list += xmlClip(clip, ++number);
    return list + u"</children>\n</bin>\n</xmeml>\n"_s;
}
