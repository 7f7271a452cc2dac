/*
 * Reads the calibration of either imager from a FITS file into global blocks. read_kzh_cal_ and
 * read_wqj_cal_ open the file through readFile, compare it with operation_mode_, which must be set
 * by then, and let a parser read the header with a KeyReader; for the gas imager four maps follow.
 * Inside readFile failures travel as exceptions and end up in status, while the parsers and
 * read_binext_image_ pass a status along. Both imagers share telescope_, transform_, misalignment_
 * and the seed in cal_, so the file read last determines them.
 */
#include "calibrationfiles.h"

#include <algorithm>
#include <array>
#include <string>

#include "keywordcodes.h"
#include "libjyv/messages.h"
#include "stateblocks.h"
#include "unitfile.h"

using cfaces::fromPadded;
using morquet::Failure;
using morquet::readKey;
using morquet::require;
using morquet::requireKey;
using morquet::UnitFile;

namespace {

// Ties a keyword to the place that it fills; reading a table of these writes straight into the
// global blocks.
struct RealKey {
    const char* name;
    float* value;
};

// As the files have them, but for the alignment, which stands between these two groups.
const RealKey opticsKeys[] = {
    {"FC_X_SCL", &telescope_.fc_x_scl},       {"FC_Y_SCL", &telescope_.fc_y_scl},
    {"DET_ROTD", &telescope_.det_rot},        {"FOCALLEN", &telescope_.focal_length},
    {"OPTAXISX", &telescope_.opt_axis_det_x}, {"OPTAXISY", &telescope_.opt_axis_det_y}};
const RealKey detectorKeys[] = {
    {"DET_SCAL", &transform_.det_scale}, {"DET_XSIZ", &transform_.det_x_siz},
    {"DET_XCEN", &transform_.det_x_cen}, {"DETXPIX1", &transform_.det_x_pix1},
    {"DET_XSCL", &transform_.det_x_scl}, {"DET_YSIZ", &transform_.det_y_siz},
    {"DET_YCEN", &transform_.det_y_cen}, {"DETYPIX1", &transform_.det_y_pix1},
    {"DET_YSCL", &transform_.det_y_scl}, {"FOV_X_MM", &transform_.fov_x_mm},
    {"FOV_Y_MM", &transform_.fov_y_mm}};
const RealKey lineKeys[] = {{"CAL_KEV", &cal_.cal_kev},
                            {"CAL_ADU", &cal_.cal_adu},
                            {"CAL_NORM", &cal_.cal_norm},
                            {"CALRATIO", &cal_.cal_ratio}};
const RealKey ccdKeys[] = {
    {"N_ROWS", &wqj_ccd_.ccd_n_rows},     {"N_COLS", &wqj_ccd_.ccd_n_cols},
    {"ROW_SIZE", &wqj_ccd_.ccd_row_size}, {"COL_SIZE", &wqj_ccd_.ccd_col_size},
    {"ROW_GAP", &wqj_ccd_.ccd_row_gap},   {"COL_GAP", &wqj_ccd_.ccd_col_gap},
    {"R_WIDTH", &wqj_ccd_.ccd_r_width},   {"C_WIDTH", &wqj_ccd_.ccd_c_width},
    {"R_DEAD", &wqj_ccd_.ccd_r_dead},     {"C_DEAD", &wqj_ccd_.ccd_c_dead}};

/// The keywords of a header, read one after the other until one fails.
class KeyReader {
public:
    KeyReader(fitsfile* file, int* status) : file_(file), status_(status) {}

    template <std::size_t count>
    void read(const RealKey (&keys)[count]) const {
        for (const RealKey& key : keys) readKey(file_, key.name, *key.value, status_);
    }
    void readAlignment() const {
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j) {
                // ALIGNM12, with i = 0 and j = 1, goes to align[1][0], so that the columns lie one
                // after the other; align_t[0][1] gets the same value, as the transpose.
                const std::string name = "ALIGNM" + std::to_string(i + 1) + std::to_string(j + 1);
                readKey(file_, name, misalignment_.align[j][i], status_);
                misalignment_.align_t[i][j] = misalignment_.align[j][i];
            }
        }
    }
    void readCoefficients(int set) const {
        for (int i = 0; i < 6; ++i) {
            // Set 2 is read from COE_X2_A, COE_X2_B and COE_X2_C, then the same for COE_Y2; i = 4
            // is COE_Y2_B. invertPosition relies on this order, with each axis's constant first.
            const std::string axis = i < 3 ? "COE_X" : "COE_Y", name = axis + std::to_string(set);
            readKey(file_, name + "_" + "ABC"[i % 3], transform_.coe[set][i], status_);
        }
    }
    void readGeometry() const {
        read(opticsKeys);
        readAlignment();
        read(detectorKeys);
    }
    void readSeed() const {
        readKey(file_, "RAN_SEED", cal_.ran_seed, status_);
        cal_.seed = morquet::truncated(cal_.ran_seed);
    }

private:
    // Both belong to the caller and must outlive the reader; status_ carries a failure from one
    // read to the next.
    fitsfile* file_;
    int* status_;
};

void readDate(fitsfile* file, char* date, int length, int* status) {
    // DATE is optional, so without it this text stays and status doesn't change. The caller's date
    // is filled even if status was set before.
    std::string found = "NOT AVAILABLE";
    if (*status == 0)
        cfaces::guarded(status, [&] { morquet::findKey(file, "DATE", found, "DATE"); });
    cfaces::toPadded(found, date, length);
}

/// From a position on the detector back to the electronic one. Fails where there is no such way.
void invertPosition(int* status) {
    // The coefficients mean x = xa + xb * u + xc * v and y = ya + yb * u + yc * v; the inverse is
    // laid out alike. For 1, 2, 0, 3, 0, 4 the determinant is 8 and the inverse -0.5, 0.5, 0,
    // -0.75, 0, 0.25. Check: u = 2 gives x = 5, and -0.5 + 0.5 * 5 is 2 again.
    const auto& [xa, xb, xc, ya, yb, yc] = cal_.pos_coef;
    const float determinant = xb * yc - xc * yb;
    const auto set = [](const std::array<float, 6>& values) {
        std::copy(values.begin(), values.end(), cal_.pos_coef_inv);
    };
    if (determinant != 0)
        return set({(xc * ya - xa * yc) / determinant, yc / determinant, -(xc / determinant),
                    (yb * xa - xb * ya) / determinant, -(yb / determinant), xb / determinant});
    // pos_coef_inv is filled here, too, from the detector's centres and scales and without mixed
    // terms, but status tells of the failure.
    jyv::error(" ERROR: PARSE_CAL_DATA: Determinant is singular");
    *status = 1;
    set({transform_.det_x_cen * transform_.det_x_scl, transform_.det_x_scl, 0,
         transform_.det_y_cen * transform_.det_y_scl, 0, transform_.det_y_scl});
}

void checkPrimaryHeader(fitsfile* file, const std::string& message) {
    // The number of axes isn't used; asking for it shows whether the header can be read.
    int status = 0, axes = 0;
    require(fits_get_img_dim(file, &axes, &status), message);
}

// Prints the cause at once; message comes after it, when readFile reports the exception.
[[noreturn]] void failAfter(const std::string& cause, int status, const std::string& message) {
    jyv::error(cause);
    throw Failure(status, message);
}

/// The file must fit the events.
void checkGasImagerFile(fitsfile* file) {
    const std::string failure = "Error parsing KZH CAL file header";
    std::string instrument, method;
    int status = 0;
    readKey(file, "INSTRUME", instrument, &status);
    readKey(file, "POS_DET", method, &status);
    if (status) failAfter("Unable to get POS_DET or INSTRUME keyword", status, failure);
    // A differing method is only reported at first and thrown after the instrument's check, so
    // that a file wrong in both respects gets both messages.
    const bool hasMethod = morquet::positionMethodCode(method) == operation_mode_.pos_det;
    if (!hasMethod) jyv::error("Error: Cal and data file POS_DET differ; CAL: " + method);
    if (morquet::instrumentCode(instrument) != operation_mode_.instrument)
        failAfter("Error: Cal and data file INSTRUME differ; CAL: " + instrument, 1, failure);
    if (!hasMethod) throw Failure(1, failure);
}

// extension counts the primary header as 0, as read_binext_image_ expects, so 2 is the third unit
// of the file. map is the first element of a two-dimensional array.
struct MapExtension {
    int extension;
    float* map;
    const char* message;
};
const MapExtension maps[] = {{2, &cal_.gain_map[0][0], "Error reading KZH CAL file gain map"},
                             {4, &cal_.x_err_map[0][0], "Error reading KZH CAL file X error map"},
                             {6, &cal_.y_err_map[0][0], "Error reading KZH CAL file Y error map"},
                             {7, &cal_.rt_map[0][0], "Error reading KZH CAL file RT map"}};

/// Calls read(status) with the open file.
template <typename Read>
void readFile(const std::string& instrument, const std::string& name, int unit, int* status,
              Read read) {
    const auto report = [](const std::exception& error) { jyv::error(error.what()); };
    const auto readOpened = [&] {
        UnitFile file(unit, name, READONLY, "Unable to open " + instrument + " CAL file: " + name);
        checkPrimaryHeader(file, "Unable read " + instrument + " CAL file primary header");
        read(file);
        // Closed inside guarded, so that a failure to close reaches status like one of reading.
        require(file.close(), "Error closing " + instrument + " CAL file");
    };
    cfaces::guarded(status, readOpened, report);
}

}  // namespace

void read_kzh_cal_(const char* file, const int* unit, char* date, int* cal_x, int* cal_y,
                   int* status, int fileLength, int dateLength) {
    const std::string name = fromPadded(file, fileLength);
    if (*status) return jyv::error("Unable to open KZH CAL file: " + name);
    readFile("KZH", name, *unit, status, [&](fitsfile* opened) {
        checkGasImagerFile(opened);
        // The functions called below report through a status; require turns that into the
        // exception that ends the reading.
        int failed = 0;
        parse_kzhcal_header_(unit, date, cal_x, cal_y, &failed, dateLength);
        require(failed, "Error parsing KZH CAL file header");
        // Also the distance between rows in the maps, so it must equal their row length.
        constexpr int size = 256;
        for (const MapExtension& map : maps) {
            int nx = 0, ny = 0;
            read_binext_image_(unit, &map.extension, &size, &nx, &ny, map.map, &failed);
            require(failed, map.message);
        }
    });
}

void parse_kzhcal_header_(const int* unit, char* date, int* cal_x, int* cal_y, int* status,
                          int dateLength) {
    fitsfile* file = CUnit2FITS(*unit);
    readDate(file, date, dateLength, status);
    const KeyReader keys(file, status);
    keys.readGeometry();
    for (const int set : {1, 2}) keys.readCoefficients(set);
    readKey(file, "CAL_XO", *cal_x, status);
    readKey(file, "CAL_YO", *cal_y, status);
    keys.read(lineKeys);
    keys.readSeed();
    // Reset before the check, so that a failed header leaves no channels or offset of an earlier
    // file.
    cal_.rti_offset = 0;
    transform_.rti_channels = 0;
    if (*status) return;
    transform_.rti_channels = 256;
    constexpr float usualOffset = 119;
    cfaces::guarded(status, [&] {
        if (!morquet::findKey(file, "RTI_OFF", cal_.rti_offset, "RTI_OFF"))
            cal_.rti_offset = usualOffset;
    });
    if (*status) return;
    // Method 1 takes set 2, any other set 1. The copy must come before invertPosition, which works
    // on pos_coef.
    const int set = operation_mode_.pos_det == 1 ? 2 : 1;
    std::copy_n(transform_.coe[set], 6, cal_.pos_coef);
    invertPosition(status);
}

// Unlike read_kzh_cal_, clears status first, so an earlier failure doesn't stop it. The instrument
// is compared before anything is parsed, so a file of another one leaves the blocks alone.
void read_wqj_cal_(const char* file, const int* unit, char* date, int* status, int fileLength,
                   int dateLength) {
    *status = 0;
    readFile("WQJ", fromPadded(file, fileLength), *unit, status, [&](fitsfile* opened) {
        std::string instrument;
        requireKey(opened, "INSTRUME", instrument, "Unable to get INSTRUME keyword");
        const int code = morquet::instrumentCode(instrument);
        const bool isKnown = code > 0 && code < morquet::firstGasImager;
        const std::string difference =
            "           Cal and data file INSTRUME differ : " + instrument;
        if (!isKnown) {
            const std::string cause =
                "            ERROR: Dont recognize instrument : " + instrument;
            // With instrument -1 the cause is the only message; otherwise difference follows it.
            if (operation_mode_.instrument == -1) throw Failure(1, cause);
            failAfter(cause, 1, difference);
        }
        if (code != operation_mode_.instrument) throw Failure(1, difference);
        int failed = 0;
        parse_wqj_cal_hdr_(unit, date, &failed, dateLength);
        require(failed, "Error parsing WQJ CAL file header");
    });
}

void parse_wqj_cal_hdr_(const int* unit, char* date, int* status, int dateLength) {
    fitsfile* file = CUnit2FITS(*unit);
    readDate(file, date, dateLength, status);
    const KeyReader keys(file, status);
    keys.readGeometry();
    keys.read(ccdKeys);
    // The sets 0 to 3 just stay in transform_.coe; none is copied to pos_coef or inverted here.
    // Sets 1 and 2 replace those of a gas imager's file read before.
    for (int set = 0; set < 4; ++set) keys.readCoefficients(set);
    keys.readSeed();
}

void read_binext_image_(const int* unit, const int* extno, const int* maxdim, int* nx, int* ny,
                        float* array, int* status) {
    fitsfile* file = CUnit2FITS(*unit);
    long sizes[2] = {};
    int axes = 0, type = 0;
    // CFITSIO gives the primary header the number 1, hence the + 1. If status is set on entry,
    // neither call does anything.
    if (fits_movabs_hdu(file, *extno + 1, nullptr, status) ||
        fits_get_img_param(file, 2, &type, &axes, sizes, status))
        return;
    const auto fail = [&](const char* message) {
        jyv::error(message);
        *status = 10;
    };
    *nx = static_cast<int>(sizes[0]);
    *ny = static_cast<int>(sizes[1]);
    // axes is the true number although only two sizes were asked for, so a cube is refused here.
    // nx and ny are already set by then.
    if (axes != 2) return fail("Error reading in FITS image - NAXIS not equal to 2");
    if (sizes[0] > *maxdim || sizes[1] > *maxdim)
        return fail("Error reading in FITS image - NAXIES too large");
    int anyNull = 0;
    // Rows are maxdim apart in array, however wide the image is: with 256, the pixel at x = 3 and
    // y = 2, counted from 0, is element 2 * 256 + 3 = 515. Elements outside the image keep what
    // they held. A null value of 0 turns off the check for undefined pixels.
    fits_read_2d_flt(file, 0, 0, *maxdim, sizes[0], sizes[1], array, &anyNull, status);
}
