#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "FileParts.h"

// The file is no media file, or broken.
struct MediaError : std::runtime_error {
    using std::runtime_error::runtime_error;
    MediaError(const std::string& what, int ffmpegError);
};

// Nothing is known of the file: it could not be read, or there was not enough memory.
struct HelperFailure : std::runtime_error {
    using std::runtime_error::runtime_error;
    HelperFailure(const std::string& what, int ffmpegError);
};

template <class T, void (*release)(T**)>
struct Release {
    void operator()(T* object) const { release(&object); }
};
using Packet = std::unique_ptr<AVPacket, Release<AVPacket, av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Release<AVFrame, av_frame_free>>;
using Decoder = std::unique_ptr<AVCodecContext, Release<AVCodecContext, avcodec_free_context>>;

// An outside media file, open for reading. FFmpeg gets the bytes of this one regular file and can open
// nothing else, whatever the file refers to.
class MediaFile {
public:
    // An endless file would be read for ever, so there is a limit.
    MediaFile(const std::string& path, int64_t maxRead);
    MediaFile(const MediaFile&) = delete;
    MediaFile& operator=(const MediaFile&) = delete;

    AVFormatContext& format() { return *context; }
    bool isQuickTime() const;
    bool isTransportStream() const;

    // How wide the pixels of a track are, when they are 1 high. Nearly square ones are square: some files
    // round the shape of the whole picture, and say 17:9 for 4096 by 2160.
    double pixelShape(AVStream& stream);

    // Reads the first packets as well, for what the headers leave open.
    void analyse();

    // Goes to the start of some streams, or to a time in one, and leaves all others out from now on. False
    // when that can't be done.
    bool select(const std::vector<const AVStream*>& streams);
    bool select(const AVStream& stream);
    bool select(const AVStream& stream, int64_t time);
    // The next packet of what is selected; none at the end, or where the file can't be followed any further.
    Packet next();
    bool breaksOff() const { return isBrokenOff; }  // whether it was the latter
    // Whether a part of the file was overwritten between the time that was selected and the last packet, in
    // MXF and Matroska. The next packet is another one then.
    bool hasHole(const AVStream& selected, int64_t time);
    // The same for transport streams, between a place in the file and what was read last, or the file's end.
    bool hasGap(int64_t place) const { return hasGap(place, avio_tell(context->pb)); }
    bool hasGapUpToEnd(int64_t place) const { return hasGap(place, bytes.size); }
    // And for AVI, whether a picture up to a time doesn't lie where the index has it.
    bool hasLostPicture(const AVStream& stream, int64_t time) const;

    // Throws when something could not be read: what looks damaged may be whole.
    void requireReadable() const;

    // At most `count` bytes from a place in the file; less only at its end.
    size_t readAt(int64_t offset, void* buffer, size_t count) const {
        return bytes.readAt(offset, buffer, count);
    }
    int64_t length() const { return bytes.size; }

private:
    bool select(const std::vector<const AVStream*>& streams, const AVStream& guide, int64_t time);
    static int read(void* self, uint8_t* buffer, int count);
    static int64_t seek(void* self, int64_t offset, int whence);
    bool isFormat(const char* name) const;
    bool isAtom() const;  // an MXF file for a single track, whose pictures are one item
    bool hasGap(int64_t place, int64_t end) const;

    struct Descriptor {
        int fd = -1;
        ~Descriptor();
    };
    Descriptor file;
    FileBytes bytes;
    int64_t position = 0;
    const int64_t maxRead;
    int64_t bytesRead = 0;
    int failure = 0;
    bool isBrokenOff = false;
    // The index says exactly where each picture lies. FFmpeg looks for their beginnings nevertheless, and
    // takes an overwritten one for a part of another, unless it is told not to.
    bool isExact = false;
    std::optional<ItemChain> items;  // of MXF and Matroska
    bool looksForHoles = false;      // only among pictures
    int64_t selectedPlace = 0;
    std::unique_ptr<AVIOContext, void (*)(AVIOContext*)> io;
    std::unique_ptr<AVFormatContext, Release<AVFormatContext, avformat_close_input>> context;
};
