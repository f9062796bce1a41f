#pragma once

#include <string>
#include <vector>

// Takes requests from the socket that is standard input (HelperMessage.h), and answers each in a process of
// its own, a copy of this one: loading FFmpeg's many libraries costs as much as testing a clip. Returns in
// each copy with the request's arguments, output and errors; the process itself ends with the socket. Nothing
// when standard input is none.
std::vector<std::string> nextRequest();
