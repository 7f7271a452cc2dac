/// Orbit files as the tools' parameters describe them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "libtrasvfits/orbitfile.h"

namespace satellitevelocity {

/// What an orbit file tells of the velocity.
struct OrbitColumns {
    int form = 0;  ///< ORBITFORM
    std::vector<std::string> names;
};

/// form is COMPONENTS, VECTOR or KEPLERIAN in any letter case; names has commas between them.
OrbitColumns parseOrbitColumns(const std::string& form, const std::string& names);

using OrbitPtr = std::unique_ptr<GENORBFILE, decltype(&closeGenOrbFile)>;
OrbitPtr openOrbit(const std::string& name, const std::string& extension,
                   const OrbitColumns& columns);

/// The same from the parameters orbfile, orbext, orbform and orbcol of a run that corrects the
/// orbital aberration, which it can't do without.
OrbitPtr openRequiredOrbit(const std::string& name, const std::string& extension,
                           const std::string& form, const std::string& columns);

}  // namespace satellitevelocity
