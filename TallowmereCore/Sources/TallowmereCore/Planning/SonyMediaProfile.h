#pragma once

#include <QList>
#include <QString>
#include <optional>

// The file MEDIAPRO.XML, in which a Sony card names the camera that formatted it.
namespace SonyMediaProfile {

struct Info {
    QString modelRaw;  // as the camera wrote it, without its version
    std::optional<QString> systemId;

    bool operator==(const Info&) const = default;
};

// The first usable profile of a card. `candidates` are the paths of its files, where they are known.
std::optional<Info> read(const QString& root, const QList<QString>& candidates = {});

std::optional<Info> parse(const QString& text);

}  // namespace SonyMediaProfile
