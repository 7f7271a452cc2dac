#pragma once

namespace vmqmisc {

constexpr int fileNameSize = 32768, extensionSize = 4096;

/// The extension buffer of callers who have none.
char* extensionBuffer();

/// Writes what stands behind the last mark in a name, nothing without one.
char* behindLast(char mark, const char* name, char* ext);

}  // namespace vmqmisc
