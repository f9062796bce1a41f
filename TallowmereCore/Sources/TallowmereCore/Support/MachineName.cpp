/*
 * Asks the system for its names and falls back step by step: computer name, host name, "Mac".
 */
#include "Support/MachineName.h"

#include "Platform/Host.h"

QString MachineName::localHostName() {
    const auto name = Host::hostName();
    if (!name) return u"Mac"_s;
    return name->contains(u'.') ? *name : *name + u".local"_s;
}

QString MachineName::computerName() {
    return Host::prettyName().value_or(localHostName());
}
