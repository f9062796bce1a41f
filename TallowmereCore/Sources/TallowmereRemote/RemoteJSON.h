#pragma once

#include "Support/JSON.h"
#include "TallowmereRemote/RL.h"
#include "TallowmereRemote/RemoteError.h"

// JSON as phones read and write it: on one line, keys in the order of the record, dates as
// "2024-05-01T12:00:00Z".
namespace RemoteJSON {

template <class Value>
QByteArray encode(const Value& value, DateForm dates = DateForm::iso8601) {
    return QByteArray::fromStdString(toJSON<nlohmann::ordered_json>(value, dates).dump());
}

// Throws RemoteError::invalid.
template <class Value>
Value decode(const QByteArray& text) {
    try {
        return fromJSON<Value>(parseJSON(text), DateForm::iso8601);
    } catch (const TMError&) {
        throw RemoteError::invalid(RL(u"Ungültige Daten."_s, u"Invalid data."_s));
    }
}

}  // namespace RemoteJSON
