#pragma once

#include "Account/AccountClient.h"
#include "Components/CardVisualState.h"

class AppSettings;

// Tells the person at the cart what happened to a card without their looking at the screen: by a notice, a
// tone and, if they like, a spoken sentence.
class Notifier : public QObject {
public:
    explicit Notifier(const AppSettings& settings);

    // Sends the same to the phones, once somebody can. `tag` names the card: a newer message replaces the
    // last.
    using Push = AccountClient::PushKind;
    std::function<void(Push kind, const QString& title, const QString& body, const QString& tag)> push;

    void detected(const CardState& card);
    // `state` is what the window shows of it: the card may be in again by now, with more on it.
    void finished(const PipelineResult& result, const CardStanding& card);
    void blocked(const CardState& card, const QList<Issue>& issues);  // it can't be copied as it is
    void post(const QString& title, const QString& body, bool critical = false);

    static QString spoken(const QString& roll);  // "A007" as "A seven"

private:
    struct Message {
        Push kind;
        QString title;
        QString body;
        QString sentence;
    };
    static Message safe(const PipelineResult& result);
    static Message withNotices(const CardRecord& record);
    static Message notSafe(const PipelineResult& result, const CardStanding& card);
    void repeatError();

    const AppSettings& settings;
};
