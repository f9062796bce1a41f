#include "Platform/Memory.h"

#include <malloc.h>

void Memory::shareAmongThreads() {
    mallopt(M_ARENA_MAX, 2);
}

void Memory::giveBack() {
    malloc_trim(0);
}
