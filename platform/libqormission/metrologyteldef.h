/// What telescope definitions tell about the metrology of the optical bench: where each camera and
/// each unit of the hard X-ray imager is. Keywords of the primary header, all required:
///
///     TELESCOP, INSTRUME
///     X_POS, Y_POS, Z_POS   position in the satellite frame, mm
///     ROT_ANGL              rotation of the pixel axes, degrees counter-clockwise
///     X_SIGN, Y_SIGN        cameras: direction of the pixel axes, 1 or -1
///     PIX_SIZE              cameras: mm per pixel
///     X_CEN, Y_CEN          cameras: the pixel at the position above
///     X_SIZE, Y_SIZE        imager units: extent of the detector, mm
#pragma once

#include <iosfwd>
#include <string>

#pragma GCC visibility push(default)
namespace qormission::teldef {

/// A metrology camera.
struct VONKTelDef {
    VONKTelDef() = default;
    VONKTelDef(const std::string& file, int unitNumber);

    std::string telescope, instrument;
    int unit = 0;
    double x_pos = 0, y_pos = 0, z_pos = 0;
    double rot_angle = 0;
    long long x_sign = 1, y_sign = 1;
    double pix_size = 0;
    double x_cen = 0, y_cen = 0;
};

/// A unit of the hard X-ray imager.
struct JVDTelDef {
    JVDTelDef() = default;
    JVDTelDef(const std::string& file, int unitNumber);

    std::string telescope, instrument;
    int unit = 0;
    double x_pos = 0, y_pos = 0, z_pos = 0;
    double rot_angle = 0;
    double x_size = 0, y_size = 0;
};

/// One member a line; this serves the log's streams too.
std::ostream& operator<<(std::ostream& stream, const VONKTelDef& definition);
std::ostream& operator<<(std::ostream& stream, const JVDTelDef& definition);

}  // namespace qormission::teldef
#pragma GCC visibility pop
