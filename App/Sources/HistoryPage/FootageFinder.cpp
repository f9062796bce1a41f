/*
 * Runs a clip search in a work queue and brings the answer back to the main thread. ask() stores
 * the question and starts a short pause, at whose end search() runs; each further question starts
 * the pause anew. Every search has its own cancel token, and ask(), stop() and the destructor
 * cancel the latest one, which makes its answer void. The old hits stay until a new answer
 * replaces them or stop() clears them.
 */
#include "HistoryPage/FootageFinder.h"

#include "Support/MainThread.h"
#include "Support/WorkQueue.h"

using namespace std::chrono_literals;

namespace {

// A search may wait for a drive, so the queue stays for the life of the process.
WorkQueue& searches() {
    static WorkQueue* const queue = new WorkQueue(u"tallowmere.footage-search"_s);
    return *queue;
}

}  // namespace

bool FootageFinder::Question::isSameAs(const Question& other) const {
    const auto isSame = [](const VolumeInfo& a, const VolumeInfo& b) {
        return a.mountPath == b.mountPath && a.uuid == b.uuid && a.name == b.name;
    };
    // The cards are compared by shared storage, not by content, which is quick for long lists. An
    // equal list that was built separately therefore counts as a new question.
    return text == other.text && onlyClips == other.onlyClips && cards.isSharedWith(other.cards) &&
           projects == other.projects && std::ranges::equal(volumes, other.volumes, isSame);
}

FootageFinder::FootageFinder() {
    pause.setSingleShot(true);
    connect(&pause, &QTimer::timeout, this, &FootageFinder::search);
}

FootageFinder::~FootageFinder() {
    if (running) running->cancel();
}

void FootageFinder::ask(const Question& next) {
    if (question && next.isSameAs(*question)) return;
    question = next;
    if (running) running->cancel();
    pause.start(200ms);
}

void FootageFinder::stop() {
    if (running) running->cancel();
    pause.stop();
    question.reset();
    hits_.clear();
    isSearching_ = false;
    hasAnswer_ = false;
}

void FootageFinder::search() {
    running = std::make_shared<CancelToken>();
    isSearching_ = true;
    emit changed();
    // The job works on its own copies of question and token, as the members may change or vanish
    // meanwhile.
    searches().async([question = *question, cancel = running, finder = QPointer(this)] {
        const QList<FootageIndex::Hit> found =
            FootageIndex::search(question.text, question.cards, question.projects, question.volumes,
                                 question.onlyClips, limit, true, [&] { return cancel->isCancelled(); });
        MainThread::post(finder, [finder, cancel, found] {
            // Checked again on the main thread, because the search may have been cancelled after
            // the answer was posted. As the destructor cancels too, this also comes before any use
            // of the finder.
            if (cancel->isCancelled()) return;
            finder->hits_ = found;
            finder->isSearching_ = false;
            finder->hasAnswer_ = true;
            emit finder->changed();
        });
    });
}
