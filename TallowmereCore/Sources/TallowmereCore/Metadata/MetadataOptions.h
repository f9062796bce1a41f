#pragma once

// How much is looked at for the metadata of a clip.
struct MetadataOptions {
    bool scanAudioLTC = true;
    double ltcScanSeconds = 10;  // of sound, from the start of the clip
    bool useFFprobe = true;      // when codec or frame rate are still unknown
};
