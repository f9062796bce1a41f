#pragma once

#include "Automation/CardItem.h"

// Cards and drives of an invented production, for pictures of every state.
namespace SampleCards {

VolumeInfo drive(const QString& name, quint64 available = 2'870'000'000'000);
QList<VolumeInfo> drives();  // SHOOT_A and SHOOT_B

CardState inserted();                                // not read yet
CardState waiting(const QString& roll = u"A005"_s);  // planned, for both drives
CardState copying(double fraction = 0.62);
CardState checking(double fraction = 0.64);

CardRecord done(const QString& roll = u"A004"_s);  // safe to format

}  // namespace SampleCards
