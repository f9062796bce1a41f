#pragma once

#include <nlohmann/json.hpp>

// What standard output gets. The process ends quietly when nobody reads it any more.
void print(const nlohmann::json& line);
void write(const void* data, size_t size);
