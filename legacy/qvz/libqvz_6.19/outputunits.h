/// Outputs that stay open between calls, on unit numbers. They take their names when they are
/// closed as complete; until then, and when the program ends before, old files stay as they are.
#pragma once

#include <string>
#include <vector>

namespace qvz {

/// Creates an empty FITS file on a new unit. A leading "!" and the parameter clobber allow to
/// replace an old file, but never one of the inputs. After a failure it writes the complaint and
/// throws a cfaces::Failure with the reason.
int createOutput(const std::string& name, const std::vector<std::string>& inputs,
                 const char* complaint);
/// Closes the file, also one that others have opened, and frees the unit. Returns the FITS status.
int closeOutput(int unit);
/// The same for one that won't be complete.
void abandonOutput(int unit);

}  // namespace qvz
