#pragma once

#include <fitsio.h>

#include <string>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"

namespace jorvask {

/// Ends a step that failed; the message goes to the standard error stream.
inline void require(int status, const std::string& message) {
    if (status) throw cfaces::Failure(status, message);
}

/// A file with detector maps, closed with the object. Functions return CFITSIO's status.
class CalibrationTable {
public:
    int open(const std::string& name);
    /// Opens it at the first extension with data.
    int openData(const std::string& name);
    /// Moves to the first extension of that name, unless the present one has it. Without one it
    /// stays.
    int find(const std::string& extension);
    /// The same for a negative number; otherwise that extension, counted from 0, must have the
    /// name.
    int find(int number, const std::string& extension);

    int column(const char* name, int& number);
    /// Reads a detector map. Undefined pixels become the null value.
    int readMap(int column, long row, float null, float* map);
    int readMap(const char* column, float null, float* map);
    fitsfile* file() const { return file_.handle; }

private:
    bool isNamed(const std::string& extension) const;
    fitscalls::File file_;
};

}  // namespace jorvask
