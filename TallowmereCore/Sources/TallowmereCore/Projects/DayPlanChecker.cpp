/*
 * Sorts the cards of one day onto the devices of a day plan and reports the result as a status.
 * check() first makes one line for each plan entry, then picks the day's cards, orders them by
 * roll and lets lineFor() choose a line for each. Every choice changes how full a line is and so
 * affects the next one. Cards that suit no line end up as unexpected.
 */
#include "Projects/DayPlanChecker.h"

#include "History/CardDays.h"
#include "Support/Text.h"

namespace {

using Line = DayPlanStatus::Line;

DeviceKind deviceKind(const CardRecord& card) {
    switch (card.family) {
        case CardFamily::gopro:
            return DeviceKind::actionCam;
        case CardFamily::dji:
            // A model such as "Osmo Action 4" makes an action cam; a card without a model counts
            // as a drone.
            return card.model && card.model->contains(QLatin1String("action"), Qt::CaseInsensitive)
                       ? DeviceKind::actionCam
                       : DeviceKind::drone;
        case CardFamily::sound:
            return DeviceKind::sound;
        case CardFamily::photo:
            return DeviceKind::photo;
        case CardFamily::unknown:
            return DeviceKind::other;
        // Every family not named above counts as a camera, including one added later.
        default:
            return DeviceKind::camera;
    }
}

// "GoPro 2" is shown as "Action Cam 2".
QString shownLabel(const DayPlanEntry& entry) {
    const QString brand = u"GoPro"_s;
    const bool named = entry.label == brand || entry.label.startsWith(brand + u' ');
    if (entry.kind != DeviceKind::actionCam || !named) return entry.label;
    return u"Action Cam"_s + entry.label.mid(brand.size());
}

bool sameModel(const DayPlanEntry& entry, const CardRecord& card) {
    // Empty text is contained in every string, so without this check a blank model would match any
    // device.
    if (!card.model || card.model->isEmpty() || !entry.model || entry.model->isEmpty()) return false;
    // Looking both ways lets "FX6" match "Sony FX6", whichever side has the longer name.
    return card.model->contains(*entry.model, Qt::CaseInsensitive) ||
           entry.model->contains(*card.model, Qt::CaseInsensitive);
}

// The device that a card most likely came from: by letter, by model, else any without a letter, first those
// that still miss cards.
Line* lineFor(const CardRecord& card, QList<Line>& lines) {
    // Every pass demands the same device kind, so a matching letter never puts a sound card on a
    // camera line.
    const auto first = [&](auto fits) -> Line* {
        for (Line& line : lines)
            if (line.entry.kind == deviceKind(card) && fits(line)) return &line;
        return nullptr;
    };
    if (Line* line =
            first([&](const Line& l) { return l.entry.letter && Text::equal(*l.entry.letter, card.letter); }))
        return line;
    if (Line* line = first([&](const Line& l) { return sameModel(l.entry, card); })) return line;
    // Pending cards take up a place too. With two devices without letters that expect 2 cards
    // each, and no model matching, A001 and A002 go to the first, A003 and A004 to the second, and
    // A005 goes to the first again through the last pass.
    if (Line* line = first([](const Line& l) {
            return !l.entry.letter && l.copied.size() + l.pending.size() < l.entry.expectedCards;
        }))
        return line;
    return first([](const Line& l) { return !l.entry.letter; });
}

}  // namespace

DayPlanStatus DayPlanChecker::check(const DayPlan& plan, const QList<CardRecord>& records,
                                    const QTimeZone& timeZone) {
    DayPlanStatus status;
    for (const DayPlanEntry& entry : plan.entries) {
        status.lines.append({entry, {}, {}});
        status.lines.last().entry.label = shownLabel(entry);
    }

    QList<CardRecord> cards;
    const CardDays day(plan.day, std::nullopt, timeZone);
    for (const CardRecord& card : records)
        if (day.contain(card)) cards.append(card);
    // The order decides which device is filled first, so sorting must come before the matching.
    // Cards that compare equal keep the order of the records.
    std::stable_sort(cards.begin(), cards.end(),
                     [](const CardRecord& a, const CardRecord& b) { return Text::precedes(a.roll, b.roll); });

    for (const CardRecord& card : cards) {
        if (Line* line = lineFor(card, status.lines))
            (card.status == CardStatus::verified ? line->copied : line->pending).append(card.roll);
        else
            status.unexpected.append(card);
    }
    return status;
}
