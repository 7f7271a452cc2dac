#pragma once

#include <stdexcept>
#include <string>
#include <vector>

namespace quenlor {

/// What ends a run. The status is one of CFITSIO's, or 0.
struct Failure : std::runtime_error {
    explicit Failure(const std::string& message, int error = 0)
        : std::runtime_error(message), status(error) {}
    int status;
};

// These throw a Failure.

int read_num_file();
/// So many different names, also from a list.
std::vector<std::string> read_infile(int count);
std::string read_outfile();
bool read_clobber();

}  // namespace quenlor
