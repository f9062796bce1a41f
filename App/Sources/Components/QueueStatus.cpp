/*
 * Maps each state of the traffic light to a short text and a colour.
 */
#include "Components/QueueStatus.h"

#include "Design/Fmt.h"

QueueStatus QueueStatus::of(TrafficLight worst) {
    switch (worst) {
        case TrafficLight::idle:
            return {ui(u"Bereit"_s, u"Ready"_s), DS::idle};
        case TrafficLight::safe:
            return {ui(u"Alles doppelt gesichert"_s, u"All backed up twice"_s), DS::safe};
        case TrafficLight::countdown:
            return {ui(u"Start gleich"_s, u"Starting soon"_s), DS::accent};
        case TrafficLight::running:
            return {ui(u"Kopiert …"_s, u"Copying …"_s), DS::copy};
        case TrafficLight::warning:
            return {ui(u"Hinweis offen"_s, u"Open warning"_s), DS::warn};
        case TrafficLight::error:
            return {ui(u"Fehler"_s, u"Error"_s), DS::error};
    }
    // The switch has no default, so a compiler can warn about a state without a case. A value
    // outside the enum ends here, with an empty text.
    return {};
}
