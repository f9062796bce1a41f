#pragma once

#include <nlohmann/json.hpp>

// What standard output gets. The process ends quietly when nobody reads it any more.
void writeLine(const nlohmann::json& line);
void writeBytes(const void* data, size_t size);
