/*
 * Reads, stores and removes secrets by talking to the Secret Service over D-Bus. read(), write()
 * and remove() each hand SessionBus::converse() a function that makes one Keyring, whose calls all
 * go through the same `ask`, because a session belongs to the connection that opened it. A Keyring
 * gathers failures in `ok` instead of throwing, and the functions turn that into a refusal. A step
 * for which the keyring wants to prompt the user counts as failed.
 */
#include "Platform/Secrets.h"

#include <QDBusArgument>
#include <QDBusError>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QDBusVariant>
#include <QStringDecoder>

#include "Platform/Buses.h"
#include "Support/Program.h"

using namespace std::chrono_literals;

// What the keyring hands over: by which session, how it is encrypted (not at all), the secret and its type.
struct KeyringSecret {
    // The service fixes the order and types of these on the bus, (oayays); both operators below
    // must keep to it.
    QDBusObjectPath session;
    QByteArray parameters, value;
    QString contentType;
};
Q_DECLARE_METATYPE(KeyringSecret)

QDBusArgument& operator<<(QDBusArgument& argument, const KeyringSecret& secret) {
    argument.beginStructure();
    argument << secret.session << secret.parameters << secret.value << secret.contentType;
    argument.endStructure();
    return argument;
}

const QDBusArgument& operator>>(const QDBusArgument& argument, KeyringSecret& secret) {
    argument.beginStructure();
    argument >> secret.session >> secret.parameters >> secret.value >> secret.contentType;
    argument.endStructure();
    return argument;
}

namespace {

using Attributes = QMap<QString, QString>;
using Paths = QList<QDBusObjectPath>;

constexpr auto patience = 5s;
const QString collectionPath = u"/org/freedesktop/secrets/aliases/default"_s;

// One visit to the keyring. It only knows its visitors by their connection.
class Keyring {
public:
    Keyring(const SessionBus::Ask& ask, const QString& service, const QString& account)
        : ask(ask), attributes{{u"service"_s, service}, {u"account"_s, account}} {
        // Qt must know both types before a message carries one; the static does this once for the
        // process.
        static const bool registered = [] {
            qDBusRegisterMetaType<Attributes>();
            qDBusRegisterMetaType<KeyringSecret>();
            return true;
        }();
        (void)registered;
    }

    // Throws nothing, but fails as a whole: `ok` is false once the keyring did not do what it was asked for.
    QList<QVariant> call(const QString& path, const QString& interface, const QString& method,
                         const QList<QVariant>& arguments) {
        auto message = QDBusMessage::createMethodCall(u"org.freedesktop.secrets"_s, path, interface, method);
        message.setArguments(arguments);
        const QDBusMessage answer = ask(message);
        // Not set back by later calls that succeed, so a caller may make several calls and look
        // once at the end.
        if (answer.type() != QDBusMessage::ReplyMessage) ok = false;
        return answer.arguments();
    }

    void findItems() {
        const auto found = call(u"/org/freedesktop/secrets"_s, u"org.freedesktop.Secret.Service"_s,
                                u"SearchItems"_s, {QVariant::fromValue(attributes)});
        // The service answers with two lists: the matches that are unlocked, then those that are
        // locked. Empty lists mean nothing unless `ok` is still true.
        open = qdbus_cast<Paths>(found.value(0));
        locked = qdbus_cast<Paths>(found.value(1));
    }

    // Some keyrings hide their items while they are locked, so finding nothing means little by itself.
    bool isOpen() {
        const auto answer = call(collectionPath, u"org.freedesktop.DBus.Properties"_s, u"Get"_s,
                                 {u"org.freedesktop.Secret.Collection"_s, u"Locked"_s});
        // The property comes wrapped in a D-Bus variant. Whatever is not a plain false counts as
        // locked, and so does an earlier failure in this visit, as `ok` is part of the answer.
        const QVariant value = answer.value(0).value<QDBusVariant>().variant();
        return ok && value.metaType() == QMetaType::fromType<bool>() && !value.toBool();
    }

    QDBusObjectPath startSession() {
        const auto answer =
            call(u"/org/freedesktop/secrets"_s, u"org.freedesktop.Secret.Service"_s, u"OpenSession"_s,
                 {u"plain"_s, QVariant::fromValue(QDBusVariant(QString()))});
        // The first value is output of the negotiation, which "plain" has no use for; the second
        // is the session.
        return answer.value(1).value<QDBusObjectPath>();
    }

    std::optional<QByteArray> secret(const QDBusObjectPath& item) {
        const auto session = startSession();
        if (!ok) return std::nullopt;
        const auto answer = call(item.path(), u"org.freedesktop.Secret.Item"_s, u"GetSecret"_s,
                                 {QVariant::fromValue(session)});
        if (!ok) return std::nullopt;
        return qdbus_cast<KeyringSecret>(answer.value(0)).value;
    }

    void store(const QByteArray& secret) {
        const auto session = startSession();
        if (!ok) return;
        const QVariantMap properties{
            {u"org.freedesktop.Secret.Item.Label"_s, Program::name()},
            {u"org.freedesktop.Secret.Item.Attributes"_s, QVariant::fromValue(attributes)}};
        const KeyringSecret wrapped{session, {}, secret, u"text/plain; charset=utf8"_s};
        // The `true` has the keyring replace an item with the same attributes instead of adding a
        // second one. It answers with the item and then the prompt.
        const auto answer = call(collectionPath, u"org.freedesktop.Secret.Collection"_s, u"CreateItem"_s,
                                 {properties, QVariant::fromValue(wrapped), true});
        refusePrompt(answer.value(1));
    }

    void remove(const QDBusObjectPath& item) {
        refusePrompt(call(item.path(), u"org.freedesktop.Secret.Item"_s, u"Delete"_s, {}).value(0));
    }

    bool ok = true;
    Paths open, locked;

private:
    // The keyring would ask the user first. It only does so when it is told to.
    void refusePrompt(const QVariant& prompt) {
        // "/" stands for no prompt. A missing value has an empty path and so counts as a failure
        // as well.
        if (prompt.value<QDBusObjectPath>().path() != u"/") ok = false;
    }

    const SessionBus::Ask& ask;
    const Attributes attributes;
};

}  // namespace

Secrets::Reading Secrets::read(const QString& service, const QString& account) {
    const auto visit = [=](const SessionBus::Ask& ask) -> Reading {
        Keyring keyring(ask, service, account);
        keyring.findItems();
        if (!keyring.ok) return {};
        // With a locked match or a locked keyring the secret may still exist, so the answer is
        // then `refused` and not `none`.
        if (keyring.open.isEmpty())
            return {keyring.locked.isEmpty() && keyring.isOpen() ? Reading::none : Reading::refused};
        const auto secret = keyring.secret(keyring.open.first());
        if (!secret) return {};
        // Stateless makes a sequence that is cut off at the end an error. Decoding happens when
        // the result becomes a QString on the next line, and only then does hasError() tell
        // anything. Bytes that are not UTF-8 are refused rather than handed on with replacement
        // characters.
        auto decode = QStringDecoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
        const QString text = decode(*secret);
        return decode.hasError() ? Reading() : Reading{Reading::found, text};
    };
    return SessionBus::converse(patience, visit).value_or(Reading());
}

bool Secrets::write(const QString& service, const QString& account, const QString& secret) {
    const auto visit = [=](const SessionBus::Ask& ask) {
        Keyring keyring(ask, service, account);
        if (!keyring.isOpen()) return false;
        keyring.store(secret.toUtf8());
        return keyring.ok;
    };
    return SessionBus::converse(patience, visit).value_or(false);
}

bool Secrets::remove(const QString& service, const QString& account, const QString& substitute) {
    const auto visit = [=](const SessionBus::Ask& ask) {
        Keyring keyring(ask, service, account);
        keyring.findItems();
        // A locked match would survive, so nothing is deleted then. If there is no match at all,
        // the loop does nothing and the result is true.
        if (!keyring.isOpen() || !keyring.locked.isEmpty()) return false;
        for (const auto& item : std::as_const(keyring.open)) keyring.remove(item);
        if (keyring.ok) return true;
        // A deletion failed, so the secret is overwritten instead. `ok` must be true again:
        // store() would otherwise give up after startSession(), and the result now depends on the
        // storing alone.
        keyring.ok = true;
        keyring.store(substitute.toUtf8());
        return keyring.ok;
    };
    return SessionBus::converse(patience, visit).value_or(false);
}

bool Secrets::isMissing() {
    auto question =
        QDBusMessage::createMethodCall(u"org.freedesktop.secrets"_s, u"/org/freedesktop/secrets"_s,
                                       u"org.freedesktop.Secret.Service"_s, u"ReadAlias"_s);
    question << u"default"_s;
    const QDBusMessage answer = SessionBus::call(question, patience);
    // When no collection has the alias "default", the service answers "/".
    if (answer.type() == QDBusMessage::ReplyMessage)
        return answer.arguments().value(0).value<QDBusObjectPath>().path() == u"/";
    // Other errors, such as an unknown service, count as missing.
    const auto error = QDBusError(answer).type();  // one that is stuck is there
    return error != QDBusError::NoReply && error != QDBusError::Timeout && error != QDBusError::TimedOut;
}
