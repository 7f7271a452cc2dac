/// Positions on the sky, in degrees.
#pragma once

#include <optional>
#include <string_view>

#include "arithmetic/rotation.h"

namespace zarquen {

struct Equatorial {
    double ra, dec;
};
struct Galactic {
    double l, b;
};

// A single number is degrees; two or three, between blanks or colons, are hours or degrees with
// minutes and seconds. Nothing for other texts, and for places that aren't on the sky.
std::optional<double> parseRightAscension(std::string_view text);
std::optional<double> parseDeclination(std::string_view text);

/// Between galactic coordinates and an equator of the FK4 system.
class GalacticFrame {
public:
    explicit GalacticFrame(double equinox);
    Galactic toGalactic(const Equatorial& position) const;
    Equatorial toEquatorial(const Galactic& position) const;

private:
    const rotation::Matrix from1950_, to1950_;
};

/// In the plane that touches the sky at the position, as for places close to it.
double flatDistance(const Equatorial& position, const Equatorial& other);

}  // namespace zarquen
