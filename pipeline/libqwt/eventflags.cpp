/*
 * Counts how often named flags are raised and prints the counts at the end of a run. All functions
 * share one list, in which a flag keeps its place once defined. Callers may therefore store that
 * place and skip the search by name.
 */
#include "eventflags.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "qwt.h"

namespace {

struct Flag {
    std::string name;
    long long count;
};
std::vector<Flag> flags;

std::vector<Flag>::iterator find(const char* name) {
    return std::ranges::find(flags, name, &Flag::name);
}

}  // namespace

// Defining a flag again restarts its count but keeps its place, so stored numbers stay right.
void EvsDef(const char* name) {
    if (const auto flag = find(name); flag != flags.end())
        flag->count = 0;
    else
        flags.push_back({name, 0});
}

void EvsSet(const char* name) {
    // A fresh 0 makes EvsfSet search by name at each call.
    int cache = 0;
    EvsfSet(name, &cache);
}

void EvsfSet(const char* name, int* cache) {
    if (*cache == 0) {
        const auto flag = find(name);
        if (flag == flags.end()) {
            std::fprintf(stderr, "qwt: event flag '%s' isn't defined\n", name);
            // The cache stays 0, so a later call searches again and succeeds once the flag is
            // defined.
            return;
        }
        *cache = flag - flags.begin() + 1;
    }
    // Stored places count from 1, because 0 means not searched yet: the first flag has 1 and index
    // 0.
    ++flags[*cache - 1].count;
}

void qwt::tellFlags() {
    if (qwt_msg_chatter() < 2) return;
    for (const Flag& flag : flags) std::printf("%-32s %lld\n", flag.name.c_str(), flag.count);
    qwt_flush();
}
