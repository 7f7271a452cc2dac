/// Lists of pixels from the calibration files, and which rows of a file make up a list.
#pragma once

#include <string>
#include <vector>

namespace zrpflagpixlib {

/// Pixels in file order. yextend, the length of a bad column from the pixel upwards, is known for
/// bad pixels only.
struct PixArray {
    std::vector<int> ccdid, actx, acty, yextend;
    int npixel = 0;
};

/// One row of a calibration file. time is when the row's list comes into force or when the pixel
/// was seen.
struct PixelRow {
    long long row = 0;  ///< in the file, from 1
    double time = 0;
    int actx = 0, acty = 0, ccdid = 0, yextend = 0;
};

// Only the selected rows are checked; one that lies on no CCD throws. Rows without a time are never
// selected. fileName is for messages.

/// The file holds lists, each of the rows with one time, in any order. Selects the latest list that
/// is older than tstart, or one that starts right then if there is none.
PixArray badPixelsAt(double tstart, const std::vector<PixelRow>& rows, const std::string& fileName);

/// Selects the rows from one time to another, both included. Warns when none of them lies there.
PixArray pixelsBetween(double start, double stop, const std::vector<PixelRow>& rows,
                       const std::string& fileName);

}  // namespace zrpflagpixlib
