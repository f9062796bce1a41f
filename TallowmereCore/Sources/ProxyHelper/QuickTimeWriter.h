#pragma once

#include "MediaHelper/MediaFile.h"

// A QuickTime file that is written to an open descriptor. Failures are thrown as HelperFailure.
class QuickTimeWriter {
public:
    explicit QuickTimeWriter(int descriptor);

    AVFormatContext& format() { return *context; }
    AVStream& addStream();

    void begin();  // when all streams are there
    // Takes the packet's times in units of `from`.
    void write(AVPacket& packet, const AVStream& stream, AVRational from);
    void finish();

private:
    static int writeBytes(void* self, uint8_t* bytes, int count);
    static int64_t seek(void* self, int64_t offset, int whence);

    const int descriptor;
    std::unique_ptr<AVIOContext, void (*)(AVIOContext*)> io;
    std::unique_ptr<AVFormatContext, void (*)(AVFormatContext*)> context;
};

// Throws HelperFailure for the error of an FFmpeg function; gives any other result.
int check(int result, const char* what);
