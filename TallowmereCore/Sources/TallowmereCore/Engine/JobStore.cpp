/*
 * Keeps each job in a JSON file named after its id and reads the jobs back in order of creation.
 * Saves are spaced out per job by a time held in memory under the lock; loading takes no lock. A
 * failed save is handed to SaveProblems, and a file that cannot be loaded is left out of the
 * result.
 */
#include "Engine/JobStore.h"

#include <QDir>

#include "Files/JSONStore.h"
#include "Files/SaveProblems.h"

JobStore::JobStore(const QString& directory) : folder(directory) {
    QDir().mkpath(directory);
}

QString JobStore::path(const QUuid& id) const {
    return folder + u'/' + id.toString(QUuid::WithoutBraces).toUpper() + u".json"_s;
}

void JobStore::save(const JobState& job, bool force) {
    const std::lock_guard guard(lock);
    const Moment start = std::chrono::steady_clock::now();
    // The first save of a job finds no entry and is written at once. A state that is skipped here
    // is not written later, so one that must reach the disk needs force.
    if (!force && start < nextSave.value(job.id, start)) return;
    const QString file = path(job.id);
    try {
        JSONStore::save(job, file);
        SaveProblems::clear(file);
    } catch (const std::exception& error) {
        SaveProblems::report(file, error);
    }
    // Large jobs take long to write; yet after one slow moment of the disk, the next save must not be far.
    const Moment::duration pause = 10 * (std::chrono::steady_clock::now() - start);
    // Counted from the start of the write, ten times its length within the limits: 20 ms gives 1
    // s, 300 ms gives 3 s, and 5 s gives 10 s instead of 50. This is set after a failed write as
    // well.
    nextSave.insert(job.id, start + std::clamp<Moment::duration>(pause, std::chrono::seconds(1),
                                                                 std::chrono::seconds(10)));
}

std::optional<JobState> JobStore::load(const QUuid& id) const {
    try {
        return JSONStore::load<JobState>(path(id));
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

QList<JobState> JobStore::all() const {
    return load(QSet<QUuid>());
}

QList<JobState> JobStore::load(const QSet<QUuid>& without) const {
    QList<JobState> jobs;
    for (const QString& name : QDir(folder).entryList(QDir::Files | QDir::Hidden)) {
        // The id is read back from the name without its five last characters, so a settled job is
        // passed over before its file is opened.
        if (!name.endsWith(QLatin1String(".json")) || without.contains(QUuid(name.chopped(5)))) continue;
        try {
            jobs << JSONStore::load<JobState>(folder + u'/' + name);
        } catch (const std::exception&) {
            // The JSON store keeps it aside and lists it.
        }
    }
    std::sort(jobs.begin(), jobs.end(),
              [](const JobState& a, const JobState& b) { return a.createdAt < b.createdAt; });
    return jobs;
}

QList<JobState> JobStore::unfinished(const QSet<QUuid>& settled) const {
    QList<JobState> jobs = load(settled);
    // A waiting job counts as resumable but was never started, so it is dropped here.
    jobs.removeIf([](const JobState& job) { return !job.isResumable() || job.phase == JobPhase::waiting; });
    return jobs;
}

void JobStore::remove(const QUuid& id) {
    const QString file = path(id);
    QFile::remove(file);
    QFile::remove(file + u".bak"_s);
    SaveProblems::clear(file);
}
