/// Images in FITS files.
#pragma once

#include <string>
#include <vector>

#include "geometry.h"
#include "simulation/pixels.h"

namespace tarnelc {

/// A file's name and the number of an HDU, from 1, which may stand behind it in brackets.
struct HduName {
    explicit HduName(const std::string& name);

    std::string path;
    int number = 1;
};

using simulation::Pixels;
using simulation::readPixels;

/// The share of photons up to each pixel, where they fall as the pixels tell. Negative ones receive
/// none. Throws a Failure when no pixel is above 0.
std::vector<double> cumulativeShares(const std::vector<double>& pixels);

/// The keywords that place an image: CRVAL, CRPIX and CDELT, which is 1 where CDi_j stands for it
/// on the sky. Its lengths, which may be no directions, are in that unit when CUNIT is missing.
/// Throws std::runtime_error for one of another kind.
SkyGrid readGrid(zwutils::InputFile& file, std::string_view unit);
/// In the focal plane, as mission databases usually have it. Theirs may be another, which they
/// don't tell: an image in cm could be meant either way, and is refused.
inline constexpr std::string_view focalUnit = "mm";

/// Tells of a keyword that is missing.
double readNumber(zwutils::InputFile& file, const char* keyword);
std::string extensionName(zwutils::InputFile& file);

/// Opens the file of an image that a user names, at its HDU, which must be an image of two axes.
/// Messages call the file by its kind. Throws a Failure.
class ImageFile : public zwutils::InputFile {
public:
    ImageFile(const HduName& name, const std::string& kind, bool debug);
};

}  // namespace tarnelc
