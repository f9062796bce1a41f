#pragma once

#include <mpv/client.h>
#include <mpv/render.h>

#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>

// One clip that plays. All calls come from one thread, and none of them waits for the clip's drive.
class Playback {
public:
    explicit Playback(const std::string& file);

    int news() const { return signal; }  // a descriptor that is readable when there is something to tell
    void tellNews();
    void obey(const std::string& command);

private:
    void prepare();
    void take(const mpv_event& event);
    void note(const mpv_event_property& property);
    void run();
    double lastPlace() const;
    void move();
    void draw();
    void noticeBlindness();
    void say();
    template <class... Words>
    void command(Words... words);

    const std::string file;
    int signal;
    mpv_handle* player;
    mpv_render_context* renderer = nullptr;

    // What the application wants.
    bool shallPlay = true;
    int boxWidth = 960, boxHeight = 540;
    int steps = 0;  // that are still to be made; below 0 back
    std::optional<double> place;

    // How things are.
    bool isRunning = true;
    using Clock = std::chrono::steady_clock;
    std::optional<Clock::time_point> begin;  // when it began to play
    bool isMoving = true;                    // it does not take another move before it has arrived
    bool hasPictures = false, hasSound = false;
    bool isBlind = false;  // its pictures can't be shown here
    double position = 0, duration = 0, pictureRate = 0;
    int width = 0, height = 0;  // of the pictures as they are shown
    int isAtEnd = 0, isWaiting = 0, isShown = 0;
    bool isMixed = true;  // all sound tracks are heard
    nlohmann::json said;

    std::unique_ptr<uint8_t, decltype(&std::free)> picture{nullptr, std::free};  // room for the next one
    size_t room = 0;
};
