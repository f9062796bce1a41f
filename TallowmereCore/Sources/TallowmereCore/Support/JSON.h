#pragma once

#include <QByteArray>
#include <QList>
#include <QMap>
#include <QSet>
#include <QTimeZone>
#include <QUuid>
#include <cmath>
#include <nlohmann/json.hpp>
#include <type_traits>
#include <utility>

#include "Support/ISO8601.h"
#include "Support/Record.h"
#include "Support/TMError.h"

// The one codec between value records and JSON, driven by their field tables (Record.h):
// - every field that is not optional is required and must have the right type; unknown keys are ignored;
// - an absent optional is left out, never written as null;
// - UUIDs are upper-case text, bytes are base64, numbers keep every bit;
// - a map with text keys is an object, any other map one array of alternating keys and values.
using Json = nlohmann::json;

// How dates are written belongs to the file or protocol, not to the record.
enum class DateForm { seconds, secondsSince2001, iso8601 };
constexpr double secondsFrom1970To2001 = 978'307'200;

namespace JSONCodec {

template <class T>
constexpr bool isOptional = false;
template <class T>
constexpr bool isOptional<std::optional<T>> = true;
template <class T>
constexpr bool isList = false;
template <class T>
constexpr bool isList<QList<T>> = true;
template <class T>
constexpr bool isSet = false;
template <class T>
constexpr bool isSet<QSet<T>> = true;
template <class T>
constexpr bool isMap = false;
template <class K, class V>
constexpr bool isMap<QMap<K, V>> = true;
template <class T>
constexpr bool unsupported = false;

[[noreturn]] void fail(const QString& what);
QUuid uuid(const Json& json);
QString text(const Json& json);
double real(const Json& json);
qint64 wholeNumber(const Json& json);  // fails for anything beyond the signed range
quint64 unsignedNumber(const Json& json);
QByteArray bytes(const Json& json);
// Adds where it happened to an error from below, so that a message reads "cards[2].status: …".
[[noreturn]] void failAt(const QString& place, const TMError& error);

}  // namespace JSONCodec

// With nlohmann::ordered_json the keys come in the order of the record, for whoever reads them so.
template <class Document = Json, class T>
Document toJSON(const T& value, DateForm dates = DateForm::seconds) {
    using namespace JSONCodec;
    if constexpr (std::is_same_v<T, Json>) {
        return value;
    } else if constexpr (std::is_same_v<T, bool>) {
        return value;
    } else if constexpr (std::is_integral_v<T>) {
        return value;
    } else if constexpr (std::is_floating_point_v<T>) {
        if (!std::isfinite(value)) fail(u"a number that is not finite"_s);
        return double(value);
    } else if constexpr (std::is_same_v<T, QString>) {
        return value.toStdString();
    } else if constexpr (std::is_same_v<T, QUuid>) {
        return value.toString(QUuid::WithoutBraces).toUpper().toStdString();
    } else if constexpr (std::is_same_v<T, QByteArray>) {
        return value.toBase64().toStdString();
    } else if constexpr (std::is_same_v<T, Date>) {
        if (dates == DateForm::seconds) return toJSON<Document>(secondsSince1970(value));
        if (dates == DateForm::secondsSince2001)
            return toJSON<Document>(secondsSince1970(value) - secondsFrom1970To2001);
        return ISO8601::string(value, QTimeZone::utc(), false).toStdString();
    } else if constexpr (TextEnum<T>) {
        return rawValue(value).toStdString();
    } else if constexpr (NumberEnum<T>) {
        return int(value);
    } else if constexpr (isList<T> || isSet<T>) {
        Document array = Document::array();
        for (const auto& element : value) array.push_back(toJSON<Document>(element, dates));
        if constexpr (isSet<T>) std::sort(array.begin(), array.end());  // sets have no order; files should
        return array;
    } else if constexpr (isMap<T>) {
        constexpr bool textKeys = std::is_same_v<typename T::key_type, QString>;
        Document result = textKeys ? Document::object() : Document::array();
        for (auto entry = value.begin(); entry != value.end(); ++entry) {
            if constexpr (textKeys) {
                result[entry.key().toStdString()] = toJSON<Document>(entry.value(), dates);
            } else {
                result.push_back(toJSON<Document>(entry.key(), dates));
                result.push_back(toJSON<Document>(entry.value(), dates));
            }
        }
        return result;
    } else if constexpr (RecordType<T>) {
        Document object = Document::object();
        T::eachField([&]<class Member>(const char* key, Member T::*field) {
            const Member& member = value.*field;
            if constexpr (isOptional<Member>) {
                if (member) object[key] = toJSON<Document>(*member, dates);
            } else {
                object[key] = toJSON<Document>(member, dates);
            }
        });
        return object;
    } else {
        static_assert(unsupported<T>, "this type has no JSON form");
    }
}

// Throws TMError::message when the value does not have the form of T; nothing gets a default.
template <class T>
T fromJSON(const Json& json, DateForm dates = DateForm::seconds) {
    using namespace JSONCodec;
    if constexpr (std::is_same_v<T, Json>) {
        return json;
    } else if constexpr (std::is_same_v<T, bool>) {
        if (!json.is_boolean()) fail(u"expected true or false"_s);
        return json.get<bool>();
    } else if constexpr (std::is_integral_v<T>) {
        if constexpr (std::is_unsigned_v<T>) {
            const quint64 number = unsignedNumber(json);
            if (!std::in_range<T>(number)) fail(u"number out of range"_s);
            return T(number);
        } else {
            const qint64 number = wholeNumber(json);
            if (!std::in_range<T>(number)) fail(u"number out of range"_s);
            return T(number);
        }
    } else if constexpr (std::is_floating_point_v<T>) {
        return T(real(json));
    } else if constexpr (std::is_same_v<T, QString>) {
        return text(json);
    } else if constexpr (std::is_same_v<T, QUuid>) {
        return uuid(json);
    } else if constexpr (std::is_same_v<T, QByteArray>) {
        return bytes(json);
    } else if constexpr (std::is_same_v<T, Date>) {
        if (dates == DateForm::seconds) return dateFromSeconds(real(json));
        if (dates == DateForm::secondsSince2001) return dateFromSeconds(real(json) + secondsFrom1970To2001);
        const auto date = ISO8601::parse(text(json));
        if (!date) fail(u"expected an ISO 8601 date"_s);
        return *date;
    } else if constexpr (TextEnum<T>) {
        const QString name = text(json);
        const auto value = fromRawValue<T>(name);
        if (!value) fail(u"unknown value \"%1\""_s.arg(name));
        return *value;
    } else if constexpr (NumberEnum<T>) {
        const qint64 number = wholeNumber(json);
        for (const T value : rawNumbers(T{}))
            if (qint64(value) == number) return value;
        fail(u"unknown value %1"_s.arg(number));
    } else if constexpr (isList<T> || isSet<T>) {
        if (!json.is_array()) fail(u"expected a list"_s);
        T list;
        list.reserve(qsizetype(json.size()));
        for (size_t i = 0; i < json.size(); ++i) {
            try {
                list << fromJSON<typename T::value_type>(json[i], dates);
            } catch (const TMError& error) {
                failAt(u"[%1]"_s.arg(i), error);
            }
        }
        return list;
    } else if constexpr (isMap<T>) {
        using Key = typename T::key_type;
        using Value = typename T::mapped_type;
        T map;
        if constexpr (std::is_same_v<Key, QString>) {
            if (!json.is_object()) fail(u"expected an object"_s);
            for (const auto& [key, value] : json.items()) {
                const QString name = QString::fromStdString(key);
                try {
                    map.insert(name, fromJSON<Value>(value, dates));
                } catch (const TMError& error) {
                    failAt(u"[\"%1\"]"_s.arg(name), error);
                }
            }
        } else {
            if (!json.is_array() || json.size() % 2 != 0) fail(u"expected a list of pairs"_s);
            for (size_t i = 0; i < json.size(); i += 2)
                map.insert(fromJSON<Key>(json[i], dates), fromJSON<Value>(json[i + 1], dates));
        }
        return map;
    } else if constexpr (RecordType<T>) {
        if (!json.is_object()) fail(u"expected an object"_s);
        T record{};
        T::eachField([&]<class Member>(const char* key, Member T::*field) {
            Member& member = record.*field;
            const auto found = json.find(key);
            try {
                if constexpr (isOptional<Member>) {
                    member.reset();
                    if (found != json.end() && !found->is_null())
                        member = fromJSON<typename Member::value_type>(*found, dates);
                } else {
                    if (found == json.end()) fail(u"missing"_s);
                    member = fromJSON<Member>(*found, dates);
                }
            } catch (const TMError& error) {
                failAt(QString::fromLatin1(key), error);
            }
        });
        return record;
    } else {
        static_assert(unsupported<T>, "this type has no JSON form");
    }
}

// The text of a whole document: indented with sorted keys, or on one line.
QByteArray jsonText(const Json& json, bool indented = true);

// Reads outside text. At most 256 levels deep; throws TMError::message for anything that is not JSON.
Json parseJSON(const QByteArray& text);
