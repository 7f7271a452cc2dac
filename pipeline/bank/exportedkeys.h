/// What happens to keys that this process has exported to a server. After a failed transfer a key
/// is no longer exported.
#pragma once

#include "bank.h"

namespace brekton {

inline bool isExportedHere(int record) {
    return (bank().block->records[record].flags & exported) != 0 &&
           bank().connections[record] != noConnection;
}

// Both return false after a failure.
bool sendPut(int record, const char* name, int size, const void* data);
bool sendAlias(int oldRecord, const char* newName, int size, const char* oldName, int start);

/// If the server told that something changed, fetches all its values.
void takeOverChanges(int record);

}  // namespace brekton
