/*
 * Converts between a stored DayPlan, which is a list of entries, and the form, which holds numbers
 * for each kind of device. of() fills the form from a plan or suggests one from the project's
 * cameras, and plan() writes entries again. Sound, drone and photo entries are summed up on the
 * way in, so several of a kind come out as one.
 */
#include "Today/DayPlanForm.h"

#include "Design/Fmt.h"

DayPlanForm DayPlanForm::of(const Project& project, const std::optional<DayPlan>& plan) {
    DayPlanForm form;
    if (!plan) {
        QList<CameraEntry> cameras = project.cameras;
        // Sorted before the cut, so six cameras A to F suggest A to D whatever their order in the
        // project. Cameras with the same letter keep the project's order.
        std::ranges::stable_sort(cameras, {}, &CameraEntry::letter);
        for (const CameraEntry& camera : cameras.first(std::min<qsizetype>(cameras.size(), 4)))
            form.cameras.append({.letter = camera.letter, .name = camera.name, .model = camera.model});
        if (form.cameras.isEmpty()) form.addCamera(project.cameras);
        return form;
    }

    int droneCards = 0;
    for (const DayPlanEntry& entry : plan->entries) {
        // Clamped while still 64 bits wide, so the conversion to int can't overflow: -3 counts as
        // 0 and 5000 as 1000.
        const int cards = int(std::clamp<qint64>(entry.expectedCards, 0, 1000));
        switch (entry.kind) {
            case DeviceKind::camera:
                form.cameras.append({.letter = entry.letter.value_or(QString()),
                                     .name = entry.label,
                                     .model = entry.model.value_or(QString()),
                                     .cards = cards});
                break;
            case DeviceKind::sound:
                form.soundCards += cards;
                break;
            case DeviceKind::drone:
                form.drone = true;
                droneCards += cards;
                break;
            case DeviceKind::actionCam:
                // The form has one number of cards for all action cams, and the first entry sets
                // it. The increment counts the cam and tells in the same step whether it is the
                // first.
                if (form.actionCams++ == 0) form.actionCards = cards;
                break;
            case DeviceKind::photo:
                form.photoCards += cards;
                break;
            case DeviceKind::other:
                break;
        }
    }
    // Without a drone entry the sum is 0, but the form starts at one card, so that a drone
    // switched on later expects one.
    form.droneCards = std::max(1, droneCards);
    return form;
}

void DayPlanForm::addCamera(const QList<CameraEntry>& known) {
    // F looks like a model's name.
    QString letter = u"X"_s;
    // Takes the first letter no camera has: with A and C in use it is B. When all seven are taken,
    // X stays.
    for (const QChar next : u"ABCDEGH"_s)
        if (std::ranges::find(cameras, QString(next), &Camera::letter) == cameras.end()) {
            letter = next;
            break;
        }
    // A project camera with this letter lends its name and model. Otherwise the name is the
    // default one and the model stays empty.
    const auto camera = std::ranges::find(known, letter, &CameraEntry::letter);
    if (camera == known.end())
        cameras.append({.letter = letter, .name = CameraEntry::defaultName(letter)});
    else
        cameras.append({.letter = letter, .name = camera->name, .model = camera->model});
}

int DayPlanForm::total() const {
    // Two sound cards, a drone with 3, two action cams with 2 each, one photo card and two cameras
    // with 1 each make 2 + 3 + 4 + 1 + 2 = 12.
    int cards = soundCards + (drone ? droneCards : 0) + actionCams * actionCards + photoCards;
    for (const Camera& camera : cameras) cards += camera.cards;
    return cards;
}

DayPlan DayPlanForm::plan(const QString& day) const {
    // Empty text is stored as no value, the reverse of value_or() in of().
    const auto given = [](const QString& text) {
        return text.isEmpty() ? std::nullopt : std::optional(text);
    };
    DayPlan plan{.day = day};
    for (const Camera& camera : cameras)
        plan.entries.append(
            {.kind = DeviceKind::camera,
             .label = camera.name.isEmpty() ? CameraEntry::defaultName(camera.letter) : camera.name,
             .letter = given(camera.letter.toUpper()),
             .model = given(camera.model),
             .expectedCards = camera.cards});
    const auto add = [&](DeviceKind kind, const QString& label, int cards) {
        plan.entries.append({.kind = kind, .label = label, .expectedCards = cards});
    };
    // Sound and photo have no switch of their own, so 0 cards means no entry. A camera keeps its
    // entry even with 0 cards.
    if (soundCards > 0) add(DeviceKind::sound, ui(u"Ton"_s, u"Sound"_s), soundCards);
    if (drone) add(DeviceKind::drone, ui(u"Drohne"_s, u"Drone"_s), droneCards);
    // A single action cam goes without a number, while two become "Action Cam 1" and "Action Cam
    // 2".
    for (int number = 1; number <= actionCams; ++number)
        add(DeviceKind::actionCam, actionCams == 1 ? u"Action Cam"_s : u"Action Cam %1"_s.arg(number),
            actionCards);
    if (photoCards > 0) add(DeviceKind::photo, ui(u"Foto"_s, u"Photo"_s), photoCards);
    return plan;
}
