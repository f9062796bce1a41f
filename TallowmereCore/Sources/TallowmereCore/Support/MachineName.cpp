#include "Support/MachineName.h"

#include "Platform/Host.h"

QString MachineName::localHostName() {
    const auto name = Host::hostName();
    if (!name) return QStringLiteral("Mac");
    return name->contains(u'.') ? *name : *name + QStringLiteral(".local");
}

QString MachineName::computerName() {
    return Host::prettyName().value_or(localHostName());
}
