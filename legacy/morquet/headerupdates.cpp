/*
 * Writes keywords and history records into FITS headers through entry points with Fortran-style
 * arguments: pointers, and texts with a length beside them. The larger ones wrap the caller's
 * status in a HeaderWriter, read their numbers from shared blocks such as transform_, aspect_ and
 * operation_mode_, and hand lists of HeaderKey to the writer, so the blocks must be filled before
 * the call. In the detector and PI updates the records of source files come first, and a failure
 * up to the clearing is reported and reset so that later steps still run. Between calls only
 * keptCoordpro stays, which carries a value from one update_coordpro_ to the next.
 */
#include "headerupdates.h"

#include <cstdio>
#include <string>
#include <vector>

#include "arithmetic/angles.h"
#include "headerkeys.h"
#include "libjyv/messages.h"
#include "stateblocks.h"
#include "unitfile.h"

using cfaces::fromPadded;
using morquet::HeaderKey;
using morquet::HeaderWriter;
using morquet::numbered;
using morquet::truncated;

namespace {

/// The task's name in a column of its own.
std::string taskColumn(std::size_t width) {
    // Padded or cut to exactly the width, so the colon after it stands in the same place for every
    // task: with 14, a name of three letters gets 11 blanks and one of 16 letters loses two.
    std::string name = jyv::taskName();
    name.resize(width, ' ');
    return name;
}

/// A file with its date, as the records name both.
struct Source {
    // kind is the word before FILE in the records: CAL, GAIN or ATT.
    std::string kind, file, date;

    // With CAL and a width of 14 the name starts at letter 27. It isn't cut here, so the result
    // can be longer than one card holds.
    std::string fileRecord(std::size_t taskWidth) const {
        return taskColumn(taskWidth) + ": " + kind + " FILE: " + file;
    }
    // With CAL and a width of 14, 37 letters stand before the date.
    std::string dateRecord(std::size_t taskWidth) const {
        return taskColumn(taskWidth) + ": " + kind + " FILE DATE STAMP: " + date;
    }
};

// The lengths tell where the texts end. The result owns its strings and doesn't depend on the
// caller's buffers.
Source named(const char* kind, const char* file, int fileLength, const char* date, int dateLength) {
    return {kind, fromPadded(file, fileLength), fromPadded(date, dateLength)};
}

// Decimals for float values, by the kind of update; int and text values have no use for them.
constexpr int axisDecimals = 8, skyDecimals = 6, offsetDecimals = 5;
// Widths of the task's column: 12 in the records that writeSources puts in reserved places, 14
// elsewhere, so the colon is letter 13 or 15.
constexpr std::size_t reserveTask = 12, recordTask = 14;

/// The file's name under one keyword and its date under another.
void writeSource(const HeaderWriter& header, const std::string& fileKey, const std::string& dateKey,
                 const Source& source) {
    // Only the file's name can grow long, so it goes through updateText with its further cards,
    // while the date is an ordinary text value.
    header.updateText(fileKey, source.fileRecord(recordTask));
    header.update({{dateKey, source.dateRecord(recordTask), ""}});
}

/// What the keywords tell of a detector's axis.
struct DetectorAxis {
    std::string name;
    // The table column's number, which ends keywords such as OPTICn, TLMINn and TCRPXn.
    int column;
    float optic, size, centre, firstPixel, scale;

    // The caller gives the key because one size stands under several names: for X these are
    // AXLEN1, DET_XSIZ and the column's TLMAXn.
    HeaderKey sizeKey(const std::string& key) const {
        return {key, truncated(size), "Detector " + name + " address space size"};
    }
    HeaderKey centreKey(const std::string& key) const {
        return {key, centre, "Detector " + name + " ref pixel (center of address space)"};
    }
    HeaderKey firstPixelKey(const std::string& key) const {
        return {key, truncated(firstPixel), "Detector " + name + " first pixel enumeration"};
    }
    HeaderKey scaleKey(const std::string& key) const {
        return {key, scale, "Detector " + name + " pixel scale (mm/pixel)"};
    }
    HeaderKey opticKey() const {
        return {numbered("OPTIC", column), optic,
                "Optical axis " + name + " in detector coords (pixels)"};
    }
    // With a reference value of 0 the FITS rule TCRVL + TCDLT * (pixel - TCRPX) counts from the
    // centre: for a centre of 600.5 and a scale of 0.25, pixel 604.5 lies at 1. 0.F rather than 0
    // picks the float in HeaderKey's value.
    HeaderKey zeroKey(const std::string& referencePixel) const {
        return {numbered("TCRVL", column), 0.F,
                "Detector " + name + " " + referencePixel + " value (pixels)"};
    }
};

// Copies the shared blocks when it is made, so later changes to them don't show. The initializers
// must keep the order of DetectorAxis's fields: five of them are floats in a row, and the compiler
// wouldn't notice a swap.
struct DetectorAxes {
    DetectorAxis x{"X",
                   operation_mode_.col_det_x,
                   telescope_.opt_axis_det_x,
                   transform_.det_x_siz,
                   transform_.det_x_cen,
                   transform_.det_x_pix1,
                   transform_.det_x_scl};
    DetectorAxis y{"Y",
                   operation_mode_.col_det_y,
                   telescope_.opt_axis_det_y,
                   transform_.det_y_siz,
                   transform_.det_y_cen,
                   transform_.det_y_pix1,
                   transform_.det_y_scl};
};

// Size, centre, first pixel and scale under fixed names, without a column's number. columnKeys
// tells the same values for the table's columns.
std::vector<HeaderKey> geometryKeys(const DetectorAxes& axes) {
    const auto& [x, y] = axes;
    return {x.sizeKey("AXLEN1"),         y.sizeKey("AXLEN2"),         x.sizeKey("DET_XSIZ"),
            y.sizeKey("DET_YSIZ"),       x.centreKey("DET_XCEN"),     y.centreKey("DET_YCEN"),
            x.firstPixelKey("DETXPIX1"), y.firstPixelKey("DETYPIX1"), x.scaleKey("DET_XSCL"),
            y.scaleKey("DET_YSCL")};
}

// Channels count from 0, so the last is one less than their number: 1024 channels give TLMIN 0 and
// TLMAX 1023.
std::vector<HeaderKey> piLimits() {
    const int column = operation_mode_.col_pi;
    return {
        {numbered("TLMIN", column), 0, "First PI channel enumeration"},
        {numbered("TLMAX", column), transform_.pi_channels - 1, "Last  PI channel enumeration"}};
}

// Counts as piLimits does, but for the RTI column, which only update_kzh_axis_key_ describes.
std::vector<HeaderKey> rtiLimits() {
    const int column = operation_mode_.col_rti;
    return {
        {numbered("TLMIN", column), 0, "First RTI channel enumeration"},
        {numbered("TLMAX", column), transform_.rti_channels - 1, "Last  RTI channel enumeration"}};
}

/// How to read the detector's columns.
std::vector<HeaderKey> columnKeys(const DetectorAxes& axes, const std::string& referencePixel) {
    // TLMAX takes the size itself, which is the last pixel where the first one is 1. The channels
    // differ, as they start at 0.
    const auto& [x, y] = axes;
    return {x.firstPixelKey(numbered("TLMIN", x.column)),
            x.sizeKey(numbered("TLMAX", x.column)),
            y.firstPixelKey(numbered("TLMIN", y.column)),
            y.sizeKey(numbered("TLMAX", y.column)),
            x.centreKey(numbered("TCRPX", x.column)),
            y.centreKey(numbered("TCRPX", y.column)),
            x.zeroKey(referencePixel),
            y.zeroKey(referencePixel),
            x.scaleKey(numbered("TCDLT", x.column)),
            y.scaleKey(numbered("TCDLT", y.column)),
            {"FOV_X_MM", transform_.fov_x_mm, "Detector X field of view (mm)"},
            {"FOV_Y_MM", transform_.fov_y_mm, "Detector Y field of view (mm)"},
            {"RAN_SEED", truncated(cal_.ran_seed), "Random number generator seed"}};
}

// Resets the caller's status after a message, since any value but 0 would keep the following
// keywords from being written. It can't tell a failed record from a status that the caller came
// with.
void clearAfterRecords(int* status) {
    if (*status == 0) return;
    jyv::error("Error writing history cards");
    *status = 0;
}

struct Sources {
    Source calibration, gain;
};

/// Names the files in the places kept for them, or else the calibration file under its own
/// keywords.
void writeSources(const HeaderWriter& header, const Sources& sources, bool fillsReserve,
                  const std::string& camera) {
    // Only the calibration file is named on this way, for instance under KZHLIN1 and KZHLIN2; the
    // gain file isn't used.
    if (!fillsReserve)
        return writeSource(header, camera + "LIN1", camera + "LIN2", sources.calibration);
    // Counts on through both files: calibration takes places 1 and 2 for name and date, gain 3 and
    // 4. describeFixedColumns counts on this order.
    int reserve = 1;
    for (const Source& source : {sources.calibration, sources.gain}) {
        header.fillReserve({reserve++}, source.fileRecord(reserveTask));
        header.fillReserve({reserve++}, source.dateRecord(reserveTask));
    }
}

void addPiHistory(const HeaderWriter& header) {
    char time[40] = "";
    // A status of its own keeps trouble with the clock away from the caller's. time starts as an
    // empty text, so the record can be built in any case.
    int isLocal = 0, status = 0;
    fits_get_system_time(time, &isLocal, &status);
    header.addHistory("PI column last updated on " + std::string(time) + " using wqj_pi v1.2");
}

void updateAxes(const HeaderWriter& header, bool fillsReserve,
                const std::vector<std::vector<HeaderKey>>& groups) {
    // The geometry goes first and only together with filled places; the groups follow in the order
    // given.
    if (fillsReserve) header.update(geometryKeys(DetectorAxes()));
    for (const std::vector<HeaderKey>& keys : groups) header.update(keys);
    // One check serves all groups, as a failure stays in the status and ends later writing. It
    // isn't reset here, so the caller sees it.
    if (header.hasFailed()) jyv::error("Error updating detector keywords");
}

/// What the last call of update_coordpro_ set or read.
std::string keptCoordpro;

void updateCoordpro(fitsfile* file, int mode, bool hasFailed, int* status) {
    // The file's own value is only remembered here, so that a later call with a mode below 0 and
    // no failure can write it back.
    if (mode < 0 && hasFailed) {
        morquet::readKey(file, "COORDPRO", keptCoordpro, status);
        return;
    }
    constexpr std::size_t longestName = 19;
    // A mode below 0 gets this far only without a failure, and then the kept value is written
    // again. A task's name is cut after 19 letters.
    const std::string value =
        mode > 0    ? hasFailed ? "FILE_ERROR" : jyv::taskName().substr(0, longestName)
           : mode == 0 ? hasFailed ? "CAL_ERROR" : "SUSPECT1"
                    : keptCoordpro;
    // This call changes a keyword but never adds one, and "&" leaves its comment alone. The value
    // is remembered only once it is in the header.
    if (fits_modify_key_str(file, "COORDPRO", value.c_str(), "&", status) == 0)
        keptCoordpro = value;
}

// The numbers 5 and 6 go on from update_pi_axis_key_, where file, date, scale and offset take
// WQJPI1 to WQJPI4. One more record there would collide with these.
void describeCcdCorrection(const HeaderWriter& header, bool isToLaunch) {
    const std::string epoch = isToLaunch ? "launch value" : "observation epoch";
    header.update({{"WQJPI5", "WQJ CTI/Gain corrected to " + epoch, ""}});
    // Without such a mode the keyword is removed, so a header that is updated again doesn't keep
    // the record of an earlier run.
    if (cal_.gain_corr_mode > 0)
        header.update({{"WQJPI6",
                        "New formula for WQJ " + std::to_string(cal_.gain_corr_mode) +
                            "-CCD mode CTI/gain correction used",
                        ""}});
    else
        header.remove({"WQJPI6"});
}

void writeFixedAspect(const HeaderWriter& header) {
    char angles[80];
    const float* const euler = aspect_.fixed_euler;
    // Each number takes a blank and at least nine places: 12.5, -3.25 and 90 give "   12.5000
    // -3.2500   90.0000", 30 letters. Huge values are cut at the end of the buffer.
    std::snprintf(angles, sizeof angles, " %9.4f %9.4f %9.4f", double{euler[0]}, double{euler[1]},
                  double{euler[2]});
    const std::string task = taskColumn(recordTask);
    // The same two keywords that name the attitude file otherwise, so a header tells of one or the
    // other. The second text has 14 + 1 + 10 + 30 = 55 letters for usual angles.
    header.update({{"ASPECT1", task + ": FIXED ASPECT PERFORMED USING EULER ANGLES: ", ""},
                   {"ASPECT2", task + ":" + std::string(10, ' ') + angles, ""}});
}

// Goes through updateValues, so these comments serve only keywords that are added.
std::vector<HeaderKey> pointingKeys() {
    return {{"RA_PNT", aspect_.mean_ra, "File average value of RA (degrees)"},
            {"DEC_PNT", aspect_.mean_dec, "File average value of DEC (degrees)"},
            {"PA_PNT", aspect_.mean_roll, "File average value of ROLL (degrees)"},
            {"RA_PNTE", aspect_.ra_sigma, "File standard deviation of RA (degrees)"},
            {"DEC_PNTE", aspect_.dec_sigma, "File standard deviation of DEC (degrees)"},
            {"PA_PNTE", aspect_.roll_sigma, "File standard deviation of ROLL (degrees)"},
            {"RA__MEAN", aspect_.bin_mean_ra, "Mean pointing RA (degrees)"},
            {"DEC_MEAN", aspect_.bin_mean_dec, "Mean pointing DEC (degrees)"}};
}

// Goes through update, which replaces comments, too. The limits start at the detector's first
// pixel from transform_, while sizes, scales and reference values come from aspect_.
std::vector<HeaderKey> skyColumnKeys() {
    const int x = operation_mode_.col_sky_x, y = operation_mode_.col_sky_y;
    return {
        {numbered("TCRPX", x), aspect_.sky_x_ref_pix, "Sky X axis reference pixel"},
        {numbered("TCRPX", y), aspect_.sky_y_ref_pix, "Sky Y axis reference pixel"},
        {numbered("TCRVL", x), aspect_.sky_ref_ra, "Sky X coordinate at reference pixel (degrees)"},
        {numbered("TCRVL", y), aspect_.sky_ref_dec,
         "Sky Y coordinate at reference  pixel (degrees)"},
        {numbered("TCDLT", x), aspect_.sky_x_scale, "Sky X pixel scale (degrees/pixel)"},
        {numbered("TCDLT", y), aspect_.sky_y_scale, "Sky Y pixel scale (degrees/pixel)"},
        {numbered("TLMIN", x), truncated(transform_.det_x_pix1), "Sky X first pixel enumeration"},
        {numbered("TLMIN", y), truncated(transform_.det_y_pix1), "Sky Y first pixel enumeration"},
        {numbered("TLMAX", x), aspect_.sky_x_size, "Sky X address space size"},
        {numbered("TLMAX", y), aspect_.sky_y_size, "Sky Y address space size"}};
}

/// TCRDLTn is what older tools look for, TCDLTn what FITS readers know.
void describeFixedColumns(const HeaderWriter& header, const Source& calibration) {
    // The numbers 1 and 2 are part of the names here; col_sky_x and col_sky_y play no role.
    std::vector<HeaderKey> keys = {
        {"TCTYP1", "RA---TAN", " Coordinate projection"},
        {"TCTYP2", "DEC--TAN", " Coordinate projection"},
        {"TCRPX1", aspect_.sky_x_ref_pix, " X axis ref. pixel"},
        {"TCRPX2", aspect_.sky_y_ref_pix, " Y axis ref. pixel"},
        {"TCRVL1", aspect_.sky_ref_ra, " Sky coordinate (degrees) at X axis ref. pixel"},
        {"TCRVL2", aspect_.sky_ref_dec, " Sky coordinate at Y axis ref. pixel (degrees)"}};
    // Gives TCRDLT1, TCRDLT2, TCDLT1 and TCDLT2, each pair with the same two scales.
    for (const std::string root : {"TCRDLT", "TCDLT"}) {
        keys.push_back(
            {root + "1", aspect_.sky_x_scale, " Increment at X axis ref. pixel (degrees)"});
        keys.push_back(
            {root + "2", aspect_.sky_y_scale, " Increment (degrees) at Y axis ref. pixel"});
    }
    header.updateValues(keys);
    // Name and date have separate pairs of places, so neither takes the other's. Where calibration
    // and gain have used up 1 to 4, they go to 5 and 6.
    header.fillReserve({3, 5}, calibration.fileRecord(recordTask));
    header.fillReserve({4, 6}, calibration.dateRecord(recordTask));
}

/// Adds the offsets of the detector that were taken into account, arcmin.
void addOffsets(int unit, int* status) {
    const MisalignmentBlock& offsets = misalignment_;
    if (offsets.gas_off_x == 0 || offsets.gas_off_y == 0) return;
    fitsfile* file = CUnit2FITS(unit);
    // The block holds radians: 0.001 becomes 3.43775 arcmin. The FITS call appends a card without
    // looking for one of that name, and does nothing once the status is set.
    const auto add = [&](const char* name, float radians, const char* comment) {
        const auto arcmin = static_cast<float>(radians / angles::radiansPerArcmin);
        fits_write_key_fixflt(file, name, arcmin, offsetDecimals, comment, status);
    };
    if (operation_mode_.detector_type == morquet::gasImager) {
        add("GDETXOFF", offsets.gas_off_x, "KZH detX offset (arcmin)");
        add("GDETYOFF", offsets.gas_off_y, "KZH detY offset (arcmin)");
    } else if (operation_mode_.detector_type == morquet::ccdCamera) {
        add("SDETXOFF", offsets.ccd_off_x, "WQJ detX offset (arcmin)");
        add("SDETYOFF", offsets.ccd_off_y, "WQJ detY offset (arcmin)");
    }
    fits_write_history(file, "Attitude corrected for the detector's offsets", status);
}

}  // namespace

// The lengths follow all other arguments, by value and in the order of the texts, as Fortran
// compilers commonly pass them. The linker compares names only, so a changed argument here must be
// changed in the callers, too.
void catnum_(char* out, const char* root, const int* n, int out_length, int root_length) {
    cfaces::toPadded(numbered(fromPadded(root, root_length), *n), out, out_length);
}

void int2str_(const int* num, int* nchar, char* text, int text_length) {
    // A minus sign counts as a letter: -12 gives 3. nchar tells the whole number's length even
    // where text is shorter.
    const std::string digits = std::to_string(*num);
    *nchar = static_cast<int>(digits.size());
    cfaces::toPadded(digits, text, text_length);
}

void modify_f_kw_(const int* unit, const char* keyname, const float* value, const int* decimals,
                  const char* comment, int* status, int keyname_length, int comment_length) {
    // A list of one key, so a single keyword takes the same change-or-add path as the long lists.
    // The float value is what the decimals are for.
    HeaderWriter(*unit, *decimals, status)
        .update(
            {{fromPadded(keyname, keyname_length), *value, fromPadded(comment, comment_length)}});
}

void modify_j_kw_(const int* unit, const char* keyname, const int* value, const char* comment,
                  int* status, int keyname_length, int comment_length) {
    // The value is an int, so the 0 for the decimals only fills their place.
    HeaderWriter(*unit, 0, status)
        .update(
            {{fromPadded(keyname, keyname_length), *value, fromPadded(comment, comment_length)}});
}

void modifyn_f_kw_(const int* unit, const char* root, const int* n, const float* value,
                   const int* decimals, const char* comment, int* status, int root_length,
                   int comment_length) {
    // modify_f_kw_ goes by the length, so it gets that of the finished name: TCDLT with 14 becomes
    // TCDLT14 and 7. The comment is passed on with its own length.
    const std::string name = numbered(fromPadded(root, root_length), *n);
    modify_f_kw_(unit, name.c_str(), value, decimals, comment, status,
                 static_cast<int>(name.size()), comment_length);
}

void modifyn_j_kw_(const int* unit, const char* root, const int* n, const int* value,
                   const char* comment, int* status, int root_length, int comment_length) {
    // name must live until the call returns, as only its pointer is handed on.
    const std::string name = numbered(fromPadded(root, root_length), *n);
    modify_j_kw_(unit, name.c_str(), value, comment, status, static_cast<int>(name.size()),
                 comment_length);
}

void update_coordpro_(const int* unit, const int* coordpro_mode, int* status) {
    const fitscalls::Quiet quiet;
    fitsfile* file = CUnit2FITS(*unit);
    // The caller's status may be set already and would stop the FITS calls, so they get one of
    // their own. The caller's only tells updateCoordpro whether something failed.
    int failure = 0;
    const char* message = "Error moving to primary header (3)";
    // The move isn't undone: the primary header stays the current one, and a caller that goes on
    // with a table must move there again.
    if (fits_movabs_hdu(file, 1, nullptr, &failure) == 0) {
        message = "Error updating COORDPRO keyword";
        updateCoordpro(file, *coordpro_mode, *status != 0, &failure);
    }
    // A header without COORDPRO is no failure. The caller's status stays as it was on this way,
    // even if it was set.
    if (failure == 0 || failure == KEY_NO_EXIST) return;
    *status = failure;
    jyv::error(message);
}

void update_kzh_axis_key_(const int* unit, const char* cal_file, const char* cal_date,
                          const char* gain_file, const char* gain_date, const int* fill_reserve,
                          int* status, int cal_file_length, int cal_date_length,
                          int gain_file_length, int gain_date_length) {
    const Sources sources{named("CAL", cal_file, cal_file_length, cal_date, cal_date_length),
                          named("GAIN", gain_file, gain_file_length, gain_date, gain_date_length)};
    const HeaderWriter header(*unit, axisDecimals, status);
    writeSources(header, sources, *fill_reserve != 0, "KZH");
    // Must come before the axes: a record that fails would otherwise cost the keywords that tell
    // how to read the columns.
    clearAfterRecords(status);
    const DetectorAxes axes;
    updateAxes(header, *fill_reserve != 0,
               {{axes.x.opticKey(), axes.y.opticKey()},
                piLimits(),
                rtiLimits(),
                columnKeys(axes, "reference pixel")});
}

void update_wqj_axis_key_(const int* unit, const char* cal_file, const char* cal_date,
                          const char* gain_file, const char* gain_date, const int* fill_reserve,
                          int* status, int cal_file_length, int cal_date_length,
                          int gain_file_length, int gain_date_length) {
    const Sources sources{named("CAL", cal_file, cal_file_length, cal_date, cal_date_length),
                          named("GAIN", gain_file, gain_file_length, gain_date, gain_date_length)};
    const HeaderWriter header(*unit, axisDecimals, status);
    writeSources(header, sources, *fill_reserve != 0, "WQJ");
    // Stands before the clearing, so that a failure of this record doesn't stop the axes either.
    addPiHistory(header);
    clearAfterRecords(status);
    const DetectorAxes axes;
    // From keV to eV per channel: 0.00365 becomes 3.65.
    const HeaderKey gain{"GAIN_NOM", cal_.pi_gain_kev * 1000,
                         "Nominal gain value (eV/channel) for PI column"};
    updateAxes(header, *fill_reserve != 0,
               {{axes.x.opticKey(), axes.y.opticKey()},
                piLimits(),
                columnKeys(axes, "ref pixel"),
                {gain}});
}

void update_pi_axis_key_(const int* unit, const char* cal_file, const char* cal_date,
                         const char* gain_file, const char* gain_date, const int* to_launch,
                         int* status, int cal_file_length, int cal_date_length,
                         int gain_file_length, int gain_date_length) {
    const bool isGasImager = operation_mode_.detector_type == morquet::gasImager;
    const std::string root = isGasImager ? "KZHPI" : "WQJPI";
    const HeaderWriter header(*unit, axisDecimals, status);
    // For the gas imager calibration takes 1 and 2, gain 3 and 4, scale and offset 5 and 6.
    // Otherwise calibration is left out and the offset ends at 4.
    int number = 1;
    const auto next = [&] { return numbered(root, number++); };
    const auto write = [&](const Source& source) {
        // Taken before the call because C++ leaves the order of arguments open: two next() in one
        // call could swap the numbers of name and date.
        const std::string fileKey = next();
        writeSource(header, fileKey, next(), source);
    };
    if (isGasImager) write(named("CAL", cal_file, cal_file_length, cal_date, cal_date_length));
    write(named("GAIN", gain_file, gain_file_length, gain_date, gain_date_length));
    header.update({{next(), gain_history_.gain_scale, "Overall gain scale renorm factor (unity)"}});
    header.update(
        {{next(), gain_history_.gain_offset_kev, "Overall gain scale offset correction (keV)"}});
    header.update(piLimits());
    const bool isCcd = operation_mode_.detector_type == morquet::ccdCamera;
    if (isCcd) describeCcdCorrection(header, *to_launch != 0);
    // The removals below need a status of 0. What failed above, limits included, is reported here
    // and doesn't reach the caller.
    clearAfterRecords(status);
    // Left by earlier processing.
    if (isCcd)
        header.remove({"WQJPI", "WQJLIN3", "WQJLIN4", "WQJPI7"});
    else
        header.remove({"KZHLIN3", "KZHLIN4"});
}

void update_sky_keywords_(const int* unit, const char* cal_file, const char* cal_date,
                          const char* att_file, const char* att_date, const int* fixed_aspect,
                          const int* fixed_columns, int* status, int cal_file_length,
                          int cal_date_length, int att_file_length, int att_date_length) {
    const HeaderWriter header(*unit, skyDecimals, status);
    // Nothing below runs for fixed columns: no aspect record, pointing, optical axis or offsets.
    if (*fixed_columns)
        return describeFixedColumns(
            header, named("CAL", cal_file, cal_file_length, cal_date, cal_date_length));
    if (*fixed_aspect)
        writeFixedAspect(header);
    else
        writeSource(header, "ASPECT1", "ASPECT2",
                    named("ATT", att_file, att_file_length, att_date, att_date_length));
    const int x = operation_mode_.col_sky_x, y = operation_mode_.col_sky_y;
    header.updateValues({{"RADECSYS", "FK5", "World Coordinate System"},
                         {"EQUINOX", aspect_.equinox, "Equinox for coordinate system"},
                         {numbered("TCTYP", x), "RA---TAN", "Coordinate projection"},
                         {numbered("TCTYP", y), "DEC--TAN", " Coordinate projection"}});
    header.update(skyColumnKeys());
    header.updateValues(pointingKeys());
    header.update({{numbered("OPTIC", x), telescope_.opt_axis_sky_x,
                    "File mean optical axis X in sky coords (pixels)"},
                   {numbered("OPTIC", y), telescope_.opt_axis_sky_y,
                    "File mean optical axis Y in sky coords (pixels)"}});
    // Writes past the HeaderWriter but with the same status, so after an earlier failure no
    // offsets are added. The status goes back to the caller as it is.
    addOffsets(*unit, status);
}
