/*
 * Works out the resting layout of the bench from the definitions of the cameras and the imager
 * unit: the turns between frames, the baseline between the cameras and the vector from the
 * detector's centre to their middle. The constructor first looks up the coordinate systems it
 * needs, then builds each vector on earlier ones, so its assignments can't be reordered freely.
 * Displacements are later measured against this state.
 */
#include "geometry.h"

#include <ostream>

#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logDebug;
using namespace plane;

namespace vonk2det {

namespace {

// The result is used directly as an index into the definition's systems, which relies on fail not
// returning.
int findSystem(const TELDEF2& teldef, const std::string& name, const std::string& teldefName) {
    const int system = getCoordSystemNumberFromName(&teldef, name.c_str());
    if (system < 0)
        fail("Cannot find " + name + " coordinate system in JVD TelDef file " + teldefName + ".");
    return system;
}

/// The centre of the detector's extent along one axis.
double extentCentre(int firstPixel, double size, double scale) {
    return 0.5 * firstPixel + 0.5 * size / scale;
}

}  // namespace

VONKJVDGeometry::VONKJVDGeometry(const qormission::teldef::VONKTelDef& vonk1,
                                 const qormission::teldef::VONKTelDef& vonk2,
                                 const qormission::teldef::JVDTelDef& jvd, const TELDEF2& teldef,
                                 const std::string& startsys, const std::string& teldefName) {
    const COORDDEF& raw = teldef.systems[findSystem(teldef, "RAW", teldefName)];
    const int detSystem = findSystem(teldef, "DET", teldefName);
    const COORDDEF& det = teldef.systems[detSystem];
    // A step is indexed by the system it starts from, so steps[detSystem] leads to FOC only if FOC
    // has the next number.
    if (findSystem(teldef, "FOC", teldefName) != detSystem + 1)
        fail("FOC does not follow DET in JVD TelDef file " + teldefName + ".");
    const TRBASIC& detToFoc = teldef.steps[detSystem].basic;

    rot_vonk1 = turnByDegrees(vonk1.rot_angle);
    rot_vonk2 = turnByDegrees(vonk2.rot_angle);
    rot_jvd = turnByDegrees(jvd.rot_angle);
    rot_foc = turnByDegrees(detToFoc.rotation);
    r12 = {vonk2.x_pos - vonk1.x_pos, vonk2.y_pos - vonk1.y_pos};

    // Whole numbers stand for the middles of pixels, hence the size less one: 64 pixels from 1 on
    // have their centre at 1 + 31.5 = 32.5.
    raw_cen = {raw.first_x + 0.5 * (raw.x_size - 1), raw.first_y + 0.5 * (raw.y_size - 1)};
    raw_jvd = {extentCentre(raw.first_x, jvd.x_size, raw.x_scale),
               extentCentre(raw.first_y, jvd.y_size, raw.y_scale)};
    // A centre at 32.5 against an extent centred on 30.5 gives 2 pixels, or 1 mm at 0.5 mm per
    // pixel.
    offset_px = raw_cen - raw_jvd;
    offset_mm_raw = {raw.x_scale * offset_px.x, raw.y_scale * offset_px.y};

    // The two branches find the same vector from different sources. RAW turns the offset between
    // pixel grid and extent by the unit's angle; FOC ignores that offset and takes the one of the
    // DET to FOC step, turned first and then scaled with DET's mm per pixel. The zeros logged for
    // RAW mark values that play no part there.
    if (startsys == "RAW") {
        offset_mm = rot_jvd(offset_mm_raw);
        logDebug() << "rot_angle_foc=" << detToFoc.rotation
                   << " x_offset_foc=0 y_offset_foc=0 x_scale_det=0 y_scale_det=0" << std::endl;
    } else if (startsys == "FOC") {
        const Vector turned = rot_foc({detToFoc.x_offset, detToFoc.y_offset});
        offset_mm = {det.x_scale * turned.x, det.y_scale * turned.y};
        logDebug() << "rot_angle_foc=" << detToFoc.rotation << " x_offset_foc=" << detToFoc.x_offset
                   << " y_offset_foc=" << detToFoc.y_offset << " x_scale_det=" << det.x_scale
                   << " y_scale_det=" << det.y_scale << std::endl;
    } else {
        fail("Starting coordinate system " + startsys + " is not supported.");
    }
    const Vector middle{0.5 * (vonk1.x_pos + vonk2.x_pos), 0.5 * (vonk1.y_pos + vonk2.y_pos)};
    // This needs offset_mm from the branch above. shiftFromBoth forms the detector's position by
    // the same sum, and the two must stay alike for a bench at rest to give no shift.
    cam_jvd = middle - (Vector{jvd.x_pos, jvd.y_pos} + offset_mm);
}

std::ostream& operator<<(std::ostream& stream, const VONKJVDGeometry& geometry) {
    // Holds the vectors only, not the turns; a new member of the geometry appears in the log only
    // if it gets a line here.
    const struct {
        const char* name;
        double value;
    } lines[] = {
        {"r12x", geometry.r12.x},
        {"r12y", geometry.r12.y},
        {"raw_xcen", geometry.raw_cen.x},
        {"raw_ycen", geometry.raw_cen.y},
        {"raw_xjvd", geometry.raw_jvd.x},
        {"raw_yjvd", geometry.raw_jvd.y},
        {"x_offset_px", geometry.offset_px.x},
        {"y_offset_px", geometry.offset_px.y},
        {"x_offset_mm_raw", geometry.offset_mm_raw.x},
        {"y_offset_mm_raw", geometry.offset_mm_raw.y},
        {"x_offset_mm", geometry.offset_mm.x},
        {"y_offset_mm", geometry.offset_mm.y},
        {"x_cam_jvd", geometry.cam_jvd.x},
        {"y_cam_jvd", geometry.cam_jvd.y},
    };
    stream << "\n\nDerived VONK & JVD geometric properties:\n";
    for (const auto& [name, value] : lines) stream << "  " << name << ": " << value << '\n';
    return stream << std::flush;
}

}  // namespace vonk2det
