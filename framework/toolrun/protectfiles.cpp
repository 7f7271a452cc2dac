/*
 * Compares each input with the output by file identity, so different spellings of one path are
 * caught too.
 */
#include "protectfiles.h"

#include <filesystem>

#include "report.h"

void protectFiles(const std::vector<std::string>& names, const std::string& output) {
    // true counts as 1 here, so "!out.fits" becomes "out.fits".
    const std::string path = output.substr(output.starts_with('!'));
    for (const std::string& name : names) {
        std::error_code ignored;  // what isn't there can't be replaced
        if (std::filesystem::equivalent(name.substr(0, name.find('[')), path, ignored))
            fail("output " + path + " is also an input");
    }
}
