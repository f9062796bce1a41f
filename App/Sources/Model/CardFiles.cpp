// What of a card can be opened: its report, and its copies on the drives.
#include <QFile>

#include "Model/CardRecords.h"
#include "Platform/Desktop.h"
#include "Platform/Mounts.h"
#include "Support/InBackground.h"
#include "Support/TimedProbe.h"
#include "Workflow/CopySearch.h"

using namespace std::chrono_literals;

namespace {

// A drive that sleeps has to wake up first. Nobody waits for it.
constexpr auto patience = 20s;

bool exists(const QString& file) {
    static TimedProbe<bool> drives(5min);
    return drives
        .ask(Mounts::driveRoot(file).value_or(QString()), patience,
             [file] { return std::optional(QFile::exists(file)); })
        .value_or(false);
}

// The report as PDF, else as a page. The one on this computer is always the newest, and no drive has to wake
// up.
std::optional<QString> findReport(const QList<QString>& files) {
    for (const auto ending : {".pdf"_L1, ".html"_L1})
        for (const bool isOnDrive : {false, true})
            for (const QString& file : files)
                if (file.endsWith(ending) && Mounts::driveRoot(file).has_value() == isOnDrive && exists(file))
                    return file;
    return std::nullopt;
}

QStringList findCopies(const QList<VerifiedCopy>& copies, const QList<VolumeInfo>& volumes) {
    const CopySearch search{.volumes = volumes, .patience = patience};
    for (const CopyState state : {CopyState::proved, CopyState::damaged, CopyState::gone}) {
        QStringList folders;
        for (const VerifiedCopy& copy : copies)
            if (copy.state() == state)
                if (const auto folder = search.locate(copy)) folders << *folder;
        if (!folders.isEmpty()) return folders;
    }
    return {};
}

}  // namespace

void CardRecords::findReach(const CardRecord& record, std::function<void(const Reach&)> done) {
    const auto find = [record, volumes = drives.volumes()] {
        return Reach{.report = findReport(record.reportFiles).has_value(),
                     .copies = !findCopies(record.copies, volumes).isEmpty()};
    };
    inBackground(this, find, std::move(done));
}

void CardRecords::openReport(const CardRecord& record, std::function<void(bool)> done) {
    const auto find = [files = record.reportFiles] { return findReport(files); };
    inBackground(this, find, [done = std::move(done)](const std::optional<QString>& file) {
        done(file && Desktop::open(QUrl::fromLocalFile(*file)));
    });
}

void CardRecords::showCopies(const QList<VerifiedCopy>& copies, std::function<void(bool)> done) {
    const auto show = [copies, volumes = drives.volumes()] {
        const QStringList folders = findCopies(copies, volumes);
        Desktop::show(folders);
        return !folders.isEmpty();
    };
    inBackground(this, show, [done = std::move(done)](bool shown) {
        if (done) done(shown);
    });
}
