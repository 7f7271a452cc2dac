/// The way of a photon from the sky through the focal plane to a detector pixel, and back to a
/// pixel of the event list's image. missiondatabase.h tells of the frames.
#pragma once

#include <optional>

#include "arithmetic/plane.h"
#include "missiondatabase.h"

namespace tarnelc {

struct SkyDirection {
    double ra = 0, dec = 0;  ///< degrees
};

/// A pixel grid on the sky, without rotation. x grows with right ascension where its size is
/// positive.
struct SkyGrid {
    SkyDirection reference;
    plane::Vector referencePixel, pixelSize;  ///< the size in degrees
};

/// Projects so that distances from the reference are kept.
plane::Vector sky_to_offset_pixels(const SkyDirection& direction, const SkyGrid& grid);

/// Turns a position in pixels that are the ratio higher than wide.
plane::Vector rotate_scaled(plane::Vector pixel, plane::Turn turn, double ratio);

/// The number without its fraction, or none for one that no int holds.
std::optional<int> wholeNumber(double number);

struct Pixel {
    int x, y;

    bool operator==(const Pixel&) const = default;
};

class Frames {
public:
    /// The roll angle is in degrees.
    Frames(const s_mdb& mdb, const SkyDirection& pointing, double roll);

    plane::Vector skyOffset(const SkyDirection& direction) const;
    plane::Vector focalPosition(plane::Vector skyOffset) const;
    /// From the optical axis, in arcmin.
    plane::Vector offAxis(plane::Vector focal) const;
    std::optional<Pixel> detectorPixel(plane::Vector focal) const;
    /// The place in a detector pixel that is the shares of its width and height from its corner.
    plane::Vector insidePixel(const Pixel& pixel, plane::Vector shares) const;
    /// A pixel of the event list's image.
    std::optional<Pixel> skyPixel(plane::Vector focal) const;

private:
    const s_mdb& mdb_;
    const SkyGrid sky_;
    const plane::Turn roll_;
};

/// Whether a place in the focal plane is on the detector, and not beyond the field's radius.
bool in_field_of_view(const s_mdb& mdb, plane::Vector focal);
/// Whether the instrument map has a live pixel there.
bool in_instrument_map(const s_mdb& mdb, plane::Vector focal);
/// By the map, or without one by the field of view.
bool isSeen(const s_mdb& mdb, plane::Vector focal);

}  // namespace tarnelc
