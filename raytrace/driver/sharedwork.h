#pragma once

#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>
#include <vector>

#include "libqorgen_1.0/qorrandom.h"

/// Makes that many results with make(result), and gives each to use(result). Threads make them at
/// the same time, and use them one after the other. The first thread is the caller's; the others
/// draw random numbers of their own. An exception in any of them ends the work.
template <typename Result, typename Make, typename Use>
void shareWork(long count, long threads, const Make& make, const Use& use) {
    // Blocks spare the threads waiting for each other. Larger ones would leave the core's cache.
    const long blockSize = threads > 1 ? 300 : 1;
    std::atomic<long> next = 0;
    std::mutex inUse;
    const auto workOn = [&](std::vector<Result>& block) {
        for (Result& result : block) make(result);
        const std::lock_guard lock(inUse);
        for (const Result& result : block) use(result);
    };
    const auto work = [&] {
        std::vector<Result> block;
        try {
            for (long begin; (begin = next.fetch_add(blockSize)) < count;) {
                block.resize(std::min(blockSize, count - begin));
                workOn(block);
            }
        } catch (...) {
            next = count;
            throw;
        }
    };
    // Where the system has no thread left, async leaves the call to get(): the work is done then.
    std::vector<std::future<void>> helpers;
    for (long i = 1; i < threads && i * blockSize < count; ++i)
        helpers.push_back(std::async([&] {
            qorgen::seedRandom(0);
            work();
        }));
    work();
    for (std::future<void>& helper : helpers) helper.get();
}
