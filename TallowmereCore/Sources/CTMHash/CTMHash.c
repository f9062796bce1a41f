/*
 * Passes calls on to xxHash and BLAKE3 through pointers to incomplete types. Such a pointer is the
 * library's own state under another name, cast on the way in and out, so there is no wrapper to
 * allocate. A state is created, updated piece by piece, read and freed; reading a digest leaves it
 * unchanged, so more data may follow.
 */
#include "CTMHash.h"

#include <blake3.h>
#include <stdlib.h>
#include <xxhash.h>

/* The cast also drops const, so that one helper serves the updates and the digests. The digests
   don't write to the state. */
static XXH64_state_t* xxh64(const ctm_xxh64* state) {
    return (XXH64_state_t*)state;
}
static XXH3_state_t* xxh3(const ctm_xxh3* state) {
    return (XXH3_state_t*)state;
}
static blake3_hasher* b3(const ctm_b3* hasher) {
    return (blake3_hasher*)hasher;
}

ctm_xxh64* ctm_xxh64_create(void) {
    ctm_xxh64* state = (ctm_xxh64*)XXH64_createState();
    /* The check is needed here because ctm_xxh64_reset() passes its pointer on unchecked, unlike
       ctm_xxh3_reset(). */
    if (state) ctm_xxh64_reset(state);
    return state;
}

void ctm_xxh64_free(ctm_xxh64* state) {
    XXH64_freeState(xxh64(state));
}

void ctm_xxh64_reset(ctm_xxh64* state) {
    XXH64_reset(xxh64(state), 0);
}

/* Gives xxHash's own code, where 0 means success. */
int ctm_xxh64_update(ctm_xxh64* state, const void* data, size_t length) {
    return XXH64_update(xxh64(state), data, length);
}

uint64_t ctm_xxh64_digest(const ctm_xxh64* state) {
    return XXH64_digest(xxh64(state));
}

uint64_t ctm_xxh64_oneshot(const void* data, size_t length) {
    return XXH64(data, length, 0);
}

ctm_xxh3* ctm_xxh3_create(void) {
    ctm_xxh3* state = (ctm_xxh3*)XXH3_createState(); /* aligned to 64 bytes by the library */
    ctm_xxh3_reset(state);
    return state;
}

void ctm_xxh3_free(ctm_xxh3* state) {
    XXH3_freeState(xxh3(state));
}

void ctm_xxh3_reset(ctm_xxh3* state) {
    if (state) XXH3_64bits_reset(xxh3(state));
}

int ctm_xxh3_update(ctm_xxh3* state, const void* data, size_t length) {
    return XXH3_64bits_update(xxh3(state), data, length);
}

uint64_t ctm_xxh3_64_digest(const ctm_xxh3* state) {
    return XXH3_64bits_digest(xxh3(state));
}

void ctm_xxh3_128_digest(const ctm_xxh3* state, uint64_t* high, uint64_t* low) {
    /* The 64-bit reset prepared this state too: both digests of XXH3 take in data the same way and
       differ at the end. */
    const XXH128_hash_t digest = XXH3_128bits_digest(xxh3(state));
    *high = digest.high64;
    *low = digest.low64;
}

uint64_t ctm_xxh3_64_oneshot(const void* data, size_t length) {
    return XXH3_64bits(data, length);
}

void ctm_xxh3_128_oneshot(const void* data, size_t length, uint64_t* high, uint64_t* low) {
    const XXH128_hash_t digest = XXH3_128bits(data, length);
    *high = digest.high64;
    *low = digest.low64;
}

ctm_b3* ctm_b3_create(void) {
    /* BLAKE3 leaves the memory to its caller, so ctm_b3_free() is a plain free() and accepts null. */
    blake3_hasher* hasher = malloc(sizeof *hasher);
    if (hasher) blake3_hasher_init(hasher);
    return (ctm_b3*)hasher;
}

void ctm_b3_free(ctm_b3* hasher) {
    free(hasher);
}

void ctm_b3_update(ctm_b3* hasher, const void* data, size_t length) {
    blake3_hasher_update(b3(hasher), data, length);
}

void ctm_b3_final(const ctm_b3* hasher, uint8_t output[32]) {
    blake3_hasher_finalize(b3(hasher), output, 32);
}
