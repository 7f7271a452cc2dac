/*
 * Averages the attitude records around an observation into a mean pointing, and measures roll and
 * offset against a nominal one. nominal_aspect_ packs its arguments into Options, and
 * computeAspect runs the steps: the records are read once, a first pass averages Euler angles and
 * axis, the nominal direction is chosen, and a second pass compares each record but the first with
 * it. The steps hand results on through aspect_, so they can't change places. The other exported
 * functions write lines of the listing, turn seconds into a date, and set or read single bits.
 */
#include "meanaspect.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <string>
#include <vector>

#include "arithmetic/angles.h"
#include "arithmetic/day.h"
#include "attitude.h"
#include "attitudefile.h"
#include "libjyv/messages.h"
#include "printing/printing.h"
#include "stateblocks.h"
#include "telescopeframe.h"
#include "text/formatted.h"
#include "unitfile.h"

using angles::degrees;
using angles::radians;
using morquet::AttitudeRecord;
using morquet::Direction;
using morquet::Failure;
using morquet::TelescopeFrame;
using text::formatted;

namespace {

constexpr double margin = 32;  // between attitudes and events, seconds
// The 15 minutes that the messages name; both have to change together.
constexpr double longestGap = 900;
// Counted from 0, so the bit adds 800 to the hexadecimal SENSOR column.
constexpr int maneuverBit = 11;

double arcmin(double angle) { return angle / angles::radiansPerArcmin; }

/// Mean, spread and extremes, from the differences to the first value.
class Average {
public:
    enum Kind { line, circle };  ///< on a circle, values are neighbours across 0 and 360 degrees
    explicit Average(Kind kind) : kind_(kind) {}

    void add(double value) {
        if (count_++ == 0) first_ = value;
        // On a circle the shorter way counts. After 359 degrees, 1 degree is a difference of 2 and
        // not of -358, and the mean is 359 + 1, wrapped to 0. That holds for values within half a
        // circle of the first.
        const double difference =
            kind_ == circle ? angles::centred(value - first_) : value - first_;
        sum_ += difference;
        squares_ += difference * difference;
        // Both extremes start at 0, which is the first value's own difference, so they need no
        // special start.
        least_ = std::min(least_, difference);
        most_ = std::max(most_, difference);
    }
    int count() const { return count_; }
    // Without values this is 0, as first_ is then 0, too.
    double mean() const { return placed(count_ ? sum_ / count_ : 0); }
    double least() const { return placed(least_); }
    double most() const { return placed(most_); }
    double deviation() const {
        // The form with count - 1, taken from the sums: 1 and 3 have differences 0 and 2, so (4 -
        // 4 / 2) / 1 = 2 and the deviation is 1.41. Rounding can push the numerator slightly below
        // 0; abs keeps the root from becoming NaN.
        return count_ < 2 ? 0 : std::sqrt(std::abs(squares_ - sum_ * sum_ / count_) / (count_ - 1));
    }

private:
    // Extremes are wrapped as well, so on a circle the least value can be the larger number.
    double placed(double difference) const {
        return kind_ == circle ? angles::wrapped(first_ + difference) : first_ + difference;
    }

    Kind kind_;
    int count_ = 0;
    double first_ = 0, sum_ = 0, squares_ = 0, least_ = 0, most_ = 0;
};

struct Options {
    int unit, listUnit;
    Direction user;  // degrees
    double maxRate;  // radians per second
    std::string mode;
    bool isVerbose, writesListing, excludesManeuvers;
};

/// The records from the last one before the events on.
struct Records {
    std::vector<AttitudeRecord> list;
    bool hasZeroTime = false;
};

// The list it returns is never empty, since both checks at the end throw on an empty one; later
// steps use front() and back() without asking.
Records readRecords(int unit) {
    Records found;
    morquet::AttitudeReader reader;
    reader.start(unit, 1);
    AttitudeRecord record;
    int status = 0;
    bool isBehind = false;
    // Ends with isBehind set when a record lies after the events, and with isBehind unset when the
    // file runs out or reading fails.
    while (!isBehind && reader.next(record, &status)) {
        isBehind = record.time > start_stop_.tstop;
        // Such a record is left out of the list but remembered for a warning.
        if (record.time == 0) {
            found.hasZeroTime = true;
            continue;
        }
        const double* const q = record.quaternion;
        // Four zeros are no rotation, so the record can't be used.
        const bool hasAttitude = std::any_of(q, q + 4, [](double part) { return part != 0; });
        if (!hasAttitude) continue;
        // Forgets what came before, so that just the last record up to the start remains. Records
        // at 10, 20, 30 and 40 with events from 25 to 35 leave 20 and 30. The note of a zero time
        // is dropped as well if it lies before that record.
        if (record.time <= start_stop_.tstart) found = {};
        if (!isBehind) found.list.push_back(record);
    }
    // Comes before the checks, as a failed read would otherwise look like a file that ends early.
    morquet::require(status, "Error reading attitude file (1)");
    // The file went past the events without a usable record up to their end.
    if (found.list.empty() && isBehind)
        throw Failure(1, "Beginning of attitude file after data (1)");
    // Where the file runs out first, its last usable record may be up to the margin early: for an
    // end at 1000, a record at 970 will do and one at 960 won't.
    if (!isBehind && (found.list.empty() || found.list.back().time < start_stop_.tstop - margin))
        throw Failure(1, "End of attitude file before data end (1)");
    return found;
}

// Compares just the times in the two blocks, so an unfit file is refused before its records are
// read.
void checkCoverage() {
    if (aspect_time_.att_tstart > start_stop_.tstart + margin)
        throw Failure(1, "Event start time preceeds attitude file");
    if (start_stop_.tstop - margin > aspect_time_.att_tstop)
        throw Failure(1, "Event end time is not covered by attitude file");
}

/// How fast the telescope moves from record to record.
class Motion {
public:
    // Starts at the first record itself, so the first call for that record finds no time elapsed
    // and gives 0.
    explicit Motion(const AttitudeRecord& first)
        : time_(first.time), axis_(TelescopeFrame(first.quaternion).axis()) {}

    /// Radians per second; 0 where the time stands still.
    double rateTo(double time, const Direction& axis) {
        // The angle is between the pointing axes; a roll about the axis doesn't count as motion.
        const double elapsed = time - time_, angle = morquet::separation(axis, axis_);
        time_ = time;
        axis_ = axis;
        // Repeated or falling times would give an infinite or negative rate.
        return elapsed > 0 ? angle / elapsed : 0;
    }

private:
    double time_;
    Direction axis_;
};

struct MeanAttitude {
    // In radians. Theta and declination have ends and don't wrap, so they are averaged on a line,
    // the others on a circle.
    Average phi{Average::circle}, theta{Average::line}, psi{Average::circle}, ra{Average::circle},
        dec{Average::line};
    double pointingTime = 0, maneuverTime = 0;
    bool hasGap = false, isDegenerate = false;

    void add(const AttitudeRecord& record, const Direction& axis) {
        const auto euler = morquet::eulerAngles(morquet::directionCosines(record.quaternion));
        // Stays set once a record was degenerate. The angles of that record are averaged all the
        // same.
        isDegenerate = isDegenerate || euler.isDegenerate;
        phi.add(euler.phi);
        theta.add(euler.theta);
        psi.add(euler.psi);
        ra.add(axis.ra);
        dec.add(axis.dec);
    }
};

MeanAttitude averageAttitudes(const Records& records, const Options& options) {
    MeanAttitude mean;
    Motion motion(records.list.front());
    double last = records.list.front().time;
    for (const AttitudeRecord& record : records.list) {
        const Direction axis = TelescopeFrame(record.quaternion).axis();
        // Called for manoeuvres, too, since each rate is measured from the record just before.
        const double rate = motion.rateTo(record.time, axis);
        // Unless manoeuvres are excluded, each record is averaged and all time counts as pointing.
        // Otherwise a rate above the limit or the bit in the sensor word is enough to leave the
        // record out.
        const bool isManeuver = options.excludesManeuvers &&
                                (rate > options.maxRate || getbit_(&record.sensor, &maneuverBit));
        (isManeuver ? mean.maneuverTime : mean.pointingTime) += record.time - last;
        if (!isManeuver) mean.add(record, axis);
        if (record.time > last + longestGap) {
            mean.hasGap = true;
            jyv::echo(formatted("Detected gap > 15min in attitude file: %.15g", last));
        }
        last = record.time;
    }
    return mean;
}

// These are warnings; the run goes on and status is not touched.
void warn(const Records& records, const MeanAttitude& mean) {
    if (mean.hasGap) {
        jyv::echo(" ");
        jyv::echo("Detected gap > 15min in attitude file:");
    }
    if (records.hasZeroTime) {
        jyv::echo(" ");
        jyv::error("Detected time value of zero in attitude file:");
        jyv::error("aspect is suspect: result may not be valid");
    }
    if (mean.isDegenerate) {
        jyv::error("Error in aspect calc (phi/psi inconsitency)");
        jyv::error("during Euler angle computation: result may not be valid");
    }
}

// Changes the mean where it has to add a record, so the extremes that reportOffsets prints include
// that record.
void storeMean(const Records& records, MeanAttitude& mean) {
    // With fewer than two records there is no spread, and the sigmas in aspect_ keep what they
    // held before.
    const bool hasDeviation = mean.ra.count() > 1;
    // Where all were manoeuvres, the last one has to do.
    if (mean.ra.count() == 0)
        mean.add(records.list.back(), TelescopeFrame(records.list.back().quaternion).axis());
    AspectBlock& aspect = aspect_;
    // The Euler angles are stored in radians, as findSun passes them on, but right ascension and
    // declination in degrees.
    aspect.mean_euler[0] = static_cast<float>(mean.phi.mean());
    aspect.mean_euler[1] = static_cast<float>(mean.theta.mean());
    aspect.mean_euler[2] = static_cast<float>(mean.psi.mean());
    aspect.mean_ra = static_cast<float>(degrees(mean.ra.mean()));
    aspect.mean_dec = static_cast<float>(degrees(mean.dec.mean()));
    if (!hasDeviation) return;
    aspect.ra_sigma = static_cast<float>(degrees(mean.ra.deviation()));
    aspect.dec_sigma = static_cast<float>(degrees(mean.dec.deviation()));
}

// Needs the mean from storeMean. KEY keeps the nominal direction that is already in aspect_ and
// makes it the sky's reference, too. An unknown mode changes neither. Names match in all upper or
// all lower case, so "Mean" is unknown.
void chooseNominal(const Options& options) {
    AspectBlock& aspect = aspect_;
    const auto isMode = [&](const char* upper, const char* lower) {
        return options.mode == upper || options.mode == lower;
    };
    if (isMode("ATT", "att") || isMode("MEAN", "mean")) {
        aspect.nom_ra = aspect.mean_ra;
        aspect.nom_dec = aspect.mean_dec;
    } else if (isMode("USER", "user")) {
        aspect.nom_ra = static_cast<float>(options.user.ra);
        aspect.nom_dec = static_cast<float>(options.user.dec);
    } else if (!isMode("KEY", "key")) {
        return;
    }
    aspect.sky_ref_ra = aspect.nom_ra;
    aspect.sky_ref_dec = aspect.nom_dec;
}

/// The Sun and the satellite's axes in the middle of the observation.
struct SunView {
    float axes[3][3], sun[3], aberration[3];
};

// Uses mean_euler from aspect_, so storeMean has to come first.
SunView findSun() {
    SunView view{};
    const double middle = start_stop_.tstart + (start_stop_.tstop - start_stop_.tstart) / 2;
    sun_sat_ang_(&middle, aspect_.mean_euler, view.axes[0], view.axes[1], view.axes[2], view.sun,
                 view.aberration);
    aspect_.sun_lon = view.sun[2];
    // Each axis holds right ascension, declination and Sun angle, in radians; this is the Sun
    // angle of the Z axis.
    aspect_.z_sun_angle = view.axes[2][2];
    return view;
}

void reportOpening() {
    jyv::echo(" ");
    jyv::echo(formatted(" Attitude file start and stop volqtime : %16.6f %16.6f",
                        aspect_time_.att_tstart, aspect_time_.att_tstop));
    jyv::echo(formatted(" Data     file start and stop volqtime : %16.6f %16.6f",
                        start_stop_.tstart, start_stop_.tstop));
}

void reportMean(const Records& records, const MeanAttitude& mean, const SunView& view,
                bool excludesManeuvers) {
    // Counts from the first record, which normally lies before the events, so this can be longer
    // than the observation.
    const double elapsed = records.list.back().time - records.list.front().time;
    jyv::echo(" ");
    jyv::echo(formatted(" Time interval averaged over (seconds) : %16.6f", elapsed));
    if (excludesManeuvers)
        jyv::echo(formatted(" Total pointing and manuver time (sec) : %16.6f %16.6f",
                            mean.pointingTime, mean.maneuverTime));
    const float* const euler = aspect_.mean_euler;
    jyv::echo(" ");
    jyv::echo(formatted(" Mean boresight Euler angles :%14.6f %14.6f %14.6f ", degrees(euler[0]),
                        degrees(euler[1]), degrees(euler[2])));
    jyv::echo(" ");
    jyv::echo(std::string(31, ' ') + "     RA             DEC         SUN ANGLE");
    jyv::echo(" ");
    jyv::echo(formatted(" Mean solar position   (deg) :%10.2f     %10.2f     ",
                        degrees(view.sun[0]), degrees(view.sun[1])));
    jyv::echo(formatted(" Mean aberration    (arcsec) :%10.2f     %10.2f     ",
                        view.aberration[0] / angles::radiansPerArcsec,
                        view.aberration[1] / angles::radiansPerArcsec));
    jyv::echo(" ");
    for (int i = 0; i < 3; ++i)
        jyv::echo(formatted(" Mean sat %c-axis       (deg) :%14.6f %14.6f %10.2f", 'X' + i,
                            degrees(view.axes[i][0]), degrees(view.axes[i][1]),
                            degrees(view.axes[i][2])));
    jyv::echo(" ");
    // Heads the table whose lines reportOffsets prints after the second pass.
    const std::string indent(13, ' ');
    jyv::echo(indent + "         RA            DEC            ROLL          OFFSET     ");
    jyv::echo(indent + "       (deg)          (deg)          (deg)         (arcmin)    ");
}

// The title names the nominal direction, so chooseNominal has to come first. The labels y1 to y7
// follow the order of the columns in write_aspect_, and both have to change together. Fractions of
// the start second are cut off.
void writeListingHeader(int unit, double firstTime) {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0;
    float second = 0;
    volqtout_(&firstTime, &year, &month, &day, &hour, &minute, &second);
    const std::string title = formatted(
        "LA T RA (J2000 deg): %8.3f DEC: %8.3f; START TIME: SC %14.4f = UT "
        "%04d-%02d-%02d %02d:%02d:%02d",
        double{aspect_.nom_ra}, double{aspect_.nom_dec}, firstTime, year, month, day, hour, minute,
        static_cast<int>(second));
    const int toUnit = 1;
    for (const std::string& line :
         {title, std::string("!"), std::string("co on 7"), std::string("cs 0.5"),
          std::string("la y1 time"), std::string("la y2 EULER1 (deg)"),
          std::string("la y3 EULER2 (deg)"), std::string("la y4 EULER3 (deg)"),
          std::string("la y5 X offset (')"), std::string("la y6 Y offset (')"),
          std::string("la y7 SENSOR"), std::string("ti"), std::string("cs 0.75"),
          std::string("p v"), std::string("!"),
          std::string("!    OFFSET TIME  EULER1   EULER2   EULER3   X offset   Y offset SENSOR"),
          std::string("!        (sec)     (deg)    (deg)    (deg)   (arcmin)   (arcmin)  (hex)"),
          std::string("!")})
        fprint_(&unit, &toUnit, line.c_str(), static_cast<int>(line.size()));
}

void listRecord(int unit, const AttitudeRecord& record, int sensor,
                const TelescopeFrame::PolarAngles& nominal) {
    const auto euler = morquet::eulerAngles(morquet::directionCosines(record.quaternion));
    const auto inDegrees = [](double angle) { return static_cast<float>(degrees(angle)); };
    // The start is subtracted as a double first; a float has about 7 digits and would lose the
    // seconds of a large time.
    const float time = static_cast<float>(record.time - start_stop_.tstart),
                phi = inDegrees(angles::wrapped(euler.phi)), theta = inDegrees(euler.theta),
                psi = inDegrees(angles::wrapped(euler.psi)),
                x = static_cast<float>(arcmin(nominal.theta * std::cos(nominal.phi))),
                y = static_cast<float>(arcmin(nominal.theta * std::sin(nominal.phi)));
    write_aspect_(&unit, &time, &phi, &theta, &psi, &x, &y, &sensor);
}

/// Against the nominal pointing.
struct RollAndOffset {
    Average roll{Average::circle}, offset{Average::line};
};

RollAndOffset averageOffsets(const Records& records, const Options& options) {
    RollAndOffset mean;
    // aspect_ holds degrees, the frames work in radians.
    const Direction nominal{radians(aspect_.nom_ra), radians(aspect_.nom_dec)};
    Motion motion(records.list.front());
    // The first record lies before the events.
    for (auto record = records.list.begin() + 1; record < records.list.end(); ++record) {
        const TelescopeFrame frame(record->quaternion);
        int sensor = record->sensor;
        // Marks the manoeuvre in a copy, for the listing. Manoeuvres are not left out here, even
        // where the first pass excluded them.
        if (motion.rateTo(record->time, frame.axis()) >= options.maxRate)
            setbit_(&sensor, &maneuverBit);
        const TelescopeFrame::PolarAngles place = frame.polarAngles(nominal);
        if (options.writesListing) listRecord(options.listUnit, *record, sensor, place);
        mean.roll.add(frame.roll);
        mean.offset.add(place.theta);
        // The degenerate record is already listed and averaged by now. The loop ends with it, so
        // later records are neither listed nor averaged.
        if (!frame.isDegenerate && !place.isDegenerate) continue;
        jyv::error("Error in aspect calc (phi/psi inconsitency)");
        jyv::error("during ROLL/OFFSET computation: result may not be valid");
        break;
    }
    // Happens when the list holds a single record, as the loop skips the first.
    if (mean.roll.count() == 0) {
        jyv::error("No overlapping attitude records for this data file");
        throw Failure(1, "Problem with attitude file?");
    }
    return mean;
}

// Roll is stored in degrees, offsets in arcmin. A single record leaves mean_offset and both sigmas
// at 0, the sigmas because Average has no deviation for one value.
void storeOffsets(const RollAndOffset& mean) {
    AspectBlock& aspect = aspect_;
    const bool isSingle = mean.roll.count() < 2;
    aspect.mean_roll = static_cast<float>(degrees(mean.roll.mean()));
    aspect.roll_sigma = static_cast<float>(degrees(mean.roll.deviation()));
    aspect.mean_offset = isSingle ? 0 : static_cast<float>(arcmin(mean.offset.mean()));
    aspect.offset_sigma = static_cast<float>(arcmin(mean.offset.deviation()));
}

// Averages and sigmas come from aspect_, the extremes from the two passes. Right ascension and
// roll can show a minimum above the maximum: for 1 and 359 degrees, with 1 first, the minimum is
// 359 and the maximum 1.
void reportOffsets(const MeanAttitude& mean, const RollAndOffset& offsets) {
    const AspectBlock& aspect = aspect_;
    const auto line = [](const char* name, double ra, double dec, double roll, double offset) {
        jyv::echo(formatted(" %-12s  %14.6f %14.6f %14.6f %14.6f", name, ra, dec, roll, offset));
    };
    jyv::echo(" ");
    line("Average", aspect.mean_ra, aspect.mean_dec, aspect.mean_roll, aspect.mean_offset);
    line("Minimum", degrees(mean.ra.least()), degrees(mean.dec.least()),
         degrees(offsets.roll.least()), arcmin(offsets.offset.least()));
    line("Maximum", degrees(mean.ra.most()), degrees(mean.dec.most()), degrees(offsets.roll.most()),
         arcmin(offsets.offset.most()));
    line("Sigma (RMS)", aspect.ra_sigma, aspect.dec_sigma, aspect.roll_sigma, aspect.offset_sigma);
    jyv::echo(" ");
    jyv::echo(formatted(" Number of ASPECT records processed = %10d", offsets.roll.count()));
    jyv::echo(" ");
    jyv::echo(formatted(" Aspecting to RA/DEC                   : %16.8f %16.8f",
                        double{aspect.nom_ra}, double{aspect.nom_dec}));
}

// The mean has to be stored before the nominal direction is chosen from it, and that direction has
// to stand before the listing's header and the second pass use it.
void computeAspect(const Options& options) {
    if (options.isVerbose) reportOpening();
    checkCoverage();
    const Records records = readRecords(options.unit);
    MeanAttitude mean = averageAttitudes(records, options);
    if (options.isVerbose)
        jyv::echo(formatted(" Aspecting run start and stop volqtime : %16.6f %16.6f",
                            records.list.front().time, records.list.back().time));
    warn(records, mean);
    storeMean(records, mean);
    chooseNominal(options);
    const SunView view = findSun();
    if (options.isVerbose) reportMean(records, mean, view, options.excludesManeuvers);

    if (options.writesListing) writeListingHeader(options.listUnit, records.list.front().time);
    const RollAndOffset offsets = averageOffsets(records, options);
    storeOffsets(offsets);
    if (options.isVerbose) reportOffsets(mean, offsets);
}

}  // namespace

void nominal_aspect_(const int* unit, const int* list_unit, const float* user_ra,
                     const float* user_dec, const float* max_rate, const char* mode,
                     const int* verbose, const int* write_listing, const int* exclude_maneuvers,
                     int* status, int mode_length) {
    const Options options{*unit,
                          *list_unit,
                          {*user_ra, *user_dec},
                          radians(*max_rate),
                          cfaces::fromPadded(mode, mode_length),
                          *verbose != 0,
                          *write_listing != 0,
                          *exclude_maneuvers != 0};
    // An error from before is kept and nothing is done, unlike in the conversion routines, which
    // begin by clearing status.
    if (*status) return;
    cfaces::guarded(
        status, [&] { computeAspect(options); },
        [](const std::exception& error) { jyv::error(error.what()); });
}

void write_aspect_(const int* list_unit, const float* offset_time, const float* phi,
                   const float* theta, const float* psi, const float* x_offset,
                   const float* y_offset, const int* sensor) {
    // The widths make the columns that writeListingHeader describes. The sensor word is shown as
    // unsigned hexadecimal, so bit 11 alone reads 800.
    const std::string line =
        formatted(" %14.6f %8.3f %8.3f %8.3f %10.3f %10.3f %6X", double{*offset_time}, double{*phi},
                  double{*theta}, double{*psi}, double{*x_offset}, double{*y_offset},
                  static_cast<unsigned>(*sensor));
    const int toUnit = 1;
    fprint_(list_unit, &toUnit, line.c_str(), static_cast<int>(line.size()));
}

void volqtout_(const double* time, int* year, int* month, int* day, int* hour, int* minute,
               float* second) {
    using namespace std::chrono;
    constexpr int farthest = 10'000'000;  // days, within the calendar's years
    constexpr sys_days start = 1993y / January / 1;
    // Rounded down, not towards 0, so that times before the start fall on the day before: -1
    // second is day -1, 1992-12-31.
    const int dayCount = morquet::truncated(std::floor(*time / day::seconds), -farthest, farthest);
    // Days all have the same length, so leap seconds aren't counted. 31 days and 3661 seconds give
    // 1993-02-01, 01:01:01.
    const year_month_day date(start + days(dayCount));
    *year = static_cast<int>(date.year());
    *month = static_cast<int>(static_cast<unsigned>(date.month()));
    *day = static_cast<int>(static_cast<unsigned>(date.day()));
    // The seconds since midnight, which aren't negative even before 1993: for -1 they are 86399,
    // or 23:59:59.
    const double rest = *time - dayCount * day::seconds;
    *hour = morquet::truncated(rest / 3600, 0, 23);
    *minute = morquet::truncated((rest - *hour * 3600) / 60, 0, 59);
    *second = static_cast<float>(rest - *hour * 3600 - *minute * 60);
}

void setbit_(int* word, const int* n) {
    // Bits count from 0 at the low end, so n = 11 adds 2048. Shifting by 32 or more, or by a
    // negative number, is undefined, so such an n leaves the word alone. The unsigned type makes
    // bit 31 usable, too.
    if (*n >= 0 && *n < 32) *word = static_cast<int>(static_cast<unsigned>(*word) | 1U << *n);
}

int getbit_(const int* word, const int* n) {
    // The shift binds more tightly than the &, so the wanted bit is moved to the low end before
    // the others are cut off. 2048 with n = 11 gives 1; an n outside 0 to 31 gives 0.
    return *n >= 0 && *n < 32 ? static_cast<int>(static_cast<unsigned>(*word) >> *n & 1U) : 0;
}
