/* The default secret is only visible to code that takes the whole library inline. */
#define XXH_INLINE_ALL
#include <string.h>
#include <xxhash.h>

#include "CTMHash.h"

void ctm_xxh3_default_secret(uint8_t destination[192]) {
    memcpy(destination, XXH3_kSecret, 192);
}
