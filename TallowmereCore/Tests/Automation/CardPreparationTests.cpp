/*
 * Checks what the preparation of a card finds out before anything is copied. Most tests mount
 * small test drives, put clips on one of them, prepare it against the others and compare the
 * preflight issues, the chosen destinations and the target folders. The first test is one long
 * story: each step changes the drives, the project or the settings that the step before left
 * behind, so its steps can't be reordered. The last test needs no drives, as it hands a plan made
 * by hand to the code that describes a clip's format.
 */
#include <gtest/gtest.h>

#include "Kit/Cameras.h"
#include "Kit/TestClips.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"

namespace {

// Joins the codes in the order in which they were reported, so a comparison also fails on an extra
// issue or a changed order. A card without issues gives an empty text.
QString codes(const PreparedCard& card) {
    QStringList codes;
    for (const Issue& issue : card.preflight.issues) codes << issue.code;
    return codes.join(' ');
}

TEST(CardPreparation, KnowsWhatIsWrongWithTheDrives) {
    NEEDS_DISKS();
    TestProduction film;
    TestDrive card({.name = "A001"}), first({.name = "FIRST"}), second({.name = "SECOND"});
    Camera camera(Camera::Model::fx6, {.playable = true});  // a clip takes 1 MB
    camera.shoot(card.path());
    const QStringList drives{first.path(), second.path()};

    const CardRecord record = film.offload(card.path(), drives).record;
    EXPECT_TRUE(record.safeToFormat());
    // The clips that are there already need no room a second time.
    first.fillUp(3 << 20);
    camera.shoot(card.path());
    EXPECT_EQ(codes(film.prepare(card.path(), drives)), "nearly-full");

    camera.shoot(card.path(), 4);
    // The offload above has put both drives into the project, so index 1 exists here and is
    // SECOND. From now on the project insists on these two.
    film.context->projects->mutate(film.project().id, [](Project& project) {
        project.setDestinationMode(DestinationMode::fixed);
        project.destinations[1].untrusted = true;
    });
    const PreparedCard full = film.prepare(card.path(), drives);
    EXPECT_EQ(codes(full), "space fixed-full dest-untrusted");
    EXPECT_TRUE(full.blocking());
    // A card that is blocked still gets its folders, and they are those of the first offload: the
    // new clips belong to the same roll.
    EXPECT_EQ(full.targetPaths(), QStringList({record.copies[0].rollPath, record.copies[1].rollPath}));

    // Nothing is copied then, and the reason is told.
    std::optional<LText> message;
    // Each event overwrites the message, so the check below sees that of the last one.
    const PipelineResult blocked =
        film.run(full, {}, [&](CardPipeline&, const PipelineEvent& event) { message = event.message; });
    EXPECT_TRUE(message->en.startsWith("Not enough space on “FIRST”"));
    EXPECT_EQ(blocked.record.status, CardStatus::failed);
    EXPECT_EQ(blocked.record.copies.size(), 2);

    first.eject();
    const PreparedCard one =
        CardPipeline(film.context)
            .prepare(card.path(), film.context->volumes->volumeFor(card.path()), film.project().id, {});
    EXPECT_EQ(codes(one), "one-destination fixed-missing dest-untrusted");
    // The order checked above puts the fixed destination second, hence index 1.
    EXPECT_EQ(one.preflight.issues[1].message.en, "Fixed destination missing: FIRST.");

    // FIRST has to be back, or its absence would be the reason again instead of the setting.
    first.connect();
    GlobalSettings settings = film.context->global();
    settings.neverDestination = {film.project().destinations[0].volumeUUID};
    film.context->setGlobal(settings);
    EXPECT_EQ(film.prepare(card.path(), drives).preflight.issues[1].message.en,
              "Fixed destination is excluded in Settings: FIRST.");
}

TEST(CardPreparation, AFullDriveKeepsNoCardFromTwoOthers) {
    NEEDS_DISKS();
    TestProduction film;
    TestDrive card({.name = "A001"}), full({.name = "FULL"});
    const TestDrive second({.name = "SECOND"}), third({.name = "THIRD"});
    film.shoot(card.path(), "A001C001_260301AB", 2, 20);
    full.fillUp(1 << 20);
    // With two drives there is nothing to take the place of the full one, so the card has to wait.
    EXPECT_TRUE(film.prepare(card.path(), {full.path(), second.path()}).blocking());
    const PreparedCard roomy = film.prepare(card.path(), {full.path(), second.path(), third.path()});
    EXPECT_FALSE(roomy.blocking());
    EXPECT_EQ(codes(roomy), "nearly-full");
    // Stops here if the number is wrong, as the indexes below would reach past the end.
    ASSERT_EQ(roomy.destinations.size(), 2);
    EXPECT_EQ(roomy.destinations[0].volume.name, "SECOND");
    EXPECT_EQ(roomy.destinations[1].volume.name, "THIRD");
}

TEST(CardPreparation, FailsForACardThatCannotBeRead) {
    NEEDS_DISKS();
    TestProduction film;
    film.patience = std::chrono::seconds(3);
    TestDrive card({.name = "A001", .faulty = true});
    film.shoot(card.path(), "A001C001_260301AB");
    // Mounting the card again drops what the system has cached of it. Otherwise the reads could be
    // answered from memory and never meet the fault.
    card.eject();
    card.connect();
    card.faults().strike(Fault::Hang, Transfer::Read);
    EXPECT_THROW(film.prepare(card.path(), {}), TMError);
    card.faults().heal();
    EXPECT_EQ(film.prepare(card.path(), {}).scan.files.size(), 2);
    card.eject();
    EXPECT_THROW(CardPipeline(film.context).prepare(card.path(), {}, film.project().id, {}), TMError);
    // The folder exists, but no project has this random id.
    EXPECT_THROW(CardPipeline(film.context).prepare("/", {}, QUuid::createUuid(), {}), TMError);
}

TEST(CardPreparation, DescribesTheMaterialByItsFirstClip) {
    const TemporaryFolder card;
    const QString sound = "-f lavfi -i sine=r=%1:d=1";
    // The sine source gives one channel, and -ac 2 makes two of it. T02.wav goes without it and
    // stays at one.
    TestClips::make(card.path("T01.WAV"), sound.arg(96000), "-c:a pcm_s24le -ac 2");
    TestClips::make(card.path("T02.wav"), sound.arg(44100), "-c:a pcm_s16le");
    TestClips::make(card.path("A001.mov"), "-c:v prores_ks -profile:v 3");
    TestFiles::write(card.path("empty.mov"), "");
    // The same A001.mov is described as video and not as photo, so the kind decides before the
    // content does. empty.mov is there but holds nothing, and gone.mov was never written: neither
    // may give more than an empty text.
    const struct {
        QString file;
        CardKind kind;
        QString format;
    } cases[] = {
        {"T01.WAV", CardKind::audio, "24 bit · 96 kHz · 2 ch"},
        {"T02.wav", CardKind::audio, "16 bit · 44.1 kHz · 1 ch"},
        {"A001.mov", CardKind::video, "ProRes 422 HQ · 10 bit · 4:2:2 · 320×180 · "},
        {"A001.mov", CardKind::photo, ""},
        {"empty.mov", CardKind::video, ""},
        {"gone.mov", CardKind::video, ""},
    };
    for (const auto& test : cases) {
        CardPlan plan;
        plan.card.kind = test.kind;
        plan.card.clips = {{.name = "clip", .mediaPath = test.file}};
        const QString format = CardPipeline::mediaFormat(plan, card.path()).value_or("");
        // The text for A001.mov goes on after the last dot, so only its beginning is compared.
        // Every text starts with an empty one, which is why an empty expectation is checked on its
        // own.
        EXPECT_TRUE(test.format.isEmpty() ? format.isEmpty() : format.startsWith(test.format))
            << qPrintable(test.file + ": " + format);
    }
}

}  // namespace
