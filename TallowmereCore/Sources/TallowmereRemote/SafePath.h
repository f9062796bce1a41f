#pragma once

#include <QString>
#include <optional>

// Paths that a phone sends stay below the folder that it may browse.
namespace SafePath {

// Names that phones never see, nor what lies below: what systems and this application leave behind, such as
// the trash.
bool isHidden(const QString& name);

// The place of a relative path such as "a/b" below a root; empty stands for the root itself. No value for a
// path with "..", nor for one that leads through a link or a hidden folder below the root, however the drive
// lets its name be spelled. Nothing has to exist there. Looks at the drive, which may hang.
struct Place {
    QString root;      // with its own links resolved
    QString relative;  // clean: "a/b"

    QString path() const;
    bool operator==(const Place&) const = default;
};
std::optional<Place> resolve(const QString& root, const QString& relative);

}  // namespace SafePath
