#pragma once

#include <QList>
#include <QString>
#include <array>
#include <optional>
#include <tuple>

// Value records name their fields once, and everything generic (today: JSON, see JSON.h) reads that table:
//
//     struct LText {
//         QString de, en;
//         JSON_FIELDS(LText, de, en)
//         bool operator==(const LText&) const = default;
//     };
//
// Enumerations name their raw values the same way, outside of the class they may be nested in:
//
//     enum class CopyMode { simultaneous, sequential };
//     RAW_VALUES(CopyMode, simultaneous, sequential)

template <class Record, class Value>
struct RecordField {
    const char* key;
    Value Record::*member;
};

template <class Enum>
struct RawName {
    Enum value;
    const char* name;
};

#define RECORD_PARENS ()
#define RECORD_EXPAND(...) RECORD_EXPAND3(RECORD_EXPAND3(RECORD_EXPAND3(RECORD_EXPAND3(__VA_ARGS__))))
#define RECORD_EXPAND3(...) RECORD_EXPAND2(RECORD_EXPAND2(RECORD_EXPAND2(RECORD_EXPAND2(__VA_ARGS__))))
#define RECORD_EXPAND2(...) RECORD_EXPAND1(RECORD_EXPAND1(RECORD_EXPAND1(RECORD_EXPAND1(__VA_ARGS__))))
#define RECORD_EXPAND1(...) __VA_ARGS__
#define RECORD_EACH(macro, ...) __VA_OPT__(RECORD_EXPAND(RECORD_EACH_STEP(macro, __VA_ARGS__)))
#define RECORD_EACH_STEP(macro, first, ...) \
    macro(first) __VA_OPT__(RECORD_EACH_AGAIN RECORD_PARENS(macro, __VA_ARGS__))
#define RECORD_EACH_AGAIN() RECORD_EACH_STEP

#define RECORD_FIELD(name) RecordField{#name, &Self::name},
#define RECORD_RAW_NAME(name) RawName<Self>{Self::name, #name},
#define RECORD_CASE(name) Self::name,

// Unpacking a record into these names only compiles when they are all its members: a forgotten one would
// never be saved.
#define JSON_FIELDS(Type, ...)                                     \
    static constexpr auto jsonFields() {                           \
        using Self = Type;                                         \
        return std::tuple{RECORD_EACH(RECORD_FIELD, __VA_ARGS__)}; \
    }                                                              \
    static void namesAllFields(const Type& record) {               \
        [[maybe_unused]] const auto& [__VA_ARGS__] = record;       \
    }

// An enumeration stored by texts that equal its case names, in case order.
#define RAW_VALUES(Enum, ...)                                         \
    constexpr auto rawValues(Enum) {                                  \
        using Self = Enum;                                            \
        return std::array{RECORD_EACH(RECORD_RAW_NAME, __VA_ARGS__)}; \
    }

// An enumeration stored by its number.
#define RAW_NUMBERS(Enum, ...)                                    \
    constexpr auto rawNumbers(Enum) {                             \
        using Self = Enum;                                        \
        return std::array{RECORD_EACH(RECORD_CASE, __VA_ARGS__)}; \
    }

template <class T>
concept RecordType = requires {
    T::jsonFields();
};

template <class T>
concept TextEnum = requires(T value) {
    rawValues(value);
};

template <class T>
concept NumberEnum = requires(T value) {
    rawNumbers(value);
};

template <TextEnum Enum>
QString rawValue(Enum value) {
    for (const auto& raw : rawValues(Enum{}))
        if (raw.value == value) return QString::fromLatin1(raw.name);
    return {};
}

// Matches exactly, upper and lower case distinct; no value for any other text.
template <TextEnum Enum>
std::optional<Enum> fromRawValue(const QString& text) {
    for (const auto& raw : rawValues(Enum{}))
        if (text == QLatin1String(raw.name)) return raw.value;
    return std::nullopt;
}

template <TextEnum Enum>
QList<Enum> allCases() {
    QList<Enum> cases;
    for (const auto& raw : rawValues(Enum{})) cases.append(raw.value);
    return cases;
}
