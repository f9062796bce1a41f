#pragma once

#include <QString>
#include <functional>
#include <memory>

// Tells the local network of a service, for as long as the object lives. Does nothing without Avahi.
class ServiceAnnouncement {
public:
    // `type` is like "_http._tcp". `named` gets the name by which the network finds this computer
    // ("studio.local"), on another thread and only once it is known.
    ServiceAnnouncement(const QString& name, const QString& type, quint16 port,
                        std::function<void(const QString& host)> named);
    ~ServiceAnnouncement();  // does not wait
    ServiceAnnouncement(const ServiceAnnouncement&) = delete;
    ServiceAnnouncement& operator=(const ServiceAnnouncement&) = delete;

private:
    struct State;
    const std::shared_ptr<State> state;
};
