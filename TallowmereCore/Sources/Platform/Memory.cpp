#include "Platform/Memory.h"

#include <malloc.h>

void Memory::giveBack() {
    malloc_trim(0);
}
