/*
 * Measures how many bytes per second the hashers take in, with the bare libraries as the
 * yardstick. Pairs are registered under names with the same beginning and go through the same loop
 * over one shared block in memory, so neither disk nor differing data affects them. Finishing a
 * hash lies outside the timed loop.
 */
#include <benchmark/benchmark.h>
#include <blake3.h>
#include <openssl/evp.h>
#include <xxhash.h>

#include "Hashing/MultiHasher.h"

// Our hashers beside the bare libraries, on blocks of the size that the copy engine reads. Run it with
// --benchmark_enable_random_interleaving --benchmark_repetitions=5 and compare the pairs.
namespace {

constexpr size_t blockSize = 16 * 1024 * 1024;

const std::vector<unsigned char>& block() {
    static const auto bytes = [] {
        std::vector<unsigned char> bytes(blockSize);
        // The cast keeps the lowest byte, and the second term shifts the pattern every 977 bytes:
        // i = 1,000 gives 31,000 + 1, which is stored as 25.
        for (size_t i = 0; i < blockSize; ++i) bytes[i] = static_cast<unsigned char>(i * 31 + i / 977);
        return bytes;
    }();
    return bytes;
}

// The callable keeps its own type, so the compiler can inline it and adds no indirect call to one
// side of a pair.
template <class Update>
void measure(benchmark::State& state, Update update) {
    for (auto _ : state) update(block().data(), blockSize);
    state.SetBytesProcessed(int64_t(state.iterations()) * int64_t(blockSize));
}

void ours(benchmark::State& state, const QList<HashAlgorithm>& algorithms) {
    MultiHasher hasher(algorithms);
    measure(state, [&](const void* data, size_t size) { hasher.update(data, size); });
    // Using the result keeps the compiler from dropping the hashing as work without effect.
    benchmark::DoNotOptimize(hasher.finalize());
}

void openSSL(benchmark::State& state, const EVP_MD* digest) {
    EVP_MD_CTX* context = EVP_MD_CTX_new();
    EVP_DigestInit_ex(context, digest, nullptr);
    measure(state, [&](const void* data, size_t size) { EVP_DigestUpdate(context, data, size); });
    EVP_MD_CTX_free(context);
}

}  // namespace

int main(int argc, char** argv) {
    using benchmark::RegisterBenchmark;
    using enum HashAlgorithm;
    // The lambdas below refer to these states, which therefore have to live until the benchmarks
    // have run. They are never reset in between: each run just continues the stream.
    XXH64_state_t* const state64 = XXH64_createState();
    XXH3_state_t* const state3 = XXH3_createState();
    XXH64_reset(state64, 0);
    XXH3_64bits_reset(state3);
    blake3_hasher stateB3;
    blake3_hasher_init(&stateB3);

    RegisterBenchmark("xxh64/library", [&](benchmark::State& state) {
        measure(state, [&](const void* data, size_t size) { XXH64_update(state64, data, size); });
    });
    RegisterBenchmark("xxh64/ours", ours, QList{xxh64});
    RegisterBenchmark("xxh3/library", [&](benchmark::State& state) {
        measure(state, [&](const void* data, size_t size) { XXH3_64bits_update(state3, data, size); });
    });
    RegisterBenchmark("xxh3/ours", ours, QList{xxh3});
    RegisterBenchmark("xxh128/ours", ours, QList{xxh128});
    RegisterBenchmark("blake3/library", [&](benchmark::State& state) {
        measure(state, [&](const void* data, size_t size) { blake3_hasher_update(&stateB3, data, size); });
    });
    RegisterBenchmark("blake3/ours", ours, QList{blake3});
    RegisterBenchmark("md5/library", openSSL, EVP_md5());
    RegisterBenchmark("md5/ours", ours, QList{md5});
    RegisterBenchmark("sha1/library", openSSL, EVP_sha1());
    RegisterBenchmark("sha1/ours", ours, QList{sha1});
    RegisterBenchmark("sha512/library", openSSL, EVP_sha512());
    // A C4 ID is a SHA-512 digest in another notation, so its counterpart is sha512/library.
    RegisterBenchmark("c4/ours", ours, QList{c4});
    RegisterBenchmark("xxh64 and blake3 in one pass/ours", ours, QList{xxh64, blake3});
    RegisterBenchmark("all in one pass/ours", ours, allCases<HashAlgorithm>());

    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
