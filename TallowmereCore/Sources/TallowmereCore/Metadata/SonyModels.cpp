/*
 * Finds the short name of a Sony camera by comparing the start of its model code with a table. No
 * code gives no name, and a code that fits nothing is handed back as it is.
 */
#include "Metadata/SonyModels.h"

namespace {

struct Model {
    const char* code;
    const char* name;
};

// The order is free, since the longest match decides and not the first.
constexpr Model models[] = {
    {"MPC-2610", "Burano"},   {"MPC-3610", "Venice"},  {"MPC-3620", "Venice 2"}, {"MPC-3626", "Venice 2"},
    {"MPC-3628", "Venice 2"}, {"ILME-FX6", "FX6"},     {"ILME-FX6V", "FX6"},     {"ILME-FX6T", "FX6"},
    {"PXW-FX9", "FX9"},       {"ILME-FX9", "FX9"},     {"ILME-FX3", "FX3"},      {"ILME-FX3A", "FX3"},
    {"ILME-FX30", "FX30"},    {"ILME-FX5", "FX5"},     {"ILME-FR7", "FR7"},      {"ILME-FX2", "FX2"},
    {"ILCE-7CM2", "A7C II"},  {"ILCE-7C", "A7C"},      {"ILCE-7CR", "A7CR"},     {"ILCE-7SM3", "A7S III"},
    {"ILCE-7SM2", "A7S II"},  {"ILCE-7S", "A7S"},      {"ILCE-7M4", "A7 IV"},    {"ILCE-7M3", "A7 III"},
    {"ILCE-7M5", "A7 V"},     {"ILCE-7RM5", "A7R V"},  {"ILCE-7RM4", "A7R IV"},  {"ILCE-1", "A1"},
    {"ILCE-1M2", "A1 II"},    {"ILCE-9M3", "A9 III"},  {"ILCE-6700", "A6700"},   {"ZV-E1", "ZV-E1"},
    {"PXW-FS7", "FS7"},       {"PXW-FS7M2", "FS7 II"}, {"PXW-FX6", "FX6"},
};

}  // namespace

std::optional<QString> SonyModels::shortName(const std::optional<QString>& code) {
    if (!code) return std::nullopt;
    // Codes begin with each other (ILCE-7S, ILCE-7SM3): the longest one that fits is meant.
    QLatin1String best, name;
    for (const Model& model : models) {
        const QLatin1String known(model.code);
        // "ILME-FX30" begins with "ILME-FX3" as well, but the longer entry replaces the shorter
        // one, so the result is "FX30" whichever comes first.
        if (known.size() > best.size() && code->startsWith(known)) {
            best = known;
            name = QLatin1String(model.name);
        }
    }
    return best.isEmpty() ? *code : QString(name);
}
