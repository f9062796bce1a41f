/*
 * Lets FFmpeg's QuickTime muxer write to an open descriptor through callbacks of its own. The
 * order is fixed: addStream() for each stream, begin(), any number of write() calls, finish(). The
 * muxer needs to seek, because it goes back to fill in sizes, so the descriptor must be seekable.
 */
#include "QuickTimeWriter.h"

#include <unistd.h>

#include <cerrno>

namespace {

constexpr int bufferSize = 1 << 20;

void freeIO(AVIOContext* io) {
    // The buffer is taken from the context and not from the constructor, since FFmpeg may have
    // replaced it with another.
    if (io) av_freep(&io->buffer);
    avio_context_free(&io);
}

}  // namespace

int check(int result, const char* what) {
    if (result < 0) throw HelperFailure(what, result);
    return result;
}

QuickTimeWriter::QuickTimeWriter(int descriptor)
    : descriptor(descriptor), io(nullptr, freeIO), context(nullptr, avformat_free_context) {
    const auto buffer = static_cast<uint8_t*>(av_malloc(bufferSize));
    io.reset(avio_alloc_context(buffer, bufferSize, 1, this, nullptr, writeBytes, seek));
    AVFormatContext* created = nullptr;
    check(avformat_alloc_output_context2(&created, nullptr, "mov", nullptr), "write");
    created->pb = io.get();
    created->flags |= AVFMT_FLAG_CUSTOM_IO;
    context.reset(created);
}

AVStream& QuickTimeWriter::addStream() {
    AVStream* stream = avformat_new_stream(context.get(), nullptr);
    if (!stream) throw HelperFailure("write", AVERROR(ENOMEM));
    return *stream;
}

void QuickTimeWriter::begin() {
    check(avformat_write_header(context.get(), nullptr), "write");
}

void QuickTimeWriter::write(AVPacket& packet, const AVStream& stream, AVRational from) {
    // Writing the header may change the stream's time base, so times are converted here, with the
    // value that holds now.
    av_packet_rescale_ts(&packet, from, stream.time_base);
    packet.stream_index = stream.index;
    packet.pos = -1;
    // This takes over the packet's data and leaves the packet blank, so the caller can use it
    // again.
    check(av_interleaved_write_frame(context.get(), &packet), "write");
}

void QuickTimeWriter::finish() {
    check(av_write_trailer(context.get()), "write");
    // The last bytes may still lie in the buffer, and a failure to write them shows only in the
    // error field.
    avio_flush(io.get());
    check(io->error, "write");
}

int QuickTimeWriter::writeBytes(void* self, uint8_t* bytes, int count) {
    const auto& writer = *static_cast<QuickTimeWriter*>(self);
    // A write may take only part of the bytes or be interrupted by a signal; both continue behind
    // what is done.
    for (int done = 0; done < count;) {
        const ssize_t written = ::write(writer.descriptor, bytes + done, size_t(count - done));
        if (written < 0 && errno != EINTR) return AVERROR(errno);
        if (written > 0) done += int(written);
    }
    return count;
}

int64_t QuickTimeWriter::seek(void* self, int64_t offset, int whence) {
    const auto& writer = *static_cast<QuickTimeWriter*>(self);
    if (whence & AVSEEK_SIZE) return AVERROR(ENOSYS);
    const int64_t position = lseek(writer.descriptor, offset, whence & ~AVSEEK_FORCE);
    return position < 0 ? AVERROR(errno) : position;
}
