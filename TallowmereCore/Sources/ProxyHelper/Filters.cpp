/*
 * Builds an FFmpeg graph of one source, the caller's chain and one sink, and moves frames through
 * it. The constructor describes the source by a first frame, so it needs one before the graph can
 * exist. After that, put() feeds one frame at a time and hands over whatever the sink has ready; a
 * last call with null drains the rest.
 */
#include "Filters.h"

#include "QuickTimeWriter.h"

extern "C" {
#include <libavfilter/buffersink.h>
#include <libavfilter/buffersrc.h>
#include <libavutil/mem.h>
}

Filters::Filters(const AVFrame& first, AVRational timeBase, const std::string& chain)
    : graph(avfilter_graph_alloc()) {
    const bool isSound = first.nb_samples > 0;
    const char* what = "filter";
    source =
        avfilter_graph_alloc_filter(graph.get(), avfilter_get_by_name(isSound ? "abuffer" : "buffer"), "in");
    AVBufferSrcParameters* parameters = av_buffersrc_parameters_alloc();
    if (!source || !parameters) throw HelperFailure(what, AVERROR(ENOMEM));
    parameters->format = first.format;
    parameters->time_base = timeBase;
    parameters->width = first.width;
    parameters->height = first.height;
    parameters->sample_aspect_ratio = first.sample_aspect_ratio;
    parameters->sample_rate = first.sample_rate;
    if (isSound) av_channel_layout_copy(&parameters->ch_layout, &first.ch_layout);
    const int set = av_buffersrc_parameters_set(source, parameters);
    // av_free releases only the struct, so the channel layout goes first. The result is checked
    // after both, so a refusal leaks neither.
    av_channel_layout_uninit(&parameters->ch_layout);
    av_free(parameters);
    check(set, what);
    check(avfilter_init_str(source, nullptr), what);
    check(avfilter_graph_create_filter(&sink, avfilter_get_by_name(isSound ? "abuffersink" : "buffersink"),
                                       "out", nullptr, nullptr, graph.get()),
          what);

    // The chain's open input is our source's output, and the other way round.
    AVFilterInOut* output = avfilter_inout_alloc();
    AVFilterInOut* input = avfilter_inout_alloc();
    if (!output || !input) throw HelperFailure(what, AVERROR(ENOMEM));
    *output = {av_strdup("in"), source, 0, nullptr};
    *input = {av_strdup("out"), sink, 0, nullptr};
    // Parsing replaces both lists with what is still unconnected, so they are freed afterwards,
    // whatever the result.
    const int parsed = avfilter_graph_parse_ptr(graph.get(), chain.c_str(), &input, &output, nullptr);
    avfilter_inout_free(&output);
    avfilter_inout_free(&input);
    check(parsed, what);
    check(avfilter_graph_config(graph.get(), nullptr), what);
}

void Filters::put(AVFrame* frame, const std::function<void(AVFrame&)>& take) {
    check(av_buffersrc_add_frame(source, frame), "filter");
    const Frame finished(av_frame_alloc());
    // One frame in can mean none or several out, so the sink is read until it wants more input or
    // has ended.
    while (true) {
        const int error = av_buffersink_get_frame(sink, finished.get());
        if (error == AVERROR(EAGAIN) || error == AVERROR_EOF) return;
        check(error, "filter");
        take(*finished);
        av_frame_unref(finished.get());
    }
}

// Filters may change the time base, as yadif does by halving its unit, so the times of finished
// frames count in this one.
AVRational Filters::timeBase() const {
    return av_buffersink_get_time_base(sink);
}
