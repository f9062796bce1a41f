#pragma once

#include <QList>
#include <QString>
#include <array>
#include <optional>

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

#define RECORD_FIELD(name) visit(#name, &Self::name);
#define RECORD_RAW_NAME(name) RawName<Self>{Self::name, #name},
#define RECORD_VALUE(name) Self::name,
#define RECORD_CASE(name) \
    case Self::name:      \
        break;

// A field that comes later is std::optional. A record that lacks any other field is refused, so a plain one
// would leave every user without a history when the next release starts. StoredFilesTests keeps a file of
// each kind.
//
// Unpacking a record into these names only compiles when they are all its members: a forgotten one would
// never be saved. Most files that include a record never read this table. It is a template, which costs
// them next to nothing.
#define JSON_FIELDS(Type, ...)                               \
    template <class Visitor>                                 \
    static constexpr void eachField(const Visitor& visit) {  \
        using Self = Type;                                   \
        RECORD_EACH(RECORD_FIELD, __VA_ARGS__)               \
    }                                                        \
    static void namesAllFields(const Type& record) {         \
        [[maybe_unused]] const auto& [__VA_ARGS__] = record; \
    }

// An enumeration stored by texts that equal its case names, in case order. A forgotten one would be stored as
// an empty text, so the compiler compares the names with a switch over all values. An earlier release refuses
// a file with a value that it does not know: once a new value is stored in a card's record, whoever goes back
// one release has no history.
#define RAW_VALUES(Enum, ...)                                         \
    constexpr auto rawValues(Enum value) {                            \
        using Self = Enum;                                            \
        switch (value) { RECORD_EACH(RECORD_CASE, __VA_ARGS__) }      \
        return std::array{RECORD_EACH(RECORD_RAW_NAME, __VA_ARGS__)}; \
    }

// An enumeration stored by its number.
#define RAW_NUMBERS(Enum, ...)                                     \
    constexpr auto rawNumbers(Enum value) {                        \
        using Self = Enum;                                         \
        switch (value) { RECORD_EACH(RECORD_CASE, __VA_ARGS__) }   \
        return std::array{RECORD_EACH(RECORD_VALUE, __VA_ARGS__)}; \
    }

template <class T>
concept RecordType = requires(const T& record) {
    T::namesAllFields(record);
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
