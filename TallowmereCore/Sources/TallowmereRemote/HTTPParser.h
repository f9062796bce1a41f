#pragma once

#include <variant>

#include "TallowmereRemote/HTTPRequest.h"

// The small part of HTTP/1.1 that phones speak: one request at a time, a body only with its length. A pure
// function of the bytes that have arrived so far.
namespace HTTPParser {

constexpr qsizetype maxHeaderBytes = 16384;
constexpr qsizetype maxBodyBytes = 65536;

struct Complete {
    HTTPRequest request;
    qsizetype consumed = 0;  // what follows belongs to the next request
    bool operator==(const Complete&) const = default;
};
struct Invalid {
    int status = 400;  // to answer with
    bool operator==(const Invalid&) const = default;
};
struct Incomplete {
    bool operator==(const Incomplete&) const = default;
};
using Result = std::variant<Incomplete, Invalid, Complete>;

Result parse(const QByteArray& buffer);

}  // namespace HTTPParser
