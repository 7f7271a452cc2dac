#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "parameters.h"
#include "shape.h"
#include "skyimage.h"

namespace plinvar {

/// Where in a definition's chain one end of a conversion is.
struct End {
    EndKind kind = EndKind::chain;
    int system = 0;  ///< for ends beside the chain, the system next to them
};

/// From where to where a conversion goes.
struct Route {
    End start, stop;

    coordchain::Way way() const;
    std::vector<int> steps() const;  ///< their lower systems, in order
    bool touches(int system) const { return start.system == system || stop.system == system; }
};

/// Throws a message when an end isn't there or both are the same.
Route findRoute(const TELDEF2& teldef, const EndName& start, const EndName& stop);

/// Takes positions, and the sizes of shapes around them, along a route. What can't be converted
/// becomes NaN.
class Journey {
public:
    /// conditions holds those of each step of the chain; image is needed at the sky's end.
    Journey(TELDEF2& teldef, const Route& route, std::vector<coordchain::StepConditions> conditions,
            const std::optional<SkyImage>& image);

    /// To a pixel that only has a number, x becomes that number and y 0.
    coordchain::Position convert(const coordchain::Position& position);
    /// Where positions start as equatorial coordinates, shapes start in the image's pixels.
    Shape convert(const Shape& shape);
    /// Leaves out a last step into pixels that only have a number. False when there is none.
    bool stopAbovePixels();

private:
    coordchain::Position enter(const coordchain::Position& position) const;
    coordchain::Position leave(const coordchain::Position& position) const;
    coordchain::Position follow(coordchain::Position position);
    double convertLength(double length) const;
    double convertAngle(double angle) const;
    std::pair<double, double> convertSector(double first, double second,
                                            bool countsFromOwnAngle) const;
    XFORM2D linearPart(int system) const;
    bool leadsToPixels(int system) const;

    TELDEF2& teldef_;
    const Route route_;
    std::vector<int> steps_;
    const std::vector<coordchain::StepConditions> conditions_;
    const std::optional<SkyImage> image_;
    XFORM2D toMillimetres_{}, fromMillimetres_{};
};

}  // namespace plinvar
