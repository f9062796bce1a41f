/*
 * Answers for org.freedesktop.Notifications on the session bus and notes what each notice said;
 * all() gives a copy, taken under the lock.
 */
#include "Kit/DesktopNotices.h"

#include <QDBusArgument>

DesktopNotices::DesktopNotices()
    : service(
          "org.freedesktop.Notifications", [this](const QDBusMessage& call) { return answer(call); },
          FakeService::Bus::session) {}

QDBusMessage DesktopNotices::answer(const QDBusMessage& call) {
    if (call.member() == QLatin1String("GetCapabilities"))
        return call.createReply(QVariant(QStringList{"body", "body-markup"}));
    const QVariantList values = call.arguments();
    const std::lock_guard guard(lock);
    // Notify has the title at 3, the text at 4 and the hints at 6, where urgency 2 means critical.
    notices << Notice{values[3].toString(), values[4].toString(),
                      qdbus_cast<QVariantMap>(values[6])["urgency"].value<uchar>() == 2};
    return call.createReply(QVariant(1u));
}

QList<DesktopNotices::Notice> DesktopNotices::all() const {
    const std::lock_guard guard(lock);
    return notices;
}
