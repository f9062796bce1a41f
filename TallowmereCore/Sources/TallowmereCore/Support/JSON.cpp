/*
 * Checks single JSON values strictly and turns them into Qt types, for the templates in JSON.h
 * that walk whole records. Every mismatch is thrown as a TMError, to which failAt adds the place
 * on its way up through fields and lists. Outside text has its depth measured before the parser
 * sees it.
 */
#include "Support/JSON.h"

namespace {

constexpr int maxDepth = 256;

[[noreturn]] void invalid(const QString& what) {
    throw TMError::message(::text("JSON ungültig: %1", "Invalid JSON: %1", what));
}

// Looked at before parsing: whatever walks a parsed tree later does so recursively.
bool deeperThan(int limit, const QByteArray& text) {
    int depth = 0;
    bool inString = false;
    for (const char* at = text.begin(); at != text.end(); ++at) {
        if (inString) {
            // Skips the character after a backslash, so that an escaped quote does not end the
            // string and brackets inside strings stay uncounted.
            if (*at == '\\' && at + 1 != text.end())
                ++at;
            else if (*at == '"')
                inString = false;
        } else if (*at == '"') {
            inString = true;
        } else if (*at == '{' || *at == '[') {
            if (++depth > limit) return true;
        } else if (*at == '}' || *at == ']') {
            --depth;
        }
    }
    return false;
}

}  // namespace

void JSONCodec::fail(const QString& what) {
    invalid(what);
}

void JSONCodec::failAt(const QString& place, const TMError& error) {
    // Cuts off the leading "Invalid JSON", which invalid() puts back, so that it stands only once:
    // "Invalid JSON: [2].status: missing" with the place "cards" becomes "Invalid JSON:
    // cards[2].status: missing".
    const QString below = error.text().en.section(u": "_s, 1);
    // "cards" and "[2]" join as they are, "cards[2]" and "status" with a point, and the reason follows a
    // colon.
    const bool placeFollows = below.contains(u": "_s) || below.startsWith(u'[');
    invalid(place + (!placeFollows ? u": "_s : below.startsWith(u'[') ? QString() : u"."_s) + below);
}

QString JSONCodec::text(const Json& json) {
    if (!json.is_string()) fail(u"expected a text"_s);
    return QString::fromStdString(json.get_ref<const std::string&>());
}

QUuid JSONCodec::uuid(const Json& json) {
    const QString value = text(json);
    const QUuid id = QUuid::fromString(value);
    // QUuid takes several forms and answers nonsense with the null UUID; only the canonical text counts.
    if (id.toString(QUuid::WithoutBraces).compare(value, Qt::CaseInsensitive) != 0)
        fail(u"expected a UUID"_s);
    return id;
}

double JSONCodec::real(const Json& json) {
    if (!json.is_number()) fail(u"expected a number"_s);
    return json.get<double>();
}

qint64 JSONCodec::wholeNumber(const Json& json) {
    // Has to come first: is_number_integer() is true for unsigned numbers too, and one above the
    // signed range would come out wrong.
    if (json.is_number_unsigned()) {
        const quint64 number = json.get<quint64>();
        if (!std::in_range<qint64>(number)) fail(u"number out of range"_s);
        return qint64(number);
    }
    if (json.is_number_integer()) return json.get<qint64>();
    if (json.is_number_float()) {
        const double number = json.get<double>();
        // Up to 2 to the power of 53 a double holds every whole number exactly. So 3.0 is read as
        // 3, while 2.5 fails.
        if (number == std::trunc(number) && std::abs(number) <= 9007199254740992.0) return qint64(number);
    }
    fail(u"expected a whole number"_s);
}

quint64 JSONCodec::unsignedNumber(const Json& json) {
    // Read directly, because wholeNumber refuses the upper half of the unsigned range.
    if (json.is_number_unsigned()) return json.get<quint64>();
    const qint64 number = wholeNumber(json);
    if (number < 0) fail(u"number out of range"_s);
    return quint64(number);
}

QByteArray JSONCodec::bytes(const Json& json) {
    // Characters outside Latin-1 become "?", which is not base64 and so fails too.
    const auto decoded =
        QByteArray::fromBase64Encoding(text(json).toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    if (!decoded) fail(u"expected base64 text"_s);
    return *decoded;
}

QByteArray jsonText(const Json& json, bool indented) {
    return QByteArray::fromStdString(json.dump(indented ? 2 : -1));
}

Json parseJSON(const QByteArray& text) {
    if (deeperThan(maxDepth, text)) invalid(u"too deep"_s);
    // The last argument turns exceptions off; bad text gives a discarded value instead.
    Json json = Json::parse(text.begin(), text.end(), nullptr, false);
    if (json.is_discarded()) invalid(u"not JSON"_s);
    return json;
}
