/*
 * Compares the clips of a card with the values a production has set and gives one warning for each
 * value that some clips miss. Only clips with metadata take part, and a target left empty is
 * skipped. Codec and colour are compared by the catalog's search keys, frame rate and resolution
 * by their normalized text. A last step compares the clips with each other and so needs no target.
 */
#include "Planning/TargetCheck.h"

#include "Cards/ColorProfile.h"
#include "Projects/Catalog.h"
#include "Support/IssueCode.h"

namespace {

using Metas = QList<SonyClipMeta>;

Issue warning(IssueCode code, const LText& message) {
    return Issue(Severity::warning, code, message);
}

// Only the text is put into lower case, so the keys must be in lower case already. One key found
// anywhere in the text is enough.
bool containsAny(const QString& text, const QStringList& keys) {
    const QString lower = text.toLower();
    return std::ranges::any_of(keys, [&](const QString& key) { return lower.contains(key); });
}

// The rate of the recorded format goes before the rate of capture, which serves only when the
// first is missing.
std::optional<QString> frameRate(const SonyClipMeta& clip) {
    return clip.formatFps ? clip.formatFps : clip.captureFps;
}

// "25p" and "25.00" are 25. Cameras round 23.976, which is what the project's menu offers, to 23.98.
bool hasFrameRate(const QString& rate, const QString& target) {
    const auto normal = [](const QString& text) { return text.toLower().remove(u' ').remove(u'p'); };
    const QString wanted = normal(target);
    // The beginning is enough, so "25.00" fits "25". But "23.98" does not begin with "23.976",
    // hence the second test.
    return normal(rate).startsWith(wanted) || (wanted == u"23.976" && normal(rate).startsWith(u"23.98"_s));
}

// Clips that do not say their value are left out.
template <class Differs>
qsizetype count(const Metas& clips, Differs differs) {
    return std::ranges::count_if(clips, differs);
}

}  // namespace

QList<Issue> TargetCheck::check(const CardInfo& card, const TargetValues& targets) {
    Metas clips;
    for (const ClipRef& clip : card.clips)
        if (clip.meta) clips << *clip.meta;
    QList<Issue> issues;

    if (!targets.fps.isEmpty()) {
        const auto differs = [&](const SonyClipMeta& clip) {
            const auto rate = frameRate(clip);
            return rate && !hasFrameRate(*rate, targets.fps);
        };
        // A number above zero means that find_if hits a clip and that this clip has a rate, so
        // both can be dereferenced. The message shows the rate of the first such clip as an
        // example.
        if (const qsizetype number = count(clips, differs))
            issues << warning("target-fps", text(u"%1 Clips weichen von %2 fps ab (%3)."_s,
                                                 u"%1 clips differ from %2 fps (%3)."_s, number, targets.fps,
                                                 *frameRate(*std::ranges::find_if(clips, differs))));
    }
    if (!targets.resolution.isEmpty()) {
        const QString wanted = targets.resolution.toLower().remove(u' ');
        const qsizetype number = count(clips, [&](const SonyClipMeta& clip) {
            // A clip without a width is left out. One with a width but no height becomes "1920x0"
            // and counts as different.
            return clip.width && u"%1x%2"_s.arg(*clip.width).arg(clip.height.value_or(0)) != wanted;
        });
        if (number > 0)
            issues << warning("target-resolution",
                              text(u"%1 Clips weichen von der Auflösung %2 ab."_s,
                                   u"%1 clips differ from resolution %2."_s, number, targets.resolution));
    }
    if (!targets.codec.isEmpty()) {
        const QStringList keys = Catalog::codecKeys(targets.codec);
        const qsizetype number = count(clips, [&](const SonyClipMeta& clip) {
            return clip.videoCodec && !containsAny(*clip.videoCodec, keys);
        });
        if (number > 0)
            issues << warning("target-codec",
                              text(u"%1 Clips haben einen anderen Codec als %2."_s,
                                   u"%1 clips use a codec other than %2."_s, number, targets.codec));
    }
    if (!targets.colorProfile.isEmpty()) {
        const QStringList keys = Catalog::colorKeys(targets.colorProfile);
        const qsizetype number = count(clips, [&](const SonyClipMeta& clip) {
            // The raw gamma is tried first, then the display name, and a clip differs only when
            // neither holds a key. The dereference relies on display giving a name whenever a
            // gamma is set.
            return clip.gamma && !containsAny(*clip.gamma, keys) &&
                   !containsAny(*ColorProfile::display(clip.gamma, clip.primaries), keys);
        });
        if (number > 0)
            issues << warning("target-color", text(u"%1 Clips weichen vom Farbprofil %2 ab."_s,
                                                   u"%1 clips differ from color profile %2."_s, number,
                                                   targets.colorProfile));
    }

    QStringList profiles;
    for (const SonyClipMeta& clip : std::as_const(clips))
        if (const auto profile = ColorProfile::display(clip.gamma, clip.primaries)) profiles << *profile;
    // Three clips with two profiles leave two entries, which is enough for the warning. Sorting
    // keeps its text the same whatever the order of the clips.
    profiles.removeDuplicates();
    profiles.sort();
    if (profiles.size() >= 2)
        issues << warning("color-mixed",
                          text(u"Wechselnde Farbprofile auf der Karte: %1."_s,
                               u"Mixed color profiles on the card: %1."_s, profiles.join(u", "_s)));
    return issues;
}
