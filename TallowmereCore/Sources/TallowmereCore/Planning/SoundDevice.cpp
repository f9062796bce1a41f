/*
 * Names the recorder by the originator in the header of the first WAV file, in the order of the
 * scan. On a card with the folder of Sound Devices that text loses its prefix and serial number,
 * and the maker's name stands in when it is missing.
 */
#include "Planning/SoundDevice.h"

#include "Metadata/BWF.h"

namespace {

// One maker's recorders leave a folder of their own.
bool isSoundDevices(const ScanResult& scan) {
    return std::ranges::any_of(
               scan.directories,
               [](const QString& path) { return path.endsWith(u"SOUNDDEV"_s, Qt::CaseInsensitive); }) ||
           std::ranges::any_of(
               scan.files, [](const ScannedFile& file) { return file.relativePath.contains(u"sounddev"_s); });
}

// At least six characters with a digit, and either a letter too or digits alone: "A1B2C3D4" and
// "123456" pass, "8" and "Mixer" do not.
bool isSerial(const QString& word) {
    const bool hasDigit = std::ranges::any_of(word, [](QChar c) { return c.isNumber(); });
    const bool hasLetter = std::ranges::any_of(word, [](QChar c) { return c.isLetter(); });
    const bool onlyDigits = std::ranges::all_of(word, [](QChar c) { return c.isNumber(); });
    return word.size() > 5 && hasDigit && (hasLetter || onlyDigits);
}

}  // namespace

std::optional<QString> SoundDevice::read(const QString& root, const ScanResult& scan) {
    const auto wav = std::ranges::find_if(scan.files, [](const ScannedFile& file) {
        return file.relativePath.endsWith(u".wav"_s, Qt::CaseInsensitive);
    });
    const auto info = wav == scan.files.end() ? std::nullopt : BWF::read(root + u'/' + wav->relativePath);
    const auto originator = info ? info->originator : std::nullopt;
    if (!isSoundDevices(scan)) return originator;
    if (!originator || originator->isEmpty()) return u"Sound Devices"_s;
    // The prefix goes first, as it would count as a word: "SoundDev: A1B2C3D4" would otherwise
    // shrink to "SoundDev:".
    return stripSerial(QString(*originator).remove(u"SoundDev: "_s));
}

QString SoundDevice::stripSerial(const QString& name) {
    QStringList words = name.split(u' ', Qt::SkipEmptyParts);
    // A name of one word stays even if it looks like a serial, so the result is not emptied.
    if (words.size() >= 2 && isSerial(words.last())) words.removeLast();
    return words.join(u' ');
}
