#pragma once

#include "Phones/PhoneParts.h"
#include "TallowmereRemote/RemoteBrowse.h"
#include "TallowmereRemote/RemoteError.h"
#include "TallowmereRemote/RemoteStartOptions.h"

// What a phone can tell the queue, as RemoteBackend describes it. They refuse with a RemoteError.
namespace PhoneCommands {

void startCard(const PhoneParts& app, const QString& id, const RemoteStartOptions& options);
void cancelJob(const PhoneParts& app, const QString& id);
void stopCountdown(const PhoneParts& app, const QString& id);
void startNow(const PhoneParts& app, const QString& id);
void retryJob(const PhoneParts& app, const QString& id);
// Once a card was pulled out, the next one may lie at the same path, and would be copied under its name.
bool canRetry(const PhoneParts& app, const CardItemPtr& item);

QList<RemoteBrowseRoot> browseRoots(const PhoneParts& app);
QList<QString> reportFiles(const PhoneParts& app, const QString& jobID);

}  // namespace PhoneCommands
