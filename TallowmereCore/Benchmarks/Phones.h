#pragma once

#include "Kit/Phone.h"
#include "Kit/ShootingDay.h"
#include "TallowmereRemote/RemoteServer.h"

// Phones that behave as the page makes them: all follow the state, and one may play a clip.
class Phones {
public:
    // While `isBusy`, a copy runs on screen, so that the state changes all the time.
    Phones(std::shared_ptr<ShootingDay> day, int count, bool isBusy)
        : day(std::move(day)),
          server(std::make_shared<RemoteRouter>(this->day, RemoteAuth{token}, RemoteRouter::Options()),
                 {.port = 0, .serviceName = {}}) {
        server.start();
        port = server.status().port;
        for (int i = 0; i < count; ++i)
            threads.emplace_back(
                [this] { Phone(port, token).follow(isOver, answers, std::chrono::milliseconds(250)); });
        if (isBusy) threads.emplace_back([this] { copy(); });
    }
    ~Phones() {
        isOver = true;
        server.stop();
    }

    // From the drive of the day, again and again.
    void play(const QString& clip, double bytesPerSecond) {
        threads.emplace_back([=, this] {
            const int piece = 1 << 20;
            while (!isOver) {
                Phone phone(port, token);
                phone.ask("GET", u"/api/file?root=target-1&path="_s + clip);
                while (!isOver && phone.receiveBytes(piece).size() == piece) {
                    played += piece;
                    std::this_thread::sleep_for(std::chrono::duration<double>(piece / bytesPerSecond));
                }
            }
        });
    }

    std::atomic<qint64> played = 0;
    std::atomic<int> answers = 0;

private:
    void copy() {
        while (!isOver) {
            if (day->snapshot().light != RemoteLight::blue)
                day->insert({.name = u"A001"_s, .bytes = 500'000'000'000});
            day->advance(0.25);
            std::this_thread::sleep_for(std::chrono::milliseconds(250));
        }
    }

    const QString token = RemoteAuth::generateToken();
    const std::shared_ptr<ShootingDay> day;
    RemoteServer server;
    quint16 port = 0;
    std::atomic<bool> isOver = false;
    std::vector<std::jthread> threads;
};
