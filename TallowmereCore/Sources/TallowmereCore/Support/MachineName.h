#pragma once

#include <QString>

namespace MachineName {

QString localHostName();  // "studio.local"; "Mac" when the system has no name
QString computerName();   // as the user named it, else the host name

}  // namespace MachineName
