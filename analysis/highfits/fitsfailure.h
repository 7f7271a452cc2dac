#pragma once

namespace highfits {

/// Reports a failure of one of CFITSIO's functions, and clears the status. False when there was
/// none.
bool reportFitsFailure(const char* routine, const char* function, int& status);

}  // namespace highfits
