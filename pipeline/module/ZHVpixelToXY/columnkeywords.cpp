/*
 * Writes into the header of an event table how the pixel numbers in its coordinate columns
 * translate into millimetres or degrees, and where the calibration pixel lies. writeColumnKeywords
 * gets one Axis per column from findAxes, looks up the column's number and lets describe change
 * its keywords through a ColumnHeader. writeProjection then adds the type of the sky projection to
 * X and Y, and writeCalibrationPixel comes last. A failure in a column's keywords is only a
 * warning, while errors in the last two steps are handed to check. No step moves within the file,
 * so the event table has to be the current HDU on entry.
 */
#include "columnkeywords.h"

#include <cstdio>
#include <string>

#include "arithmetic/angles.h"
#include "eventbank/tablecolumns.h"
#include "fitscalls/fitscalls.h"
#include "libqwt/fitshelpers.h"
#include "modulework/modulework.h"

using modulework::check;
using modulework::formatted;

namespace {

const char* const name = "ZHVpixelToXY";

/// A column with one of a frame's coordinates.
struct Axis {
    const char* column;
    int firstPixel, size;
    double centre;     ///< in pixels
    double reference;  ///< the value there
    double scale;      ///< of a pixel
    // In pixels of the column's own frame, so findAxes has to carry the detector's optical axis
    // over to the focal plane and the sky.
    double opticalAxis;
    // Selects the unit named in the comments and the number of decimals of TCDLT.
    bool isInMillimetres;
};

/// Changes keywords of a column that the header has, and shows them.
class ColumnHeader {
public:
    ColumnHeader(fitsfile* events, int column) : events_(events), column_(column) {}

    // The column number is appended to the key, so TLMIN for column 12 becomes TLMIN12. CFITSIO
    // calls do nothing once the status is an error, so after a first failure the later keywords
    // stay unchanged, although their lines are still printed.
    void set(const char* key, int value, const std::string& comment) {
        const std::string whole = key + std::to_string(column_);
        // Modifying, unlike updating, reports an error for a keyword that is absent and doesn't
        // add it.
        fits_modify_key_lng(events_, whole.c_str(), value, comment.c_str(), &status_);
        std::printf("  %-8s = %20d / %s\n", whole.c_str(), value, comment.c_str());
    }
    void set(const char* key, double value, int decimals, const std::string& comment) {
        const std::string whole = key + std::to_string(column_);
        // Fixed-point with the same decimals as the printed line, so the log shows the digits that
        // the header gets.
        fits_modify_key_fixdbl(events_, whole.c_str(), value, decimals, comment.c_str(), &status_);
        std::printf("  %-8s = %20.*f / %s\n", whole.c_str(), decimals, value, comment.c_str());
    }
    int status() const { return status_; }

private:
    fitsfile* events_;
    int column_, status_ = 0;
};

void describe(fitsfile* events, int column, const Axis& axis) {
    const std::string of = axis.column;
    ColumnHeader header(events, column);
    header.set("TLMIN", axis.firstPixel, "minimum legal value for " + of);
    // The last pixel is included: a first pixel of 1 and a size of 1000 give 1 + 1000 - 1 = 1000.
    header.set("TLMAX", axis.firstPixel + axis.size - 1, "maximum legal value for " + of);
    header.set("TCRPX", axis.centre, 1, of + " reference pixel");
    header.set("TCRVL", axis.reference, 5,
               of + " reference pixel value " + (axis.isInMillimetres ? "(mm)" : "(deg)"));
    // Pixels in degrees need the two extra decimals: a scale of 0.0002895 would be cut to 0.00029
    // with five.
    if (axis.isInMillimetres)
        header.set("TCDLT", axis.scale, 5, of + " pixel scale (mm/pixel)");
    else
        header.set("TCDLT", axis.scale, 7, of + " pixel scale (deg/pixel)");
    header.set("OPTIC", axis.opticalAxis, 2, of + " of the optical axis (pixel)");
    if (header.status() == 0) return;
    // Takes the ignored error off CFITSIO's message stack, so that it doesn't turn up beside a
    // later one. The status itself ends with this ColumnHeader, and the next column starts from 0
    // again.
    fits_clear_errmsg();
    std::fprintf(stderr, "%s: WARNING: updating keyword for %s faild (ignored)\n", name,
                 axis.column);
}

/// The two columns of a frame whose pixels are seen as angles.
struct Point {
    double x = 0, y = 0;
};
// Pixel size over focal length, both in the same unit of length, is the small angle in radians
// that a pixel spans. A pixel of 0.05 at a focal length of 5000 gives 0.00001 radians, or about
// 0.000573 degrees. The x scale is negative because right ascension grows to the left in an image
// with north up.
std::pair<Axis, Axis> angularAxes(const char* x, const char* y, const teldef_coord_system& frame,
                                  double focalLength, const Point& reference,
                                  const Point& opticalAxis) {
    return {{x, frame.xpix1, frame.xsiz, frame.xcen, reference.x,
             -angles::degrees(frame.xscl / focalLength), opticalAxis.x, false},
            {y, frame.ypix1, frame.ysiz, frame.ycen, reference.y,
             angles::degrees(frame.yscl / focalLength), opticalAxis.y, false}};
}

std::vector<Axis> findAxes(const teldef_coord_record& teldef, const AtEuler& attitude,
                           const double skyReference[3]) {
    const teldef_coord_mission& known = *teldef.mission;
    Point focal, sky;
    norv_det2foc(&teldef, known.optaxisx, known.optaxisy, &focal.x, &focal.y);
    norv_det2sky(&teldef, &attitude, skyReference, known.optaxisx, known.optaxisy, &sky.x, &sky.y);
    // The empty reference is 0, 0, so FOCX and FOCY count degrees from the frame's centre, while X
    // and Y below start from the reference's right ascension and declination.
    const auto [focx, focy] = angularAxes("FOCX", "FOCY", known.foc, known.focallen, {}, focal);
    const auto [x, y] =
        angularAxes("X", "Y", known.sky, known.focallen, {skyReference[0], skyReference[1]}, sky);
    // Detector scales are used as they are, without the focal length and without a change of sign,
    // since these columns are described in millimetres.
    const teldef_coord_system& det = known.det;
    return {{"DETX", det.xpix1, det.xsiz, det.xcen, 0, det.xscl, known.optaxisx, true},
            {"DETY", det.ypix1, det.ysiz, det.ycen, 0, det.yscl, known.optaxisy, true},
            focx,
            focy,
            x,
            y};
}

/// How X and Y lie on the sky: in a projection that is turned against the reference's roll.
void writeProjection(fitsfile* events, double roll) {
    const int x = zhvevents::columnNumber(events, "X"), y = zhvevents::columnNumber(events, "Y");
    // A projection needs both axes, so a table with only one of them gets no projection keywords,
    // and that is no error.
    if (x <= 0 || y <= 0) return;
    const std::string ofX = std::to_string(x), ofY = std::to_string(y);
    int status = 0;
    // Updating adds a keyword that is absent, so these needn't be in the header beforehand. The
    // types are the FITS names for right ascension and declination in a tangent-plane projection.
    fits_update_key_str(events, ("TCTYP" + ofX).c_str(), "RA---TAN", "X coordinate type", &status);
    fits_update_key_str(events, ("TCTYP" + ofY).c_str(), "DEC--TAN", "Y coordinate type", &status);
    // The rotation belongs to the declination axis and is the roll with its sign turned: 30
    // becomes -30.00000. Subtracting from 0 keeps a roll of 0 a plain 0, where negating it would
    // give minus zero.
    fits_update_key_fixdbl(events, ("TCROT" + ofY).c_str(), 0 - roll, 5, "Sky rotation (deg)",
                           &status);
    fitscalls::addEquinox(events, &status);
    // One check is enough for the whole sequence, because the status is passed along and the first
    // error stays in it.
    check(status, "fits_update_key('TCTYP', 'TCROT', 'EQUINOX')");
}

// The integers go through a table and the roll is written on its own, as it is a double with one
// decimal.
void writeCalibrationPixel(fitsfile* events, const teldef_coord_mission& known) {
    const struct {
        const char* key;
        int value;
        const char* comment;
    } keys[] = {
        {"CALPIXEL", known.calpixel, "ID number of the calibration pixel"},
        {"CAL_DETX", known.cal_detx, "DET X value for the calibration pixel"},
        {"CAL_DETY", known.cal_dety, "DET Y value for the calibration pixel"},
        {"CAL_FOCX", known.cal_focx, "FOC X value for the calibration pixel"},
        {"CAL_FOCY", known.cal_focy, "FOC Y value for the calibration pixel"},
        {"CAL_X", known.cal_x, "SKY X value for the calibration pixel"},
        {"CAL_Y", known.cal_y, "SKY Y value for the calibration pixel"},
    };
    int status = 0;
    // TINT tells the writer that the pointer leads to an int, so the table's value must keep that
    // type. Checking inside the loop lets the message name the keyword that failed.
    for (const auto& [key, value, comment] : keys)
        check(zjfits_del_write_key(events, TINT, key, &value, comment, &status),
              formatted("zjfits_del_write_key('%s')", key));
    check(zjfits_del_write_key_fixdbl(events, "CAL_ROLL", known.cal_roll, 1,
                                      "ROLL  value for the calibration pixel", &status),
          "zjfits_del_write_key('CAL_ROLL')");
}

}  // namespace

void zhvcoordinates::writeColumnKeywords(fitsfile* events, const teldef_coord_record& teldef,
                                         const AtEuler& meanAttitude,
                                         const double skyReference[3]) {
    std::printf("\n%s: updating header keywords ...\n\n", name);
    for (const Axis& axis : findAxes(teldef, meanAttitude, skyReference)) {
        const int column = zhvevents::columnNumber(events, axis.column);
        // A column that the table hasn't got is passed over without a message.
        if (column > 0) describe(events, column, axis);
    }
    writeProjection(events, skyReference[2]);
    writeCalibrationPixel(events, *teldef.mission);
}
