#pragma once

#include <tcl.h>

#include <string>
#include <vector>

namespace tcltext {

/// The words as one Tcl list, which is also a command that means just them.
inline std::string list(const std::vector<std::string>& words) {
    std::vector<const char*> pointers;
    for (const std::string& word : words) pointers.push_back(word.c_str());
    char* merged = Tcl_Merge(static_cast<int>(pointers.size()), pointers.data());
    const std::string result(merged);
    Tcl_Free(merged);
    return result;
}

}  // namespace tcltext
