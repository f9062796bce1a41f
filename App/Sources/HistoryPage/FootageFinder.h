#pragma once

#include <QTimer>

#include "History/FootageIndex.h"
#include "HistoryPage/CardTableModel.h"
#include "Support/CancelToken.h"
#include "Support/Observable.h"

// Searches clips in the background once the question has rested for a moment. Only the newest question
// counts.
class FootageFinder : public Observable {
public:
    static constexpr qsizetype limit = 2000;

    struct Question {
        QString text;
        bool onlyClips = true;
        QList<CardRecord> cards;
        ProjectNames projects;
        QList<VolumeInfo> volumes;

        // A drive that only gets fuller changes no answer.
        bool isSameAs(const Question& other) const;
    };

    FootageFinder();
    ~FootageFinder() override;

    void ask(const Question& question);  // does nothing when it is the one that was asked last
    void stop();                         // forgets question and answer

    const QList<FootageIndex::Hit>& hits() const { return hits_; }
    bool isSearching() const { return isSearching_; }
    bool hasAnswer() const { return hasAnswer_; }  // to this question or an earlier one

private:
    void search();

    std::optional<Question> question;
    QTimer pause;
    std::shared_ptr<CancelToken> running;
    QList<FootageIndex::Hit> hits_;
    bool isSearching_ = false;
    bool hasAnswer_ = false;
};
