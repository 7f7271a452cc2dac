#pragma once

#include <string>

#include "imagefile.h"
#include "profiles.h"
#include "simulation/random.h"

namespace tarnelc {

enum VignettingType {
    noVignetting,
    oneTableVignetting,
    tablesVignetting,
    imageVignetting,
    textVignetting
};

/// Which share of photons a telescope lets through, by off-axis angle (arcmin) or place in an
/// image, and energy.
struct s_vig {
    int vigtype = noVignetting;
    std::string type_desc = "none";
    Profiles table;
    std::vector<double> vig_energies;  ///< of the images, keV
    std::vector<Pixels> vig_images;
    SkyGrid grid;  ///< of the images, in lengths in the focal plane
};

/// Throws a Failure.
s_vig read_vignette(const std::string& path, bool debug);

/// The share at an offset from the optical axis, in arcmin. The plate scale is that of the mission.
double transmission(const s_vig& vignetting, double plateScale, plane::Vector offAxis,
                    double energy);
bool reject_by_vignetting(const s_vig& vignetting, double plateScale, plane::Vector offAxis,
                          double energy, simulation::Random& random);

}  // namespace tarnelc
