#include "Platform/Memory.h"

#include <malloc.h>

// By itself, the system's allocator keeps more for each thread with every large text that was freed, up to
// 64 MB, and malloc_trim() leaves that alone.
void Memory::keepLittle() {
    mallopt(M_TRIM_THRESHOLD, 1 << 20);
    mallopt(M_MMAP_THRESHOLD, 4 << 20);
}

void Memory::giveBack() {
    malloc_trim(0);
}
