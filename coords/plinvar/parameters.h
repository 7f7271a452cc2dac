#pragma once

#include <optional>
#include <string>

#include "coordchain/chain.h"

namespace plinvar {

/// Where a conversion starts or ends: in a system of the definition, or beside its chain.
enum class EndKind {
    chain,
    radec,   ///< equatorial coordinates in degrees, above the sky system
    telpol,  ///< angles about the optical axis: arcminutes from it, degrees around it
    telxy    ///< mm from the optical axis
};

struct EndName {
    std::string entered;
    EndKind kind = EndKind::chain;
};

/// Degrees; what is empty was left undefined.
struct Pointing {
    std::optional<double> ra, dec, roll;
};

/// What is to be converted: exactly one of these is there.
struct Input {
    std::optional<coordchain::Position> point;
    std::optional<long long> pixel;  ///< the number of a RAW pixel
    std::string regionFile;
};

struct Params {
    Input input;
    std::string outfile, telescop, instrume, teldeffile;
    Pointing actual, nominal;
    EndName start, stop;
    std::string multisegpar, pixeltest;
    long rawtodetseg = 0, winoffsetx = 0, winoffsety = 0;
};

/// A point "x,y", a pixel's number or a region's file.
Input parseInput(const std::string& text);

Params getPar();

}  // namespace plinvar
