/*
 * Converts positions, lengths, angles and whole region shapes between the coordinate systems of a
 * telescope definition. findRoute turns two entered names into a route of numbered systems, and a
 * Journey holds its steps with the conditions for each. A position enters as pixels of the first
 * system, follows the steps and leaves in the units of the last. Lengths and angles take the same
 * steps, but use only the pixel scales and the linear parts of the transforms.
 */
#include "journey.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "arithmetic/angles.h"
#include "coordchain/definitionfile.h"
#include "libqorlog_1.0/report.h"
#include "pixels.h"
#include "telescope.h"
#include "text/text.h"

using coordchain::Position, coordchain::Way;
using qorlog::fail;
using qorlog::logInfo;

namespace plinvar {
namespace {

bool isTelescope(const End& end) {
    return end.kind == EndKind::telpol || end.kind == EndKind::telxy;
}

End findEnd(const TELDEF2& teldef, const EndName& name, const char* which) {
    End end{name.kind, 0};
    // A negative number means that the definition has no optical axis. TELXY and TELPOL are other
    // units for positions in that axis's system, so that both get its number.
    const int axisSystem = teldef.telescope.optcoord_sysnum;
    if (isTelescope(end)) {
        if (axisSystem < 0)
            fail(
                "Cannot transform to telescope coordinates because the optical axis is "
                "undefined.");
        end.system = axisSystem;
    } else if (name.kind == EndKind::radec) {
        end.system = teldef.sky_coordsys;
    } else {
        end.system = text::isEqualNoCase(name.entered, "OPTCOORD")
                         ? axisSystem
                         : coordchain::findSystem(teldef, name.entered);
    }
    if (end.system < 0)
        fail(std::string(which) + " coordinate system name not recognized\n" +
             coordchain::validNames(teldef) + " RADEC TELXY TELPOL");
    return end;
}

Position apply(const XFORM2D& xform, const Position& position) {
    const auto [x, y] = xform({position.x, position.y});
    return {x, y};
}

/// The angle of a direction behind a transform, which may mirror it; degrees.
double turned(const XFORM2D& xform, double angle) {
    // The unit vector of the angle goes through the matrix, and atan2 reads the new direction
    // whatever the scale is. A matrix that mirrors x turns 30 degrees into 150.
    const double x = std::cos(angles::radians(angle)), y = std::sin(angles::radians(angle));
    const auto& m = xform.rot;
    return angles::degrees(std::atan2(m[1][0] * x + m[1][1] * y, m[0][0] * x + m[0][1] * y));
}

}  // namespace

// Way::up leads to higher system numbers. Within one system there are no steps, as from sky pixels
// to RADEC, and the kind of the end decides.
Way Route::way() const {
    if (start.system != stop.system) return start.system < stop.system ? Way::up : Way::down;
    return stop.kind == EndKind::radec ? Way::up : Way::down;
}

// Step n joins the systems n and n + 1. From 1 to 4 the steps are 1, 2, 3 and from 4 to 1 they are
// 3, 2, 1. Equal systems give none.
std::vector<int> Route::steps() const {
    std::vector<int> steps;
    for (int system = start.system; system < stop.system; ++system) steps.push_back(system);
    for (int system = start.system; system > stop.system; --system) steps.push_back(system - 1);
    return steps;
}

Route findRoute(const TELDEF2& teldef, const EndName& start, const EndName& stop) {
    const Route route{findEnd(teldef, start, "Starting"), findEnd(teldef, stop, "Ending")};
    // One system with two kinds is still a route, for example from TELXY to TELPOL.
    if (route.start.system == route.stop.system && route.start.kind == route.stop.kind)
        fail("Starting and ending coordinate systems are the same");
    return route;
}

// A route that starts or ends at RADEC needs an image, since the conversions use it without
// asking. The conditions are looked up by system number and must reach up to the highest step.
Journey::Journey(TELDEF2& teldef, const Route& route,
                 std::vector<coordchain::StepConditions> conditions,
                 const std::optional<SkyImage>& image)
    : teldef_(teldef),
      route_(route),
      steps_(route.steps()),
      conditions_(std::move(conditions)),
      image_(image) {
    // The two transforms for millimetres stay unset on other routes, where nothing uses them.
    if (!isTelescope(route.start) && !isTelescope(route.stop)) return;
    toMillimetres_ = pixelToMillimetres(teldef);
    if (invertXform2d(&fromMillimetres_, &toMillimetres_))
        fail("The telescope's coordinates can't be converted.");
}

// Going down such a step gives the number of a pixel instead of a position with x and y.
bool Journey::leadsToPixels(int system) const {
    return route_.way() == Way::down && teldef_.trtypes[system] == trRawToDet &&
           teldef_.steps[system].rawtodet.variant == 1;
}

// Takes the last step away if it leads to pixel numbers, so that later conversions end one system
// higher with real positions. Returns whether it did. The journey stays shortened.
bool Journey::stopAbovePixels() {
    if (steps_.empty() || !leadsToPixels(steps_.back())) return false;
    steps_.pop_back();
    return true;
}

Position Journey::enter(const Position& position) const {
    switch (route_.start.kind) {
        case EndKind::radec:
            return image_->toPixel(position);
        case EndKind::telpol:
            return polarToPixel(teldef_, position);
        case EndKind::telxy:
            return apply(fromMillimetres_, position);
        default:
            return position;
    }
}

Position Journey::follow(Position position) {
    for (const int system : steps_) {
        if (leadsToPixels(system)) {
            const std::optional<int> pixel = findPixel(teldef_, system, position);
            // The pixel number travels as x. A position that hits no pixel becomes null, which
            // leave passes on.
            return pixel ? Position{static_cast<double>(*pixel), 0} : Position{};
        }
        position =
            coordchain::convertStep(teldef_, system, route_.way(), conditions_[system], position);
        logInfo(3) << "Beyond the step of system " << system << ": x=" << position.x
                   << ", y=" << position.y << std::endl;
    }
    return position;
}

Position Journey::leave(const Position& position) const {
    if (position.isNull()) return {};
    switch (route_.stop.kind) {
        case EndKind::radec:
            return image_->toRaDec(position);
        case EndKind::telpol:
            return pixelToPolar(teldef_, position);
        case EndKind::telxy:
            return apply(toMillimetres_, position);
        default:
            return position;
    }
}

Position Journey::convert(const Position& position) { return leave(follow(enter(position))); }

double Journey::convertLength(double length) const {
    if (route_.start.kind == EndKind::telxy) length /= teldef_.telescope.scale;
    if (route_.start.kind == EndKind::radec) length /= image_->pixelSize;
    const std::vector<double>& scales = teldef_.pixel_scales;
    // The scales are sizes of pixels. A length of 10 pixels of size 2 becomes 5 pixels of size 4,
    // whichever way the step goes.
    for (const int system : steps_)
        length *= route_.way() == Way::up ? scales[system] / scales[system + 1]
                                          : scales[system + 1] / scales[system];
    if (route_.stop.kind == EndKind::radec) length *= image_->pixelSize;
    if (route_.stop.kind == EndKind::telxy) length *= teldef_.telescope.scale;
    return length;
}

/// In the direction of the route. That of a SKYATT step is the one about its lower system's centre.
XFORM2D Journey::linearPart(int system) const {
    const TRSTEP& step = teldef_.steps[system];
    const coordchain::StepConditions& conditions = conditions_[system];
    const bool isUp = route_.way() == Way::up;
    if (teldef_.trtypes[system] != trSkyAtt) {
        // Segments count from the system's first one: with a first segment of 1, segment 3 has the
        // index 2. A multisegment step finds its row by the properties instead, and a basic step
        // has a single transform at 0.
        const long long segment = teldef_.trtypes[system] == trMultiseg
                                      ? findMultisegRow(&teldef_, system, conditions.properties)
                                      : conditions.segment - teldef_.systems[system].first_segment;
        const auto& xforms = isUp ? step.xforms : step.inverses;
        const bool hasSegments = teldef_.trtypes[system] != trBasic;
        return xforms.at(hasSegments ? static_cast<size_t>(segment) : 0);
    }
    // A SKYATT step has no stored transform. It is built from the attitude followed by the
    // alignment, and projected about the nominal pointing.
    const QUAT plane = conditions.attitude.then(step.skyatt.align.quat);
    PROJECTION projection;
    setProjection(&projection, &plane, &step.skyatt.nominal, conditions.velocityDirection, 0);
    XFORM2D xform;
    convertProjectionToXform2d(&xform, &projection);
    if (!isUp) invertXform2d(&xform, &xform);
    return xform;
}

// The order is that of a position: out of millimetres first, then the steps, then into the units
// of the end. On the sky the rotation of the image comes off last.
double Journey::convertAngle(double angle) const {
    if (route_.start.kind == EndKind::telxy) angle = turned(fromMillimetres_, angle);
    for (const int system : steps_) angle = turned(linearPart(system), angle);
    if (route_.stop.kind == EndKind::telxy) angle = turned(toMillimetres_, angle);
    if (route_.stop.kind == EndKind::radec) angle -= image_->rotation;
    // What comes back to 0 must not become 360 in a file.
    constexpr double rounding = 1e-8;
    // An angle of -1e-10 wraps to just below 360 and is returned as 0.
    const double turn = angles::wrapped(angle, 360);
    return turn > 360 - rounding ? 0 : turn;
}

/// A sector runs anticlockwise from its first angle to the second, so that a mirror swaps them.
std::pair<double, double> Journey::convertSector(double first, double second,
                                                 bool countsFromOwnAngle) const {
    // A whole turn lacks what rounding may take in a file: CFITSIO takes equal angles for nothing.
    constexpr double wholeTurn = 360 - 2e-8;
    // A sector from 350 to 10 is 10 - 350 + 360 = 20 degrees wide. One from 0 to 360 is cut to
    // slightly less than a whole turn.
    const double width = std::min(second - first + (second < first ? 360 : 0), wholeTurn);
    // The images of 0 and 90 degrees show the sense of turning: the sine of their difference is
    // positive after a rotation and negative after a mirror.
    const bool isMirrored = std::sin(angles::radians(convertAngle(90) - convertAngle(0))) < 0;
    double start = isMirrored ? second : first;
    if (!countsFromOwnAngle) {
        start = convertAngle(start);
    } else {
        // These angles count from the shape's own axis, so that a mirror only changes their sign:
        // 30 to 50 becomes -50 to -30. Subtracting from 0 avoids a negative zero.
        if (isMirrored) start = 0 - start;
        // Who reads a region on the sky turns these angles as all others.
        if (route_.stop.kind == EndKind::radec) start -= image_->rotation;
    }
    // The end isn't wrapped and may pass 360, which keeps it above the start.
    return {start, start + width};
}

Shape Journey::convert(const Shape& shape) {
    Shape converted = shape;
    std::vector<double>& parameters = converted.parameters;
    // The codes say what each parameter is. An x must have its y right behind it, and a sector's
    // first angle its second.
    for (size_t i = 0; i < parameters.size(); ++i) switch (shape.codeOf(i)) {
            case 'x': {
                const Position from{parameters[i], parameters[i + 1]};
                // The positions of a shape on the sky are pixels of the image already, and enter
                // would convert them a second time.
                const bool isPixel = route_.start.kind == EndKind::radec;
                const Position to = leave(follow(isPixel ? from : enter(from)));
                parameters[i] = to.x;
                parameters[i + 1] = to.y;
                break;
            }
            case 'l':
                parameters[i] = convertLength(parameters[i]);
                break;
            case 'a':
                parameters[i] = convertAngle(parameters[i]);
                break;
            case 's':
                std::tie(parameters[i], parameters[i + 1]) =
                    convertSector(parameters[i], parameters[i + 1], shape.hasOwnAngle());
                break;
            default:  // y has come with x, a sector's end with its start, and numbers stay
                break;
        }
    return converted;
}

}  // namespace plinvar
