#pragma once

#include <functional>
#include <string>

#include "MediaHelper/MediaFile.h"

extern "C" {
#include <libavfilter/avfilter.h>
}

// One of FFmpeg's chains of filters, for the pictures or the sound of a stream.
class Filters {
public:
    // For frames like `first`, as in "scale=1280:720,format=yuv420p".
    Filters(const AVFrame& first, AVRational timeBase, const std::string& chain);

    // Gives each finished frame to `take`. No frame means the end.
    void put(AVFrame* frame, const std::function<void(AVFrame&)>& take);

    AVRational timeBase() const;

private:
    std::unique_ptr<AVFilterGraph, Release<AVFilterGraph, avfilter_graph_free>> graph;
    AVFilterContext* source = nullptr;
    AVFilterContext* sink = nullptr;
};
