/*
 * Asks the host once whether it runs sandboxed and keeps that answer.
 */
#include "Account/Distribution.h"

#include "Platform/Host.h"

Distribution currentDistribution() {
    static const Distribution current = Host::isSandboxed() ? Distribution::appStore : Distribution::direct;
    return current;
}
