/*
 * Reads mpv's track list once and derives two filter texts from it, one that turns the pictures
 * and one that mixes all audio tracks into stereo. The constructor walks the list and fills the
 * fields as it goes. If mpv gives no list, the fields keep their defaults: no pictures, no sound,
 * empty texts.
 */
#include "Tracks.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <sstream>
#include <vector>

namespace {

// The result points into mpv's node tree and is valid only until that is freed.
const mpv_node* find(const mpv_node& track, const char* name) {
    for (int i = 0; i < track.u.list->num; ++i)
        if (!std::strcmp(track.u.list->keys[i], name)) return &track.u.list->values[i];
    return nullptr;
}

int number(const mpv_node& track, const char* name) {
    const mpv_node* value = find(track, name);
    if (!value) return 0;
    return value->format == MPV_FORMAT_INT64  ? int(value->u.int64)
           : value->format == MPV_FORMAT_FLAG ? value->u.flag
                                              : 0;
}

std::string filterFor(int rotation) {
    return rotation == 90    ? "lavfi=[transpose=clock]"
           : rotation == 180 ? "lavfi=[hflip,vflip]"
           : rotation == 270 ? "lavfi=[transpose=cclock]"
                             : "";
}

// A recorder's channels are microphones and not loudspeakers, so all of them are heard on both sides. Half of
// them are often silent, which is why the sum is louder than the mean, and limited.
std::string mixOf(const std::vector<int>& channelsOfTracks) {
    std::string inputs;
    int channels = 0;
    for (size_t track = 0; track < channelsOfTracks.size(); ++track) {
        inputs += "[aid" + std::to_string(track + 1) + "]";
        channels += channelsOfTracks[track];
    }
    if (channels == 0 || channels > 64) return {};
    std::ostringstream sum;
    // Each channel weighs 1/sqrt(n): four get 0.5 each, so full-scale input on all of them adds up
    // to 2, which the limiter catches.
    for (int channel = 0; channel < channels; ++channel)
        sum << (channel ? "+" : "") << 1 / std::sqrt(channels) << "*c" << channel;
    if (channelsOfTracks.size() > 1)
        inputs += "amerge=inputs=" + std::to_string(channelsOfTracks.size()) + ",";
    return inputs + "pan=stereo|c0=" + sum.str() + "|c1=" + sum.str() + ",alimiter=level=disabled[ao]";
}

}  // namespace

Tracks::Tracks(mpv_handle* player) {
    mpv_node tracks{};
    if (mpv_get_property(player, "track-list", MPV_FORMAT_NODE, &tracks) < 0) return;
    std::vector<int> channels;
    for (int i = 0; i < tracks.u.list->num; ++i) {
        const mpv_node& track = tracks.u.list->values[i];
        const std::string type = find(track, "type") ? find(track, "type")->u.string : "";
        // A track without a known count still counts as one channel, or it would be missing from
        // the sum.
        if (type == "audio") channels.push_back(std::max(1, number(track, "demux-channel-count")));
        // Cover art is also listed as video; it must not pass for the clip's pictures.
        if (type != "video" || number(track, "albumart") || hasPictures) continue;
        hasPictures = true;
        upright = filterFor(number(track, "demux-rotation"));
    }
    mpv_free_node_contents(&tracks);
    hasSound = !channels.empty();
    mix = mixOf(channels);
}
