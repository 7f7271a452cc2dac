/*
 * Fills a record of the residual dark model from a calibration file. readRDDparam tries the file
 * as FITS and then as text, and a keyword chooses between the two FITS readers. These interpolate
 * the parameters in time between table rows, while the text reader computes them from the time
 * since a reference. The readers gather and check their values first and then call a setter, so a
 * failure ends the process before the record is touched.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "residualdark.h"
#include "text/plainlocale.h"
#include "text/text.h"
#include "unitfile.h"

using morquet::moveToTable;

namespace {

/// A status of the FITS library that the system would take for success becomes 1.
[[noreturn]] void stop(const std::string& message, int status = 1) {
    std::fputs(message.c_str(), stderr);
    std::exit(status % 256 ? status : 1);
}

void requireReading(int status, const std::string& message) {
    if (status == 0) return;
    // The caller's message comes first, then the library's own errors; the empty message below is
    // there just to end the process.
    std::fputs(message.c_str(), stderr);
    fits_report_error(stderr, status);
    stop("", status);
}

/// Parameters between the two rows beside a time, in whatever order these stand. Rows that lack the
/// time or a parameter don't tell that one.
class TimedParameters {
public:
    // read uses the table and the status, so times_ must stay declared after them. The file must
    // remain at this table while the object is in use, as every parameter is read from the current
    // one.
    TimedParameters(fitsfile* table, double time, int* status)
        : table_(table), time_(time), status_(status), times_(read("TIME")) {}

    double operator()(const std::string& column) const {
        const std::vector<double> values = read(column);
        std::vector<Point> points;
        // The status is tested before times_ is touched, which may be empty if its own reading
        // failed.
        for (std::size_t row = 0; row < values.size() && *status_ == 0; ++row)
            if (std::isfinite(times_[row]) && std::isfinite(values[row]))
                points.push_back({times_[row], values[row]});
        // Two points are the least that make a line, and the search below needs them for its
        // range.
        if (*status_ == 0 && points.size() < 2) *status_ = BAD_ROW_NUM;
        if (*status_) return 0;
        std::ranges::stable_sort(points, {}, &Point::time);
        // Leaving out the first and last point keeps both neighbours valid. A time outside the
        // rows is extrapolated from the nearest two: for rows at 10, 20 and 30, time 35 uses 20
        // and 30 with a share of 1.5.
        const auto next =
            std::ranges::upper_bound(points.begin() + 1, points.end() - 1, time_, {}, &Point::time);
        const auto& [from, start] = next[-1];
        const auto& [to, end] = next[0];
        // Rows of the same time would divide by 0; the one that comes first in the file counts
        // then.
        return start + (end - start) * (from == to ? 0 : (time_ - from) / (to - from));
    }

private:
    struct Point {
        double time, value;
    };

    std::vector<double> read(const std::string& column) const {
        // Missing cells are asked for as NAN, which the test for finite values drops.
        return fitscalls::readColumn<double>(table_, column, NAN, status_);
    }

    fitsfile* table_;
    double time_;
    int* status_;
    std::vector<double> times_;
};

/// The CCD's own table, or that of the sensor's default CCD.
void moveToPoissonTable(fitsfile* file, int sensor, int ccd, int mode) {
    // Sensor 0, CCD 1 and mode 4 give RDD_S0C1M4.
    const auto name = [&](int number) {
        return "RDD_S" + std::to_string(sensor) + "C" + std::to_string(number) + "M" +
               std::to_string(mode);
    };
    if (moveToTable(file, name(ccd)) == 0) return;
    int status = 0, standard = 0;
    // The number of the default CCD is a keyword of the primary header, so the file goes back
    // there first.
    fits_movabs_hdu(file, 1, nullptr, &status);
    morquet::readKey(file, "S" + std::to_string(sensor) + "DEFCCD", standard, &status);
    if (status || moveToTable(file, name(standard)))
        stop("Can't fits RDD param extension for WQJ" + std::to_string(sensor) + ", " +
                 std::to_string(mode) + " CCD mode\n",
             BAD_HDU_NUM);
    std::printf("Using default CCD %d instead of CCD %d for RDD model\n", standard, ccd);
}

struct TextParameters {
    int sensor = 0, mode = 0;
    double p[8] = {};
};

/// False for a line without them.
bool parse(const char* line, TextParameters& found) {
    double* const p = found.p;
    // Counts as found with all ten numbers. A shorter line may leave some of them in the result,
    // but the next full line overwrites every one.
    return std::sscanf(line, "%d %d %lf %lf %lf %lf %lf %lf %lf %lf", &found.sensor, &found.mode,
                       &p[0], &p[1], &p[2], &p[3], &p[4], &p[5], &p[6], &p[7]) == 10;
}

}  // namespace

void readRDDparam(RDDparam* param, const char* path, int sensor, int ccd, int mode, double accuracy,
                  double time) {
    fitsfile* file = nullptr;
    int status = 0;
    if (fitscalls::openNamed(path, READONLY, &file, &status)) {
        // Not being FITS is no error yet, so the library's messages are dropped before the file is
        // tried as text.
        fits_clear_errmsg();
        std::FILE* const stream = std::fopen(path, "r");
        if (!stream) stop("Can't open RDD calibration file " + std::string(path) + "\n");
        return readASCIIExpTailRDDparam(param, stream, sensor, mode, accuracy, time);
    }
    std::string model;
    morquet::readKey(file, "RDDMODEL", model, &status);
    // A file that doesn't name its model holds an exponential tail.
    if (status == KEY_NO_EXIST || (status == 0 && text::isEqualNoCase(model, "EXPTAIL")))
        return readFITSExpTailRDDparam(param, file, sensor, mode, accuracy, time);
    if (status == 0 && text::isEqualNoCase(model, "POISSON"))
        return readFITSPoissonRDDparam(param, file, sensor, ccd, mode, accuracy, time);
    // An unknown model leaves the status at 0, with which requireReading would return and the
    // caller go on with an unfilled record.
    requireReading(status ? status : 1,
                   "Error opening FITS RDD cal file " + std::string(path) + "\n");
}

void readASCIIExpTailRDDparam(RDDparam* param, std::FILE* stream, int sensor, int mode,
                              double accuracy, double time) {
    // sscanf takes the decimal sign from the locale, so this object has to live as long as lines
    // are parsed.
    const text::PlainLocale plain;
    char line[1024];
    TextParameters found;
    double reference = NAN;
    bool isFound = false;
    // Stops at the first matching line, so the reference time must stand before it; of several,
    // the last one before it holds.
    while (!isFound && std::fgets(line, sizeof line, stream)) {
        if (*line == '!') continue;
        // The full line is tried first, since its leading number alone would also pass for a
        // reference time. A line that is neither, even an empty one, ends the process.
        if (parse(line, found))
            isFound = found.sensor == sensor && found.mode == mode;
        else if (std::sscanf(line, "%lf", &reference) != 1)
            stop("Invalid residual-dark ASCII RDD calibration file format\n");
    }
    std::fclose(stream);
    if (!isFound || std::isnan(reference))
        stop("Did not find parameters for WQJ" + std::to_string(sensor) + " " +
             std::to_string(mode) + " CCD mode in RDD cal file\n");
    const double* const p = found.p;
    const double elapsed = time - reference;
    // The share is 0 when elapsed equals p[0] and 1 - 1/e, about 0.632, when it is p[1] further.
    // The others are straight lines, a slope followed by its value at the reference time.
    setExpTailRDDparam(param, 1 - std::exp(-std::pow((elapsed - p[0]) / p[1], 4)),
                       p[2] * elapsed + p[3], p[4] * elapsed + p[5], p[6] * elapsed + p[7],
                       accuracy);
}

void readFITSExpTailRDDparam(RDDparam* param, fitsfile* file, int sensor, int mode, double accuracy,
                             double time) {
    // A missing table isn't reported at once: the status passes through the reads, which then
    // yield 0, and is checked after closing.
    int status = moveToTable(file, "RDD_T1");
    const TimedParameters at(file, time, &status);
    // One table serves several sensors and modes, so the column names carry both, as in WQJ0M4FR.
    const std::string prefix = "WQJ" + std::to_string(sensor) + "M" + std::to_string(mode);
    const double frac = at(prefix + "FR"), sigma = at(prefix + "SG"), tail = at(prefix + "X1"),
                 q0 = at(prefix + "QP");
    // A status of its own, so that closing can't hide an earlier error, which takes precedence
    // below.
    int closed = 0;
    fits_close_file(file, &closed);
    requireReading(status ? status : closed, "Error reading FITS ExpTail RDD cal file\n");
    setExpTailRDDparam(param, frac, sigma, tail, q0, accuracy);
}

void readFITSPoissonRDDparam(RDDparam* param, fitsfile* file, int sensor, int ccd, int mode,
                             double accuracy, double time) {
    // Ends the process if there is no table, so the status can start at 0.
    moveToPoissonTable(file, sensor, ccd, mode);
    int status = 0, closed = 0;
    const TimedParameters at(file, time, &status);
    // Plain column names suffice here, as the table itself was chosen by sensor, CCD and mode.
    const double frac = at("F"), sigma = at("SIGMA"), tail = at("Q"), q0 = at("Q0"),
                 lambda = at("LAMBDA"), quantum = at("J");
    fits_close_file(file, &closed);
    requireReading(status ? status : closed, "Error reading FITS Poisson RDD cal file\n");
    setPoissonRDDparam(param, frac, sigma, tail, q0, lambda, quantum, accuracy);
}
