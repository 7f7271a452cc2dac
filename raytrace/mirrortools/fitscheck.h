#pragma once

#include <fitsio.h>

#include <string>

namespace mirrortools {

/// Throws for any status but 0, after CFITSIO's own report on standard output. The action ends in a
/// preposition, as in "reading keyword in".
void checkForFITSError(int status, const std::string& action, const std::string& fileName);
/// The same for what the table library couldn't do; its message is the reason.
[[noreturn]] void failWhile(const std::string& action, const std::string& fileName,
                            const std::string& reason);
/// Throws for an output's name that stands for no file on disk, but for one on a server.
void requireDiskFile(const std::string& name);
/// The word that all later errors begin with. runMirrorTool sets it.
void nameInFITSErrors(const std::string& tool);

}  // namespace mirrortools
