/// The process's bank, as the files of this library share it.
#pragma once

#include <sys/types.h>

#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include "bankblock.h"

namespace brekton {

struct FreeBlock {
    void operator()(Block* block) const { std::free(block); }
};
using PrivateBlock = std::unique_ptr<Block, FreeBlock>;

/// Null without memory for it.
PrivateBlock newPrivateBlock(std::size_t size);

struct Bank {
    Block* block = nullptr;  ///< the private one or the mapping
    PrivateBlock own;
    std::size_t mappedLength = 0;
    int file = -1;
    std::string createdFile;  ///< empty when another process created it
    pid_t creator = 0;        ///< a forked process must leave the file to this one
    /// By record, noConnection for what this process hasn't exported. The numbers in a shared
    /// bank's records may be those of other processes.
    std::array<int, maxKeys> connections{};

    constexpr Bank() { connections.fill(noConnection); }
};
extern Bank currentBank;
inline Bank& bank() { return currentBank; }

void useOwn(PrivateBlock block);
/// Ends the bank that stands, with a warning.
void endFormerBank();

/// The current block, or null after a message.
Block* requireBlock();
/// The key's number, or -1 after a message.
int requireKey(const char* name);

/// Both leave the bank as it is after a failure, for which they have told the reason.
bool defineKey(const char* name, int size);
bool defineAlias(const char* newName, int size, const char* oldName, int start);

/// Messages appear from a level of the host's chatter on.
[[gnu::format(printf, 3, 4)]] void say(int level, std::FILE* stream, const char* format, ...);

/// What a put tells when the value is larger than the key.
void warnOverflow(const KeyRecord& key, const char* name, int size);

}  // namespace brekton
