#pragma once

#include <string>
#include <vector>

#include "taskrun/taskrun.h"

namespace quenlor {

using taskrun::Failure;

// These throw a Failure.

int read_num_file();
/// So many different names, also from a list.
std::vector<std::string> read_infile(int count);
std::string read_outfile();
bool read_clobber();

}  // namespace quenlor
