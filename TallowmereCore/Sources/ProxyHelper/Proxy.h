#pragma once

#include <string>

struct ProxyRequest {
    std::string clip;
    bool isHEVC = true;  // else H.264
    int width = 0, height = 0;
    std::string timecode;
    std::string lutFolder;  // holds "lut.cube"
};

// Writes a QuickTime file to an open descriptor. Throws MediaError when the clip has no pictures, and
// otherwise HelperFailure.
void makeProxy(const ProxyRequest& request, int output);
