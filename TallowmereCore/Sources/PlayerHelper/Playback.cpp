#include "Playback.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sstream>
#include <utility>

#include "MediaHelper/Answers.h"
#include "MediaHelper/HelperStatus.h"
#include "MediaHelper/MediaFormats.h"
#include "Tracks.h"

namespace {

constexpr std::chrono::seconds picturePatience(3);
constexpr uint64_t moving = 1;  // marks the answer to a command that leads to another place

void wake(void* signal) {
    const uint64_t one = 1;
    if (write(*static_cast<int*>(signal), &one, sizeof one) < 0) return;  // it is readable already
}

}  // namespace

Playback::Playback(const std::string& file)
    : file(file), signal(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)), player(mpv_create()) {
    if (signal < 0 || !player) std::_Exit(helperFailed);
    // The clip is outside input. It can lead to no other file, and nothing of the user's own player counts.
    const std::string formats =
        "format_whitelist=[" + std::string(mediaFormats) + "],protocol_whitelist=[file]";
    const std::pair<const char*, const char*> options[] = {
        {"config", "no"},
        {"load-scripts", "no"},
        {"load-stats-overlay", "no"},
        {"load-osd-console", "no"},
        {"load-auto-profiles", "no"},
        {"osc", "no"},
        {"ytdl", "no"},
        {"access-references", "no"},
        {"autoload-files", "no"},
        {"sub-auto", "no"},
        {"audio-file-auto", "no"},
        {"cover-art-auto", "no"},
        {"demuxer", "lavf"},
        {"demuxer-lavf-o", formats.c_str()},
        {"terminal", "no"},
        {"osd-level", "0"},
        {"sid", "no"},
        {"audio-display", "no"},
        {"hwdec", "no"},
        {"vo", "libmpv"},
        {"keep-open", "yes"},
        {"keep-open-pause", "no"},  // it would also stop whoever plays the clip again
        {"audio-fallback-to-null", "yes"},
        {"audio-client-name", "Vasterline"},
        // A clip that was filmed upright would end the program; a filter turns it.
        {"video-rotate", "no"},
        // For exact steps, also where a format has no index.
        {"hr-seek", "yes"},
        {"hr-seek-demuxer-offset", "1"},
        {"cache", "yes"},
        // Full speed matters more than the last bit of sharpness.
        {"sws-scaler", "bilinear"},
        {"zimg-scaler", "bilinear"},
        {"zimg-dither", "no"},
    };
    for (const auto& [name, value] : options)
        if (mpv_set_option_string(player, name, value) < 0) {
            std::fprintf(stderr, "unknown option %s\n", name);
            std::_Exit(helperFailed);
        }
    if (mpv_initialize(player) < 0) std::_Exit(helperFailed);

    mpv_render_param parameters[] = {{MPV_RENDER_PARAM_API_TYPE, const_cast<char*>(MPV_RENDER_API_TYPE_SW)},
                                     {}};
    if (mpv_render_context_create(&renderer, player, parameters) < 0) std::_Exit(helperFailed);
    mpv_set_wakeup_callback(player, wake, &signal);
    mpv_render_context_set_update_callback(renderer, wake, &signal);

    const std::pair<const char*, mpv_format> properties[] = {
        {"time-pos", MPV_FORMAT_DOUBLE},       {"duration", MPV_FORMAT_DOUBLE},
        {"container-fps", MPV_FORMAT_DOUBLE},  {"dwidth", MPV_FORMAT_INT64},
        {"dheight", MPV_FORMAT_INT64},         {"eof-reached", MPV_FORMAT_FLAG},
        {"paused-for-cache", MPV_FORMAT_FLAG}, {"vid", MPV_FORMAT_STRING}};
    for (const auto& [name, format] : properties) mpv_observe_property(player, 0, name, format);
    mpv_hook_add(player, 0, "on_preloaded", 0);
    command("loadfile", file.c_str());
}

template <class... Words>
void Playback::command(Words... words) {
    const char* list[] = {words..., nullptr};
    const std::string name = list[0];
    mpv_command_async(player, name == "seek" || name == "frame-back-step" ? moving : 0, list);
}

// --- the application's commands --------------------------------------------------------------------------

void Playback::obey(const std::string& line) {
    std::istringstream words(line);
    std::string name;
    double first = 0, second = 0;
    words >> name >> first >> second;
    if (name == "play" || name == "pause") {
        shallPlay = name == "play";
        if (shallPlay) steps = 0;
        if (shallPlay && (isAtEnd || (duration > 0 && position > lastPlace() - 0.001))) place = 0;
    } else if (name == "step") {
        shallPlay = false;
        steps += int(first);
    } else if (name == "seek") {
        place = duration > 0 ? std::clamp(first, 0.0, lastPlace()) : std::max(0.0, first);
        steps = 0;
    } else if (name == "volume") {
        command("set", "volume", std::to_string(first).c_str());
    } else if (name == "size") {
        boxWidth = std::clamp(int(first), 16, 8192);
        boxHeight = std::clamp(int(second), 16, 8192);
        if (isShown) draw();
    }
    move();
    say();
}

// Says no more than necessary: to pause a clip that stands would take back its last steps. And it only plays
// on from where it has arrived, or it could come to the clip's end on the way.
void Playback::run() {
    if (isRunning == shallPlay || (shallPlay && (isMoving || place))) return;
    isRunning = shallPlay;
    command("set", "pause", isRunning ? "no" : "yes");
}

// At its very end a clip has no picture any more.
double Playback::lastPlace() const {
    return std::max(0.0, duration - 1 / std::max(pictureRate, 10.0));
}

// Whoever holds a key down or drags the time asks faster than a picture can be found. Of several places only
// the last one counts, but each step does.
void Playback::move() {
    run();
    if (isMoving) return;
    if (place) {
        command("seek", std::to_string(*place).c_str(), "absolute+exact");
        place.reset();
        isMoving = true;
    } else if (steps < 0) {
        command("frame-back-step");
        ++steps;
        isMoving = true;
    }
    for (; !isMoving && steps > 0; --steps) command("frame-step");
}

// --- what comes from the clip ----------------------------------------------------------------------------

void Playback::tellNews() {
    uint64_t count = 0;
    if (read(signal, &count, sizeof count) < 0 && errno != EAGAIN) return;
    while (true) {
        const mpv_event* event = mpv_wait_event(player, 0);
        if (event->event_id == MPV_EVENT_NONE) break;
        take(*event);
    }
    move();
    if (mpv_render_context_update(renderer) & MPV_RENDER_UPDATE_FRAME) draw();
    noticeBlindness();
    say();
}

// Where all pictures are damaged, each of them fails by itself, and the player goes on in the dark.
void Playback::noticeBlindness() {
    if (isShown || isBlind || !hasPictures || !begin || Clock::now() < *begin + picturePatience) return;
    if (!hasSound) std::_Exit(helperNoMedia);
    isBlind = true;
}

void Playback::take(const mpv_event& event) {
    switch (event.event_id) {
        case MPV_EVENT_HOOK:
            prepare();
            mpv_hook_continue(player, static_cast<mpv_event_hook*>(event.data)->id);
            break;
        case MPV_EVENT_PROPERTY_CHANGE:
            note(*static_cast<mpv_event_property*>(event.data));
            break;
        case MPV_EVENT_PLAYBACK_RESTART:
            isMoving = false;
            if (!begin) begin = Clock::now();
            break;
        case MPV_EVENT_COMMAND_REPLY:
            if (event.reply_userdata == moving && event.error < 0) isMoving = false;
            break;
        case MPV_EVENT_END_FILE:  // it stays at the end of a clip that can be played
            // One sound track without a decoder is enough to stop the mix. Then the player chooses one.
            if (begin || !std::exchange(isMixed, false)) std::_Exit(helperNoMedia);
            command("loadfile", file.c_str());
            break;
        default:
            break;
    }
}

// The tracks are known, but none is open yet.
void Playback::prepare() {
    const Tracks tracks(player);
    hasPictures = tracks.hasPictures;
    hasSound = tracks.hasSound;
    mpv_set_property_string(player, "vf", tracks.upright.c_str());
    mpv_set_property_string(player, "lavfi-complex", isMixed ? tracks.mix.c_str() : "");
}

void Playback::note(const mpv_event_property& property) {
    if (property.format == MPV_FORMAT_NONE) return;
    const std::string name = property.name;
    const auto number = [&] { return *static_cast<double*>(property.data); };
    const auto whole = [&] { return int(*static_cast<int64_t*>(property.data)); };
    const auto flag = [&] { return *static_cast<int*>(property.data); };
    if (name == "time-pos") position = number();
    if (name == "duration") duration = number();
    if (name == "container-fps") pictureRate = number();
    if (name == "dwidth") width = whole();
    if (name == "dheight") height = whole();
    if (name == "vid") isBlind = hasPictures && !std::strcmp(*static_cast<char**>(property.data), "no");
    if (name == "paused-for-cache") isWaiting = flag();
    if (name != "eof-reached") return;
    isAtEnd = flag();
    if (isAtEnd) shallPlay = false;
}

// The newest picture, in the size in which it is shown.
void Playback::draw() {
    if (width <= 0 || height <= 0) return;
    const double scale = std::min({1.0, double(boxWidth) / width, double(boxHeight) / height});
    int size[] = {std::max(1, int(std::lround(width * scale))),
                  std::max(1, int(std::lround(height * scale)))};
    size_t line = (size_t(size[0]) * 4 + 63) / 64 * 64;  // in this way it is converted fastest
    const size_t bytes = line * size_t(size[1]);
    if (room < bytes) {
        picture.reset(static_cast<uint8_t*>(std::aligned_alloc(64, bytes)));
        room = picture ? bytes : 0;
        if (!picture) return;
    }
    mpv_render_param parameters[] = {{MPV_RENDER_PARAM_SW_SIZE, size},
                                     {MPV_RENDER_PARAM_SW_FORMAT, const_cast<char*>("bgr0")},
                                     {MPV_RENDER_PARAM_SW_STRIDE, &line},
                                     {MPV_RENDER_PARAM_SW_POINTER, picture.get()},
                                     {}};
    if (mpv_render_context_render(renderer, parameters) < 0) return;
    isShown = true;
    isBlind = false;
    writeLine({{"picture", {{"width", size[0]}, {"height", size[1]}, {"line", line}}}, {"bytes", bytes}});
    writeBytes(picture.get(), bytes);
}

void Playback::say() {
    const bool isDark = hasPictures && !isShown && !isBlind;
    const nlohmann::json now{{"position", position},
                             {"duration", duration},
                             {"pictureRate", pictureRate},
                             {"isPlaying", shallPlay},
                             {"isWaiting", isWaiting || isMoving || isDark},
                             {"hasPictures", hasPictures},
                             {"isBlind", isBlind}};
    if (!begin || now == said) return;
    said = now;
    writeLine({{"playback", now}});
}
