/// How the gas imager's materials absorb, by energy in keV.
#pragma once

namespace morquet {

/// cm2/g.
double berylliumAbsorption(double energy);
/// 0 outside 0.3 to 20 keV.
double xenonAbsorption(double energy);
/// What the thermal shield lets through.
double shieldTransmission(double energy);

}  // namespace morquet
