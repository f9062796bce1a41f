/*
 * Drives the real pipeline for tests, on stores that lie in one support folder. The constructor
 * points the application's paths there and restart() builds the context; prepare() then sets the
 * project's destinations and plans a card, and run() copies it with a new pipeline. offload() does
 * both. The application's paths are overridden until the destructor runs, so two productions at
 * once would disturb each other.
 */
#include "Kit/TestProduction.h"

#include "Files/AppPaths.h"
#include "Kit/CameraFiles.h"
#include "Kit/TestClips.h"
#include "Reports/ReportPDF.h"
#include "Volumes/SystemVolumeProvider.h"

TestProduction::TestProduction(const QString& supportFolder)
    : support(supportFolder.isEmpty() ? ownSupport.path() : supportFolder) {
    AppPaths::setOverride(support);
    restart();
    // A support folder that was used before may bring its own active project, which is then kept.
    if (!context->projects->active()) context->projects->add(Project(u"Was nun?"_s), true);
    projectID = context->projects->active()->id;
}

TestProduction::~TestProduction() {
    context->projects->flush();
    context->history->flush();
    AppPaths::setOverride(std::nullopt);
}

void TestProduction::restart() {
    // There is no context yet when the constructor calls this. Later the old stores must be
    // flushed first, since the new ones use the same files.
    if (context) {
        context->projects->flush();
        context->history->flush();
    }
    context = std::make_shared<TallowmereContext>(
        std::make_shared<ProjectStore>(support + u"/projects.json"_s),
        std::make_shared<History>(support + u"/history.json"_s),
        std::make_shared<JobStore>(support + u"/Jobs"_s), std::make_shared<SystemVolumeProvider>(),
        std::make_shared<SystemClock>(), ReportPDF::renderFromAnyThread);
    context->setTreatDiskImagesAsSeparateDevices(true);
    context->history->closeInterrupted();
}

void TestProduction::leaveOutPDF() {
    // Keeps the same stores and replaces only the context, now without a renderer. A later
    // restart() brings the PDF back.
    context = std::make_shared<TallowmereContext>(context->projects, context->history, context->jobs,
                                                  context->volumes, context->clock, nullptr);
    context->setTreatDiskImagesAsSeparateDevices(true);
}

void TestProduction::shoot(const QString& card, const QString& clip, int seed, int megabits) {
    CameraFiles::makeSonyClip(card, clip);
    // Each seed turns the hue by 40 degrees, so seeds 0 to 8 differ and seed 9 looks like seed 0
    // again.
    TestClips::make(
        u"%1/XDROOT/Clip/%2.MXF"_s.arg(card, clip),
        u"-vf hue=h=%1 -c:v mpeg2video -b:v %2M -minrate %2M -maxrate %2M -bufsize 4M -c:a pcm_s16le"_s.arg(
            QString::number(seed * 40), QString::number(megabits)));
}

PreparedCard TestProduction::prepare(const QString& card, const QStringList& drives,
                                     const PlanOverrides& overrides) {
    // The given drives replace the project's destinations, in their order. Each path must lie on a
    // known volume, as the result is used unchecked.
    context->projects->mutate(projectID, [&](Project& project) {
        const auto known = project.destinations;
        project.destinations.clear();
        for (const QString& drive : drives) {
            const VolumeInfo volume = *context->volumes->volumeFor(drive);
            ProjectDestination destination{
                .volumeUUID = volume.id(), .name = volume.name, .physicalIdentity = volume.physicalIdentity};
            // A drive that the project already had keeps its earlier entry with all that was
            // stored in it.
            for (const ProjectDestination& before : known)
                if (before.volumeUUID == destination.volumeUUID) destination = before;
            project.destinations << destination;
        }
    });
    CardPipeline pipeline(context);
    pipeline.patience = patience;
    return pipeline.prepare(card, context->volumes->volumeFor(card), projectID, overrides);
}

PipelineResult TestProduction::run(const PreparedCard& card, const PipelineOptions& options,
                                   const OnEvent& onEvent) {
    CardPipeline pipeline(context);
    pipeline.patience = patience;
    // The callback also gets the pipeline, so that a test can act on it in the middle of a run.
    if (onEvent) pipeline.onEvent = [&](const PipelineEvent& event) { onEvent(pipeline, event); };
    return pipeline.run(card, options);
}

PipelineResult TestProduction::offload(const QString& card, const QStringList& drives,
                                       const OnEvent& onEvent) {
    return run(prepare(card, drives), {}, onEvent);
}
