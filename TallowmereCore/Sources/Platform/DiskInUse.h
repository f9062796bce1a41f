#pragma once

#include <QString>

// Whether a disk was not unmounted or ejected because a program uses it, by the reason that Disks gave.
bool isDiskInUse(const QString& failure);
