#pragma once

// xxHash and BLAKE3 behind plain C functions. A create function gives null when there is no memory.

#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct ctm_xxh64 ctm_xxh64;
typedef struct ctm_xxh3 ctm_xxh3; /* one state for the 64-bit and the 128-bit digest */
typedef struct ctm_b3 ctm_b3;

ctm_xxh64* ctm_xxh64_create(void);
void ctm_xxh64_free(ctm_xxh64* state);
void ctm_xxh64_reset(ctm_xxh64* state);
int ctm_xxh64_update(ctm_xxh64* state, const void* data, size_t length);
uint64_t ctm_xxh64_digest(const ctm_xxh64* state);
uint64_t ctm_xxh64_oneshot(const void* data, size_t length);

ctm_xxh3* ctm_xxh3_create(void);
void ctm_xxh3_free(ctm_xxh3* state);
void ctm_xxh3_reset(ctm_xxh3* state);
int ctm_xxh3_update(ctm_xxh3* state, const void* data, size_t length);
uint64_t ctm_xxh3_64_digest(const ctm_xxh3* state);
void ctm_xxh3_128_digest(const ctm_xxh3* state, uint64_t* high, uint64_t* low);
uint64_t ctm_xxh3_64_oneshot(const void* data, size_t length);
void ctm_xxh3_128_oneshot(const void* data, size_t length, uint64_t* high, uint64_t* low);
void ctm_xxh3_default_secret(uint8_t destination[192]);

ctm_b3* ctm_b3_create(void);
void ctm_b3_free(ctm_b3* hasher);
void ctm_b3_update(ctm_b3* hasher, const void* data, size_t length);
void ctm_b3_final(const ctm_b3* hasher, uint8_t output[32]);

#ifdef __cplusplus
}
#endif
