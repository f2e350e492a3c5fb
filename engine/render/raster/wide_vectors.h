#pragma once

// The program is built for every processor of its family. Loops over pixels are built a second time for those with
// vectors of 32 bytes, where they run two to four times as fast, with the same results.

#ifdef __x86_64__
#define TAVRO_WIDE_VECTORS [[gnu::target("avx2")]]
#endif

namespace tavro {

#ifdef TAVRO_WIDE_VECTORS

inline bool HasWideVectors() {
    return __builtin_cpu_supports("avx2");
}

template <class Loop>
[[gnu::flatten]] TAVRO_WIDE_VECTORS void RunWide(Loop loop) {
    loop();
}

#endif

// `loop` has to capture by value: what it reaches through a reference might change with each pixel that it writes.
template <class Loop>
void Vectorised(Loop loop) {
#ifdef TAVRO_WIDE_VECTORS
    if (HasWideVectors()) return RunWide(loop);
#endif
    loop();
}

}  // namespace tavro
