/*
 * Puts JSON lines and raw bytes on standard output, flushed after every call.
 */
#include "Answers.h"

#include <cstdio>
#include <cstdlib>

void writeLine(const nlohmann::json& line) {
    // Text that isn't valid UTF-8 gets replacement characters; by default dump would throw.
    const std::string text = line.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace) + '\n';
    writeBytes(text.data(), text.size());
}

void writeBytes(const void* data, size_t size) {
    if ((size > 0 && std::fwrite(data, 1, size, stdout) != size) || std::fflush(stdout) != 0) std::_Exit(0);
}
