/*
 * Fills the energy calibration coefficients of all detector pixels from a flight gain file, a
 * residual file and two pulser files, and converts them afterwards on request. znq_read_cal_coeff
 * runs the steps in a fixed order on one energy_cal_coefficients: the pixel index and the cleared
 * maps come first because later steps rely on both, and the ground pulser precedes the flight
 * pulser, which may fall back on it. A step that fails throws through require, which skips the
 * remaining steps. znq_caldata_adjust then works in place on the maps that were read.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>
#include <numeric>
#include <vector>

#include "calibrationtable.h"
#include "detectorplane/detectorplane.h"
#include "fitscalls/fitscalls.h"
#include "jorvask.h"
#include "text/text.h"
#include "zwio.h"

using jorvask::CalibrationTable, jorvask::require;

// The maps are allocated by the ZNQ_ constants but indexed by the plane's layout. With 286 columns
// and 173 rows the highest index is 172 * 286 + 285 = 49477, the last of 49478 pixels.
static_assert(ZNQ_PIXELS == detectorplane::columns * detectorplane::rows);
static_assert(ZNQ_DETECTORS == detectorplane::detectors);

namespace {

constexpr char mapExtension[] = "ZNQ_MAP";
// Stands for undefined flight gains and offsets. The caller finds the same number in
// cal->null_value, so the two must stay equal.
constexpr int nullValue = -999999;
// Infinity rather than NaN, because readResiduals finds undefined pixels by comparison: infinity
// is greater than 1 and equal to itself, while both tests would be false for NaN.
constexpr float undefined = std::numeric_limits<float>::infinity();
/// Gains are stored in steps of 0.8 / 65536. Some files tell this with too few digits.
constexpr double gainStep = 1.220703125e-05;

std::string withStatus(const std::string& message, int status) {
    return message + " (status=" + std::to_string(status) + ")\n";
}

// Gives each detector the place of its pixel in the maps: row 2, column 5 becomes 2 * 286 + 5 =
// 577. The ids run from 0 to 32767; block, module and detector are only there because the
// conversion fills them too.
void findPixels(int* pixelIndex) {
    std::vector<unsigned short> ids(ZNQ_DETECTORS);
    std::iota(ids.begin(), ids.end(), 0);
    std::vector<short> block(ids.size()), module(block), detector(block), row(block), column(block);
    znqidconvert(ZNQ_DETECTORS, ids.data(), block.data(), module.data(), detector.data(),
                 row.data(), column.data());
    for (int i = 0; i < ZNQ_DETECTORS; ++i)
        pixelIndex[i] = row[i] * detectorplane::columns + column[i];
}

// Maps that a method does not read must be zero. Flight-only calibration leaves all but the flight
// maps so, and the quadratic method leaves resid_gain3 so, which readResiduals nevertheless tests.
void clearMaps(energy_cal_coefficients& cal) {
    for (float* map : {cal.resid_gain, cal.resid_gain2, cal.resid_gain3, cal.resid_offset,
                       cal.lin_gain, cal.lin_offset, cal.flight_gain, cal.flight_offset,
                       cal.fltpul_gain, cal.fltpul_offset, cal.gndpul_gain, cal.gndpul_offset})
        std::fill_n(map, ZNQ_PIXELS, 0);
}

// The four coefficients belong to one fit, so they are dropped together.
void clearResiduals(energy_cal_coefficients& cal, int pixel) {
    cal.resid_offset[pixel] = cal.resid_gain[pixel] = cal.resid_gain2[pixel] =
        cal.resid_gain3[pixel] = 0;
}

// --- Flight gains and offsets ---

/// The row with the nearest time, from 1; 0 when no time is defined.
long nearestRow(const std::vector<double>& times, double time) {
    double smallest = 1e300;
    long nearest = 0;
    for (std::size_t i = 0; i < times.size(); ++i) {
        const double difference = std::abs(times[i] - time);
        // Written as a negation so that an undefined time, read as NaN, is passed over. As only a
        // smaller difference counts, the earlier row wins a tie: for times 100 and 200, the time
        // 150 gives row 1.
        if (!(difference < smallest)) continue;
        smallest = difference;
        nearest = i + 1;
    }
    return nearest;
}

// A separation of up to 5000 s is not mentioned, 6000 s gives a note, and 30000 s a warning on the
// standard error stream whatever the chatter level.
void reportSeparation(double time, double rowTime) {
    constexpr char format[] =
        "%s: Time separation between data (MET=%.1f) and gain/offset sample (MET=%.1f) is %f "
        "seconds\n";
    const double separation = std::abs(rowTime - time);
    if (separation > 20000)
        std::fprintf(stderr, format, "WARNING", time, rowTime, separation);
    else if (separation > 5000 && separation < 20000)
        zovtaq_chat(1, format, "NOTE", time, rowTime, separation);
}

void correctGainStep(fitsfile* file, int column) {
    int status = 0;
    double scale = 1, zero = 0;
    fits_get_bcolparms(file, column, nullptr, nullptr, nullptr, nullptr, &scale, &zero, nullptr,
                       nullptr, &status);
    // A scale of 1.2207e-05 is 3.1e-11 off and is replaced; one that differs by 1e-10 or more is
    // taken as meant and stays. CFITSIO changes only the scaling it uses for reading, not the
    // keyword in the file, so this has to happen before the gains are read.
    if (status == 0 && scale != gainStep && std::abs(scale - gainStep) < 1e-10)
        fits_set_tscale(file, column, gainStep, zero, &status);
}

// Undefined times become NaN, which nearestRow skips. A missing column and a table without rows
// end with the same message; other failures report their status.
std::vector<double> readTimes(fitsfile* file) {
    int status = 0;
    const std::vector<double> times = fitscalls::readColumn(file, "TIME", std::nan(""), &status);
    if (status == 0 && times.empty()) status = BAD_ROW_NUM;
    const bool isThere = status != COL_NOT_FOUND && status != BAD_ROW_NUM;
    require(status,
            isThere ? withStatus("ERROR: Could not read TIME column of gain/offset file", status)
                    : "ERROR: input gain/offset file has no rows\n");
    return times;
}

void readFlightValues(const std::string& name, double time, energy_cal_coefficients& cal) {
    zovtaq_chat(3, "...opening gofile...\n");
    CalibrationTable table;
    require(table.openData(name), "ERROR: could not open gofile " + name + "\n");
    // find returns 0 on success, so the second name is tried only when the first is not there.
    if (table.find("Gain_Offset_Map"))
        require(table.find(mapExtension), "ERROR: could not find Gain_Offset_Map in gofile\n");

    fitsfile* file = table.file();
    const std::vector<double> times = readTimes(file);
    int gainColumn = 0, offsetColumn = 0, status = table.column("GAIN", gainColumn);
    if (status == 0) status = table.column("OFFSET", offsetColumn);
    require(status, withStatus("ERROR: GAIN/OFFSET columns not found in gain/offset file", status));
    // One status passes through all three keywords and is checked once after the last.
    fitscalls::readKey(file, "OFFPULSE", cal.offpulse, &status);
    fitscalls::readKey(file, "GAININD", cal.gainind, &status);
    fitscalls::readKey(file, "OFFINDEX", cal.offindex, &status);
    require(status, withStatus("ERROR: Could not read OFFPULSE/GAININD/OFFINDEX keywords in "
                               "gain/offset file",
                               status));

    const long row = nearestRow(times, time);
    // Reached when the table has rows but no usable time. It throws, so times[row - 1] below has a
    // valid index.
    if (row == 0)
        require(BAD_ROW_NUM,
                withStatus("ERROR: Could not read TIME column of gain/offset file", BAD_ROW_NUM));
    zovtaq_chat(4, "...using row %ld from gain/offset file...\n", row);
    reportSeparation(time, times[row - 1]);

    zovtaq_chat(4, "...reading flight gain/offset file...\n");
    // Has to stand before readMap, because the scale is applied while the cells are read.
    correctGainStep(file, gainColumn);
    status = table.readMap(gainColumn, row, nullValue, cal.flight_gain);
    if (status == 0) status = table.readMap(offsetColumn, row, nullValue, cal.flight_offset);
    require(status, "ERROR: could not read gain/offset values from gofile\n");
}

// --- Residuals ---

void openMaps(CalibrationTable& table, const std::string& path, int extension, const char* kind,
              const std::string& argument) {
    // The table stays at the extension found here, and the later column and readMap calls refer to
    // it. A negative extension number means a search by name.
    require(table.open(path), std::string("ERROR: could not open ") + kind + " " + path + "\n");
    require(table.find(extension, mapExtension),
            "ERROR: the ZNQ_MAP extension does not exist in " + argument + "\n");
}

/// The method that the residual file is for; for one that serves two, the one that was asked for.
int methodOf(const std::string& gainMethod, int askedMethod, int calmode) {
    // The asked method matters only for FULLCUBIC: asked for DIRECTCUBIC, such a file gives
    // DIRECTCUBIC. If neither of its two methods was asked for, it gives FIXEDDAC when any method
    // will do and fails otherwise.
    if (text::isEqualNoCase(gainMethod, "QUADRATIC")) return ZNQ_QUADRATIC;
    if (text::isEqualNoCase(gainMethod, "CUBIC")) return ZNQ_CUBIC;
    // A status of -1 makes require throw, so only FULLCUBIC gets past this point.
    if (!text::isEqualNoCase(gainMethod, "FULLCUBIC"))
        require(-1,
                "ERROR: The value of the GAINMETH keyword in the residuals\n"
                "   file is not valid for this version of the software. Check\n"
                "   for software updates.\n");
    if (askedMethod == ZNQ_FIXEDDAC || askedMethod == ZNQ_DIRECTCUBIC) return askedMethod;
    if (calmode != ZNQ_ANY_METHOD)
        require(-1,
                "ERROR: The value of the GAINMETH keyword in the residuals\n"
                "   file is FULLCUBIC. For this value, the parameter must\n"
                "   be FIXEDDAC or DIRECTCUBIC.\n");
    return ZNQ_FIXEDDAC;
}

void chooseMethod(fitsfile* file, int& calmode, int& method) {
    // Indexed by the method's number, so the order must follow the ZNQ_ constants.
    constexpr const char* names[] = {"", "", "QUADRATIC", "CUBIC", "FIXEDDAC", "DIRECTCUBIC"};
    char gainMethod[FLEN_VALUE] = "";
    int status = 0;
    fits_read_key_str(file, "GAINMETH", gainMethod, nullptr, &status);
    require(status, "ERROR: Could not find GAINMETH keyword in residfile, status " +
                        std::to_string(status) + "\n");
    // The method is input as well as output: the caller sets cal->method to the one it asks for,
    // and it is replaced by the one the file is for.
    method = methodOf(gainMethod, method, calmode);
    zovtaq_chat(1, "  %s correction used\n", names[method]);
    // Comes before the comparison, which a request for any method would otherwise fail. The caller
    // gets the chosen method back through calmode.
    if (calmode == ZNQ_ANY_METHOD) calmode = method;
    if (calmode != method)
        require(-1, std::string("ERROR: The value of the GAINMETH keyword in the residuals\n"
                                "   file is ") +
                        gainMethod +
                        ".\n"
                        "   Your selected value of the calmode parameter does\n"
                        "   not match.\n");
}

void checkResidualColumns(CalibrationTable& table, int method) {
    int number = 0, status = 0;
    // The quadratic method has no third-order term, so it can do without GAIN3. After the first
    // missing column the status stops further lookups.
    for (const char* name : {"OFFSET", "GAIN", "GAIN2", "GAIN3"})
        if (status == 0 && (method != ZNQ_QUADRATIC || std::string(name) != "GAIN3"))
            status = table.column(name, number);
    require(status, "ERROR: could not read required OFFSET/GAIN/GAIN2/GAIN3 keywords\n");
    if (method != ZNQ_FIXEDDAC && method != ZNQ_DIRECTCUBIC) return;
    // Missing linear columns bring only a warning here. DIRECTCUBIC goes on with linear maps of
    // zero, while FIXEDDAC reads these columns in readResiduals and fails there.
    if (table.column("LIN_GAIN", number) || table.column("LIN_OFFSET", number))
        std::fputs(
            "WARNING: You appear to be using an old 'residuals' file,\n"
            "   without the full cubic fit and coefficients for the \n"
            "   linear fit from which the residuals were calculated.\n"
            "   You should use the updated file in QUIRN.\n",
            stderr);
}

void readResiduals(const std::string& name, int extension, int& calmode,
                   energy_cal_coefficients& cal) {
    zovtaq_chat(3, "...opening residfile...\n");
    CalibrationTable table;
    openMaps(table, name, extension, "residual file", "residfile");
    // The method must be settled first, since it decides which columns are required and which maps
    // are read.
    chooseMethod(table.file(), calmode, cal.method);
    checkResidualColumns(table, cal.method);

    zovtaq_chat(3, "...reading non-linear correction file...\n");
    if (cal.method == ZNQ_FIXEDDAC) {
        require(table.readMap("LIN_GAIN", NAN, cal.lin_gain), "");
        require(table.readMap("LIN_OFFSET", NAN, cal.lin_offset), "");
    }
    if (cal.method != ZNQ_QUADRATIC)
        require(table.readMap("GAIN3", undefined, cal.resid_gain3), "");
    require(table.readMap("GAIN2", undefined, cal.resid_gain2), "");
    require(table.readMap("GAIN", undefined, cal.resid_gain), "");
    require(table.readMap("OFFSET", undefined, cal.resid_offset), "");
    // A detector with one undefined coefficient, or with a second or third-order one above 1,
    // loses all four: a GAIN2 of 1.5 clears its offset and gain too. Only detectors' pixels are
    // visited; those in the gaps keep what was read.
    for (const int pixel : cal.pixel_index)
        if (cal.resid_gain3[pixel] > 1 || cal.resid_gain2[pixel] > 1 ||
            cal.resid_gain[pixel] == undefined || cal.resid_offset[pixel] == undefined)
            clearResiduals(cal, pixel);
}

// --- Pulsers ---

bool havePulserColumns(CalibrationTable& table) {
    int number = 0;
    return table.column("GAIN", number) == 0 && table.column("OFFSET", number) == 0;
}

void readPulserMaps(CalibrationTable& table, float* gain, float* offset,
                    const std::string& argument) {
    int status = table.readMap("GAIN", NAN, gain);
    if (status == 0) status = table.readMap("OFFSET", NAN, offset);
    require(status, "ERROR: could not read GAIN/OFFSET values from " + argument + "\n");
}

// Must run before readFlightPulser, which copies these maps when its own file lacks the columns.
// Here the columns are required.
void readGroundPulser(const std::string& path, int extension, energy_cal_coefficients& cal) {
    zovtaq_chat(3, "...opening ground pulser cal file...\n");
    CalibrationTable table;
    openMaps(table, path, extension, "ground pulser file", "pulfile");
    if (!havePulserColumns(table))
        require(COL_NOT_FOUND, "ERROR: required columns GAIN/OFFSET not found in pulfile\n");
    zovtaq_chat(3, "...reading ground pulserfile...\n");
    readPulserMaps(table, cal.gndpul_gain, cal.gndpul_offset, "pulfile");
}

void readFlightPulser(const std::string& path, int extension, energy_cal_coefficients& cal) {
    zovtaq_chat(3, "...opening flight pulser file...\n");
    CalibrationTable table;
    openMaps(table, path, extension, "flight pulser file", "fltpulfile");
    if (havePulserColumns(table)) {
        zovtaq_chat(4, "...reading flight fltpulserfile...\n");
        readPulserMaps(table, cal.fltpul_gain, cal.fltpul_offset, "fltpulfile");
        return;
    }
    std::fputs(
        "WARNING: You appear to be using an old pulserfile, without\n"
        "   separate onboard and best values for the gain and offset.\n"
        "   Essentially this will result in an incomplete energy\n"
        "   correction if the onboard table for the time of this \n"
        "   event data was not the same as the best values.\n",
        stderr);
    // With equal ground and flight maps, the two pulser calibrations do not differ for any pixel.
    std::copy_n(cal.gndpul_gain, ZNQ_PIXELS, cal.fltpul_gain);
    std::copy_n(cal.gndpul_offset, ZNQ_PIXELS, cal.fltpul_offset);
}

}  // namespace

// Returns 0 or the status of the step that failed; maps read before the failure stay filled. Both
// calmode and cal->method are read as well as set: on entry they tell what is asked for,
// afterwards what the files gave.
int znq_read_cal_coeff(const char* gofile, const char* resfile, int resext, const char* pulfile,
                       int pulext, const char* fltpulfile, int fltpulext, double time, int* calmode,
                       energy_cal_coefficients* cal) {
    zovtaq_chat(5,
                "...znq_read_cal_coeff(gofile='%s',\n                      resfile='%s[%d]',\n"
                "                      pulfile='%s[%d]',\n"
                "                      fltpulfile='%s[%d]',\n"
                "                      calmode=%d)...\n",
                gofile, resfile, resext, pulfile, pulext, fltpulfile, fltpulext, *calmode);
    int status = 0;
    const auto report = [](const std::exception& error) { std::fputs(error.what(), stderr); };
    const auto read = [&] {
        // The pixel index is needed by readResiduals and by the loop over detectors below.
        findPixels(cal->pixel_index);
        cal->null_value = nullValue;
        clearMaps(*cal);
        readFlightValues(gofile, time, *cal);
        // Ends the reading here, without opening the residual and pulser files; their maps keep
        // the zeros from clearMaps.
        if (*calmode == ZNQ_FLIGHT_ONLY) {
            cal->method = ZNQ_FLIGHT_ONLY;
            return;
        }
        readResiduals(resfile, resext, *calmode, *cal);
        readGroundPulser(pulfile, pulext, *cal);
        // Detectors without a pulser gain have no residuals either.
        for (const int pixel : cal->pixel_index)
            if (cal->gndpul_gain[pixel] == 0) clearResiduals(*cal, pixel);
        readFlightPulser(fltpulfile, fltpulext, *cal);
    };
    cfaces::guarded(&status, read, report);
    return status;
}

// Mode 2 inverts the pulser gains, mode 1 rescales the residuals and flight values, and other
// modes change nothing. The maps are overwritten, so a second call with mode 1 would subtract and
// scale once more.
int znq_caldata_adjust(energy_cal_coefficients* cal, int mode) {
    for (int i = 0; i < ZNQ_PIXELS; ++i) {
        if (mode == 2) {
            // A gain of 4 becomes 0.25. Zero marks a pixel without a pulser gain and stays zero
            // instead of becoming infinite.
            for (float* gain : {&cal->fltpul_gain[i], &cal->gndpul_gain[i]})
                if (*gain != 0) *gain = 1 / *gain;
        } else if (mode == 1) {
            // Pixels whose residuals were cleared are left out; subtracting would turn their zeros
            // into the negative linear coefficients.
            if (cal->resid_offset[i] != 0 && cal->resid_gain[i] != 0) {
                cal->resid_offset[i] -= cal->lin_offset[i];
                cal->resid_gain[i] -= cal->lin_gain[i];
            }
            if (cal->gndpul_gain[i] == 0) clearResiduals(*cal, i);
            // A pulser gain of 4 gives the factor 2.5, so a residual of 0.2 becomes 0.5. For a
            // gain of 0 the factor is 0, which avoids the division.
            const double factor = cal->gndpul_gain[i] == 0 ? 0 : 10.0 / cal->gndpul_gain[i];
            for (float* map :
                 {cal->resid_offset, cal->resid_gain, cal->resid_gain2, cal->resid_gain3})
                map[i] = map[i] * factor;
            // 81920 is 65536 / 0.8, the inverse of gainStep, so the gain becomes a whole number of
            // steps: 0.5 gives 40960. Offsets are counted in eighths: 1.3 gives 10.4 and is
            // rounded to 10.
            cal->flight_gain[i] = std::rint(81920.0 * cal->flight_gain[i]);
            cal->flight_offset[i] = std::rint(8.0 * cal->flight_offset[i]);
        }
    }
    return 0;
}
