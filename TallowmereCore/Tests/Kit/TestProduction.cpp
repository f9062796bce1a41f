#include "Kit/TestProduction.h"

#include "Files/AppPaths.h"
#include "Kit/CameraFiles.h"
#include "Kit/TestClips.h"
#include "Reports/ReportPDF.h"
#include "Volumes/SystemVolumeProvider.h"

TestProduction::TestProduction() : projectID(QUuid::createUuid()) {
    AppPaths::setOverride(support.path());
    restart();
    Project project(u"Was nun?"_s);
    project.id = projectID;
    context->projects->add(project, true);
}

TestProduction::~TestProduction() {
    context->projects->flush();
    context->history->flush();
    AppPaths::setOverride(std::nullopt);
}

void TestProduction::restart() {
    if (context) {
        context->projects->flush();
        context->history->flush();
    }
    context = std::make_shared<TallowmereContext>(
        std::make_shared<ProjectStore>(support.path(u"projects.json"_s)),
        std::make_shared<History>(support.path(u"history.json"_s)),
        std::make_shared<JobStore>(support.path(u"Jobs"_s)), std::make_shared<SystemVolumeProvider>(),
        std::make_shared<SystemClock>(), ReportPDF::renderFromAnyThread);
    context->setTreatDiskImagesAsSeparateDevices(true);
    context->history->closeInterrupted();
}

void TestProduction::shoot(const TestDrive& card, const QString& clip, int seed, int megabits) {
    CameraFiles::makeSonyClip(card.path(), clip);
    TestClips::make(card.path(u"XDROOT/Clip/%1.MXF"_s.arg(clip)),
                    u"-vf hue=h=%1 -c:v mpeg2video -b:v %2M -minrate %2M -maxrate %2M -bufsize 4M "
                    "-c:a pcm_s16le"_s.arg(QString::number(seed * 40), QString::number(megabits)));
}

PreparedCard TestProduction::prepare(const TestDrive& card, const Drives& drives,
                                     const PlanOverrides& overrides) {
    context->projects->mutate(projectID, [&](Project& project) {
        const auto known = project.destinations;
        project.destinations.clear();
        for (const TestDrive* drive : drives) {
            const VolumeInfo volume = *context->volumes->volumeFor(drive->path());
            ProjectDestination destination{
                .volumeUUID = *volume.uuid, .name = volume.name, .physicalIdentity = volume.physicalIdentity};
            for (const ProjectDestination& before : known)
                if (before.volumeUUID == destination.volumeUUID) destination = before;
            project.destinations << destination;
        }
    });
    CardPipeline pipeline(context);
    pipeline.patience = patience;
    return pipeline.prepare(card.path(), context->volumes->volumeFor(card.path()), projectID, overrides);
}

PipelineResult TestProduction::run(const PreparedCard& card, const PipelineOptions& options,
                                   const OnEvent& onEvent) {
    CardPipeline pipeline(context);
    pipeline.patience = patience;
    if (onEvent) pipeline.onEvent = [&](const PipelineEvent& event) { onEvent(pipeline, event); };
    return pipeline.run(card, options);
}

PipelineResult TestProduction::offload(const TestDrive& card, const Drives& drives, const OnEvent& onEvent) {
    return run(prepare(card, drives), {}, onEvent);
}
