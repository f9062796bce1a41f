#pragma once

#include <mpv/client.h>

#include <string>

// How the tracks of a clip are shown and heard, in the player's words.
struct Tracks {
    explicit Tracks(mpv_handle* player);

    bool hasPictures = false, hasSound = false;
    std::string upright;  // the filter that turns the pictures; empty when they are
    std::string mix;      // of all sound; empty without any
};
