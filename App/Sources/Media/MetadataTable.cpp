/*
 * Builds the table of what is known about a file and shows it. metadataTable() turns each optional
 * value into a text or nothing, section() drops the rows without text, and sections left without
 * rows are removed, so the widgets never have to deal with gaps. The widget then hands the
 * sections to a list of Section widgets, and each of these hands its rows to a list of Row
 * widgets. Labels and titles serve as ids and are given to a widget when it is made, while values
 * arrive through display().
 */
#include "Media/MetadataTable.h"

#include <cmath>

#include "Components/SectionLabel.h"
#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/SelectableLabel.h"
#include "Support/ByteFormat.h"
#include "Support/Paths.h"

namespace {

using Text = std::optional<QString>;

// What a file says of itself may be of any length.
constexpr qsizetype longestValue = 200;

Text number(const std::optional<qint64>& value, const QString& unit = {}) {
    // An unknown number stays unknown instead of becoming 0, so its row is left out. A known 0 is
    // shown.
    return value ? Text(QString::number(*value) + unit) : std::nullopt;
}

// Avoids saying the same thing in two rows. If only the value is known, it differs from the empty
// other and is kept. If both are unknown, the result is empty either way.
Text unlessEqual(const Text& value, const Text& other) {
    return value == other ? std::nullopt : value;
}

Text bitrate(const std::optional<double>& mbps) {
    // Infinity and NaN count as unknown, so they leave no row.
    if (!mbps || !std::isfinite(*mbps)) return std::nullopt;
    // Small rates get one decimal, others none: 9.44 becomes "9.4 Mbit/s" and 102.6 becomes "103
    // Mbit/s".
    return QString::number(*mbps, 'f', *mbps < 10 ? 1 : 0) + u" Mbit/s"_s;
}

Text sampleRate(const std::optional<double>& hertz) {
    if (!hertz || !std::isfinite(*hertz)) return std::nullopt;
    // Cuts off the fraction and stays a double, so that even a huge value from a file can't
    // overflow an integer: 47999.9 becomes "47999 Hz".
    return QString::number(std::trunc(*hertz), 'f', 0) + u" Hz"_s;
}

Text size(const ClipMetadata& meta) {
    // One side alone says nothing, so both have to be known.
    if (!meta.width || !meta.height) return std::nullopt;
    return u"%1 × %2"_s.arg(*meta.width).arg(*meta.height);
}

// Rows keep the order in which they are given. An empty text counts as unknown, and a long one is
// cut to its first 200 characters.
MetadataSection section(const QString& title, std::initializer_list<std::pair<QString, Text>> rows) {
    MetadataSection section{title, {}};
    for (const auto& [label, value] : rows)
        if (value && !value->isEmpty()) section.rows.append({label, value->left(longestValue)});
    return section;
}

}  // namespace

std::optional<QString> MetadataTable::fps(double rate) {
    if (!std::isfinite(rate)) return std::nullopt;
    // Whole rates are shown without decimals, others with three: 25 becomes "25 fps", 29.97
    // becomes "29.970 fps".
    return QString::number(rate, 'f', rate == std::round(rate) ? 0 : 3) + u" fps"_s;
}

// A problem is reported only if the file has a reading error and no codec is known. For a clip
// that is enough. Another file must also lack its size, because a missing codec is normal there.
// The rows that could be filled are returned in any case.
MetadataTableContent metadataTable(const ClipMetadata& meta, const BrowseEntry& entry) {
    // A copy, because the fields that make no sense for a photo are cleared below and the caller's
    // data must stay as it is.
    ClipMetadata m = meta;
    if (entry.kind == BrowseEntry::Kind::image) {  // a photo is no clip of one picture
        m.fps = m.bitrateMbps = m.durationSeconds = std::nullopt;
        m.durationFrames.reset();
    }
    // The readable name goes first and the raw codec stands in for it. In that second case the
    // camera format below equals the codec and its row disappears. With both known and different,
    // both rows are shown.
    const Text codec = m.codecName ? m.codecName : m.codec;
    // Asked of the copy, after the fields of a photo have been cleared.
    const auto timecode = m.timecode();
    MetadataTableContent content;
    content.sections = {
        section(ui(u"Kamera"_s, u"Camera"_s), {{ui(u"Hersteller"_s, u"Make"_s), m.manufacturer},
                                               {ui(u"Modell"_s, u"Model"_s), m.model},
                                               {ui(u"Seriennummer"_s, u"Serial"_s), m.serial},
                                               {ui(u"Objektiv"_s, u"Lens"_s), m.lens},
                                               {u"Software"_s, m.software}}),
        section(ui(u"Bild"_s, u"Picture"_s),
                {{u"Codec"_s, codec},
                 {ui(u"Kameraformat"_s, u"Camera format"_s), unlessEqual(m.codec, codec)},
                 {ui(u"Profil"_s, u"Profile"_s), m.codecProfile},
                 {ui(u"Bittiefe"_s, u"Bit depth"_s), number(m.bitDepth, u" Bit"_s)},
                 {ui(u"Farbunterabtastung"_s, u"Chroma"_s), m.chromaSubsampling},
                 {ui(u"Auflösung"_s, u"Resolution"_s), size(m)},
                 {ui(u"Bildrate"_s, u"Frame rate"_s), m.fps ? MetadataTable::fps(*m.fps) : std::nullopt},
                 {u"Bitrate"_s, bitrate(m.bitrateMbps)}}),
        section(ui(u"Farbe"_s, u"Colour"_s),
                {{ui(u"Farbprofil"_s, u"Colour profile"_s), m.colorProfile},
                 {u"Gamma"_s, unlessEqual(m.gamma, m.colorProfile)},
                 {ui(u"Transfer (Datei)"_s, u"Transfer (file)"_s), unlessEqual(m.transfer, m.colorProfile)},
                 {ui(u"Primärfarben"_s, u"Primaries"_s), m.primaries},
                 {u"Matrix"_s, m.matrix}}),
        section(ui(u"Aufnahme"_s, u"Capture"_s),
                {{u"ISO"_s, m.iso},
                 {ui(u"Weißabgleich"_s, u"White balance"_s), m.whiteBalance},
                 {ui(u"Verschluss"_s, u"Shutter"_s), m.shutter},
                 {ui(u"Aufgenommen"_s, u"Recorded"_s),
                  m.creationDate ? Text(Fmt::dateTime(*m.creationDate)) : std::nullopt}}),
        section(ui(u"Zeit"_s, u"Time"_s),
                {{ui(u"Dauer"_s, u"Duration"_s),
                  m.durationSeconds ? Text(Fmt::duration(*m.durationSeconds)) : std::nullopt},
                 {u"Timecode"_s, timecode ? Text(timecode->description()) : std::nullopt},
                 {ui(u"Bilder"_s, u"Frames"_s), number(m.durationFrames)}}),
        section(ui(u"Ton"_s, u"Audio"_s), {{ui(u"Kanäle"_s, u"Channels"_s), number(m.audioChannels)},
                                           {u"Samplerate"_s, sampleRate(m.audioSampleRate)}}),
        section(
            ui(u"Datei"_s, u"File"_s),
            {{ui(u"Größe"_s, u"Size"_s), m.fileSize ? Text(ByteFormat::string(*m.fileSize)) : std::nullopt},
             {u"Container"_s, m.container},
             {ui(u"Ordner"_s, u"Folder"_s), Paths::parent(entry.path)}})};
    // Done after all sections are built, so a title never stands above nothing, such as the one
    // for sound with a silent clip.
    content.sections.removeIf([](const MetadataSection& section) { return section.rows.isEmpty(); });
    // Only a clip has tracks. Of other files it counts whether anything is known.
    if (m.unreadable && !m.codec && (entry.isClip() || !m.fileSize))
        content.problem = {.text = ui(u"Datei konnte nicht gelesen werden (%1)."_s,
                                      u"File could not be read (%1)."_s, *m.unreadable),
                           .symbol = Symbol::warning,
                           .color = DS::warn};
    return content;
}

// One line of label and value. The label is fixed when the row is made, and display() changes the
// value alone.
class MetadataTable::Row : public QWidget {
public:
    explicit Row(const QString& label) : value(new SelectableLabel(DS::Font{12, QFont::Normal, true})) {
        auto* row = rowIn(this, 8);
        auto* name = new Label(label, DS::caption, DS::textSecondary, Label::Fit::wrapped);
        // The same width in every row makes the values start at one edge throughout the table.
        name->setFixedWidth(104);
        row->addWidget(name, 0, Qt::AlignTop);
        value->setMostLines(3);
        row->addWidget(value, 1);
    }
    void display(const MetadataRow& row) { value->display(row.value); }

private:
    SelectableLabel* value;
};

// A title above its rows. Like a Row it keeps the title it was made with, so display() reads only
// the rows of the section.
class MetadataTable::Section : public QWidget {
public:
    explicit Section(const QString& title)
        : rows(new ListBox<Row, MetadataRow>(new QVBoxLayout,
                                             [](const MetadataRow& row) { return new Row(row.id); })) {
        auto* column = columnIn(this, 4);
        column->addWidget(new SectionLabel(title));
        column->addWidget(rows);
        rows->layout()->setSpacing(4);
    }
    void display(const MetadataSection& section) { rows->display(section.rows); }

private:
    ListBox<Row, MetadataRow>* rows;
};

MetadataTable::MetadataTable()
    : problem(new NoticeLine),
      sections(new ListBox<Section, MetadataSection>(
          new QVBoxLayout, [](const MetadataSection& section) { return new Section(section.id); })) {
    auto* column = columnIn(this, 12);
    column->addWidget(problem);
    column->addWidget(sections);
    sections->layout()->setSpacing(12);
}

// Problem and sections are set independently, so a notice can stand above rows that are known all
// the same.
void MetadataTable::display(const MetadataTableContent& content) {
    problem->display(content.problem);
    sections->display(content.sections);
}
