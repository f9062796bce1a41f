/*
 * Opens FFmpeg decoders for single tracks and sorts their errors into what the file and what this
 * computer is to blame for.
 */
#include "Decoding.h"

Decoder openDecoder(const AVStream& stream, int threads) {
    const AVCodec* codec = avcodec_find_decoder(stream.codecpar->codec_id);
    if (!codec) return nullptr;
    Decoder decoder(avcodec_alloc_context3(codec));
    if (avcodec_parameters_to_context(decoder.get(), stream.codecpar) < 0) return nullptr;
    decoder->pkt_timebase = stream.time_base;
    decoder->thread_count = threads;
    const int error = avcodec_open2(decoder.get(), codec, nullptr);
    // Called only for its exception: lack of memory must not pass for a missing decoder.
    if (error < 0) verdict(error);
    return error < 0 ? nullptr : std::move(decoder);
}

Verdict verdict(int decoderError) {
    if (decoderError == AVERROR(ENOMEM)) throw HelperFailure("decode", decoderError);
    // FFmpeg's two ways of saying that a feature is not implemented.
    if (decoderError == AVERROR_PATCHWELCOME || decoderError == AVERROR(ENOSYS)) return Verdict::undecodable;
    return decoderError < 0 ? Verdict::damaged : Verdict::good;
}
