/*
 * Reads spacecraft attitudes as quaternions and gives a caller either the mean direction of a
 * source during a spectrum's intervals or the attitudes along a light curve. Both entry points run
 * inside reported, which turns a thrown Failure into their status 2. AttitudeFile opens the file
 * and reads it into attitudes in rising time, an order that the later steps rely on. For a
 * spectrum, findDirection averages the source's coordinates over the intervals. For a light curve,
 * limitTo cuts the times, then withoutTwins and findSamples choose the attitudes, and one mean
 * stands for them where the pointing is steady.
 */
#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "attitudematrix.h"
#include "attitudes.h"
#include "cfaces/cfaces.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "messages/messages.h"
#include "ranges.h"
#include "ranges/ranges.h"
#include "reports.h"

namespace qvz {
namespace {

/// What this mission's software always used; the exact value is 206264.806.
constexpr double arcsecondsPerRadian = 206264.96875;

void require(int status, const char* complaint) {
    if (status) throw cfaces::Failure(status, complaint);
}

/// A message that is no error by itself ends the reading, too.
[[noreturn]] void giveUp(Lines lines) {
    // The lines are told here and the Failure carries no text, so reported has no error line to
    // add but still sets the caller's status.
    echo(lines);
    throw cfaces::Failure(0, "");
}

// The wording differs between spectra and light curves, the reading doesn't. AttitudeFile keeps a
// reference to its Texts, so they must outlive it, as the constants below do.
struct Texts {
    const char *open, *onlyFirst, *timeColumn, *quaternionColumns, *times, *quaternions, *rows;
};
constexpr Texts spectrumTexts{"unable to open attitude file",
                              "Using ony the first one !",
                              "error getting time column from attitude file",
                              "error getting quaternion columns from file",
                              "error reading the time column from attitude file",
                              "error reading the quaternions from attitude file",
                              "error reading nrows keyword from FITS file"};
constexpr Texts lightCurveTexts{"unable to open qvz filter file",
                                "Using only the first one !",
                                "error getting time column from quaternion file",
                                "error getting quaternion columns from file",
                                "error reading the time column from quaternion file",
                                "error reading the quaternions from quaternion file",
                                "error getting number of points from quaternion file"};

struct Attitude {
    double time;
    Quaternion<double> quaternion;
};

/// Quaternions that aren't known are NaN, 0 or -99; those of attitudes have the length 1.
bool isDefined(const Attitude& attitude) {
    // A single part of -99 already gives 9801, far above the limit, while an attitude gives about
    // 1. A NaN part makes both comparisons false, so only the time needs a NaN test of its own.
    constexpr double largest = 10;
    double square = 0;
    for (const double part : attitude.quaternion) square += part * part;
    return !std::isnan(attitude.time) && square > 0 && square < largest;
}

/// As many as there can be without one that is earlier than another before it: those with a wild
/// time are left out.
std::vector<Attitude> rising(const std::vector<Attitude>& all) {
    // The rising series of each length that ends earliest: its last attitude, and the one before.
    std::vector<std::size_t> last, before(all.size());
    // Times 1, 2, 900, 3, 4 show it: 900 first ends the series of three, then 3 takes its place
    // and 4 makes a fourth, so 900 is left out. Two equal times never both stay, because
    // lower_bound stops at the equal one. The result therefore rises strictly, and no step between
    // neighbours is 0.
    for (std::size_t i = 0; i < all.size(); ++i) {
        const auto place = std::ranges::lower_bound(
            last, all[i].time, {}, [&](std::size_t number) { return all[number].time; });
        before[i] = place == last.begin() ? i : place[-1];
        if (place == last.end())
            last.push_back(i);
        else
            *place = i;
    }
    std::vector<Attitude> found(last.size());
    // The links lead backwards from the end of the longest series, so the result fills from its
    // last place. An empty input reads nothing.
    for (std::size_t i = last.empty() ? 0 : last.back(), left = last.size(); left > 0;
         i = before[i])
        found[--left] = all[i];
    return found;
}

class AttitudeFile {
public:
    AttitudeFile(const std::string& files, const Texts& texts)
        : texts_(texts), file_({firstOf(files, texts.onlyFirst), 1}) {
        if (!file_.isOpen()) throw cfaces::Failure(file_.status, texts.open);
        require(file_.status, "error moving to extension");
        span = readTimeSpan(file_.handle);
    }

    fitsfile* handle() const { return file_.handle; }

    /// Without undefined ones, and in the order of time.
    std::vector<Attitude> read(long mostRows) {
        const long rows = zwutils::countRows(file_);
        require(file_.status, texts_.rows);
        // Tested before the columns are read, so a file that is too long costs no memory for them.
        if (rows > mostRows)
            throw cfaces::Failure(0, "DROVQARF array storage not large enough for quaternions");
        const std::vector<double> times = column("TIME", rows, texts_.timeColumn, texts_.times);
        std::vector<double> parts[4];
        // Gives ACSESTQ1 to ACSESTQ4 in this order: attitudeMatrix takes the fourth part as the
        // scalar one.
        for (int i = 0; i < 4; ++i)
            parts[i] = column("ACSESTQ" + std::to_string(i + 1), rows, texts_.quaternionColumns,
                              texts_.quaternions);
        std::vector<Attitude> attitudes;
        for (long row = 0; row < rows; ++row) {
            const Attitude attitude{times[row],
                                    {parts[0][row], parts[1][row], parts[2][row], parts[3][row]}};
            // This comes before rising, whose search by time would lose its order with a NaN among
            // the times.
            if (isDefined(attitude)) attitudes.push_back(attitude);
        }
        return rising(attitudes);
    }

    TimeSpan span;

private:
    static std::string firstOf(const std::string& files, const char* warning) {
        const auto names = quvels::parseNames(files).names;
        if (names.empty()) throw cfaces::Failure(FILE_NOT_OPENED, "There is no attitude file");
        if (names.size() > 1) echo({"More than one Filter/Attitude file !", warning});
        return splitName(names[0], "").file;
    }

    std::vector<double> column(const std::string& name, long rows, const char* ifMissing,
                               const char* ifUnreadable) {
        int status = 0;
        const int number = findColumn(file_.handle, name);
        if (number == 0) throw cfaces::Failure(COL_NOT_FOUND, ifMissing);
        std::vector<double> values = readCells<double>(file_.handle, number, 1, rows, NAN, &status);
        require(status, ifUnreadable);
        return values;
    }

    const Texts& texts_;
    InputExtension file_;
};

// --- Spectra ---

Interval windowFor(const Interval& spectrum, const TimeSpan& file) {
    if (spectrum.stop < file.start || spectrum.start > file.stop)
        giveUp({"ERROR: Times in QVZ attitude file do not overlap integration times in PHA file."});
    const bool isEarly = spectrum.start < file.start;
    const bool isLate = spectrum.stop > file.stop;
    if (!isEarly && !isLate) return spectrum;
    if (isEarly && isLate)
        echo({"WARNING: Times in attitude file cover only a portion of times in pha file."});
    else if (isEarly)
        echo(
            {formatted("WARNING: PHA start time: %16.6f preceeds QVZ Filter start time: %16.6f. "
                       "Using only overlap.",
                       spectrum.start, file.start)});
    else
        echo(
            {formatted("WARNING: PHA stop time: %16.6f exceeds QVZ Filter stop time: %16.6f. "
                       "Using only overlap.",
                       spectrum.stop, file.stop)});
    return {file.start, file.stop};
}

/// A mean, and how far the values scatter.
class Scatter {
public:
    void add(double value) {
        sum_ += value;
        squares_ += value * value;
        ++count_;
    }
    int count() const { return count_; }
    double mean() const { return count_ > 0 ? sum_ / count_ : 0; }
    double deviation() const {
        if (count_ < 2) return 0;
        // Values 1, 2 and 3 have the sum 6 and the sum of squares 14: (14 - 36 / 3) / 2 is 1, and
        // so is the deviation. Rounding can bring nearly equal values slightly below zero, where
        // the root would be NaN; max prevents that.
        return std::sqrt(std::max((squares_ - sum_ * sum_ / count_) / (count_ - 1), 0.0));
    }

private:
    double sum_ = 0, squares_ = 0;
    int count_ = 0;
};

struct Direction {
    Scatter y, z;
};

/// The source's coordinates at the times of the intervals.
Direction findDirection(const std::vector<Attitude>& attitudes, const Intervals& intervals,
                        const float* source) {
    Direction direction;
    // Both lists are passed once, side by side, so the intervals must rise in time like the
    // attitudes. With intervals 0 to 10 and 20 to 30, time 15 moves on to the second interval but
    // lies before it and is skipped; 25 counts. Both ends of an interval belong to it.
    auto interval = intervals.begin();
    for (const auto& [time, quaternion] : attitudes) {
        while (interval != intervals.end() && time > interval->stop) ++interval;
        if (interval == intervals.end()) break;
        if (time < interval->start) continue;
        const Matrix<double> axes = attitudeMatrix(quaternion);
        const auto along = [&](const std::array<double, 3>& axis) {
            return axis[0] * source[0] + axis[1] * source[1] + axis[2] * source[2];
        };
        direction.y.add(along(axes[1]));
        direction.z.add(along(axes[2]));
    }
    return direction;
}

/// Arcseconds.
double tellJitter(const Direction& direction, int chatter) {
    constexpr int talkative = 10;
    // The slope of the arctangent at the mean turns a scatter of the coordinate into one of the
    // angle. With a mean of 0, a deviation of 0.001 stays 0.001 radians, which is about 206
    // arcseconds.
    const auto angularSpread = [](const Scatter& axis) {
        return axis.deviation() / (1 + axis.mean() * axis.mean());
    };
    const double y = angularSpread(direction.y), z = angularSpread(direction.z);
    if (chatter >= talkative) {
        const auto line = [](const char* axis, double mean, double spread, const char* end) {
            return formatted("%s%7.1f+/-%7.1f%s", axis, std::atan(mean) * arcsecondsPerRadian,
                             spread * arcsecondsPerRadian, end);
        };
        echo({"Source offset in spacecraft coordinates (relative to spacecraft X-axis):",
              line("Y=", direction.y.mean(), y, " arcsec"),
              line("Z=", direction.z.mean(), z, " arcsec.")});
    }
    return std::max(y, z) * arcsecondsPerRadian;
}

void tellSpectrumTimes(const TimeSpan& file, const Intervals& intervals) {
    echo({"Attitude file start and stop time:", formatted("%16.6f  %16.6f", file.start, file.stop),
          "PHA file start and stop time(s): "});
    for (const auto& [start, stop] : intervals) echo({formatted("%16.6f  %16.6f", start, stop)});
}

// --- Light curves ---

/// Cuts the times to those of the file.
void limitTo(const Interval& file, double* start, double* stop) {
    // The caller's own start and stop change here. With a file from 100 to 200, a light curve from
    // 50 to 150 becomes 100 to 150, with a warning. Where nothing overlaps, giveUp leaves both as
    // they were.
    if (*stop < file.start || *start > file.stop)
        giveUp(
            {"ERROR: Times in QVZ Filter file do not overlap integration times in light curve "});
    const bool isEarly = *start < file.start;
    const bool isLate = *stop > file.stop;
    if (isEarly && isLate)
        echo({"WARNING: Times in quaternion file cover only a portion",
              " of times in light curve file.  Using only  overlap."});
    else if (isEarly)
        echo({"WARNING: Start time in light curve file  preceeds start time in QVZ Filter file.",
              "         Using only overlap."});
    else if (isLate)
        echo({"WARNING: Stop time in light curve file exceeds stop time in QVZ Filter file.",
              "         Using only overlap."});
    *start = std::max(*start, file.start);
    *stop = std::min(*stop, file.stop);
}

struct Samples {
    std::vector<Attitude> accepted;
    double interval = 1000;  ///< seconds between them
};

/// The step that three quarters of the times don't exceed: where two files overlap, every second
/// one is short. Gaps are longer.
double usualStep(const std::vector<Attitude>& attitudes) {
    std::vector<double> steps;
    for (std::size_t i = 1; i < attitudes.size(); ++i)
        steps.push_back(attitudes[i].time - attitudes[i - 1].time);
    // With fewer than two attitudes there is no step; infinity then makes withoutTwins keep what
    // there is.
    if (steps.empty()) return HUGE_VAL;
    // Steps of 0.1, 0.9, 0.1, 0.9, 0.1, 0.9, 0.1 and 500 give place 6 of the sorted eight, which
    // is 0.9: neither the short steps nor the gap decide. nth_element sorts just enough to put the
    // right value there.
    const auto usual = steps.begin() + std::ssize(steps) * 3 / 4;
    std::ranges::nth_element(steps, usual);
    return *usual;
}

/// One of two that are much closer to each other than to those around them, as where files were
/// joined: they tell nothing of the sampling. Two of the usual sampling between gaps do.
std::vector<Attitude> withoutTwins(const std::vector<Attitude>& attitudes) {
    constexpr double farther = 10;
    const double usual = usualStep(attitudes);
    // For i = 0, i - 1 wraps round to the largest size_t, which the test against size() turns into
    // an infinite gap. Both ends of the list so have an infinite gap outside them, and the first
    // attitude is kept.
    const auto gapBefore = [&](std::size_t i) {
        return i > 0 && i < attitudes.size() ? attitudes[i].time - attitudes[i - 1].time : HUGE_VAL;
    };
    std::vector<Attitude> found;
    for (std::size_t i = 0; i < attitudes.size(); ++i) {
        const double around = std::min({gapBefore(i - 1), gapBefore(i + 1), usual});
        // With gaps of 1 around twins that are 0.001 apart, 1 exceeds 0.01 and the second twin
        // goes. Two attitudes 1 apart between gaps of 500 stay, because the usual step of 1 limits
        // around to 1. The gaps are those of the full list, even next to a dropped attitude.
        if (around <= farther * gapBefore(i)) found.push_back(attitudes[i]);
    }
    return found;
}

/// From an attitude to its nearer neighbour: a file may change its sampling, and have gaps.
double samplingAt(const std::vector<Attitude>& attitudes, std::size_t i) {
    double interval = HUGE_VAL;
    if (i > 0) interval = attitudes[i].time - attitudes[i - 1].time;
    if (i + 1 < attitudes.size())
        interval = std::min(interval, attitudes[i + 1].time - attitudes[i].time);
    // For times 0, 1 and 101 the result at 1 is 1, and at 101 it is 100. Only a lone attitude has
    // no neighbour, and gets the default of 1000.
    return std::isinf(interval) ? Samples().interval : interval;
}

/// The attitudes during the light curve and one on each side. Each is turned to the one before it.
Samples findSamples(const std::vector<Attitude>& attitudes, double zero, double start,
                    double stop) {
    Samples samples;
    for (std::size_t i = 0; i < attitudes.size(); ++i) {
        Attitude attitude = attitudes[i];
        attitude.time += zero;
        const double interval = samplingAt(attitudes, i);
        // The margin is the sampling at this place: at 1 second, a light curve from 10 to 20 takes
        // attitudes from 9 to 21, so that its ends lie between attitudes.
        if (attitude.time > stop + interval || attitude.time < start - interval) continue;
        if (samples.accepted.empty() || interval < samples.interval) samples.interval = interval;
        // A quaternion and its negative are the same attitude. Turned to the one before,
        // neighbours don't jump in sign, and meanOf doesn't cancel them out.
        if (!samples.accepted.empty())
            attitude.quaternion =
                alignedWith(samples.accepted.back().quaternion, attitude.quaternion);
        samples.accepted.push_back(attitude);
    }
    return samples;
}

// Writes to the caller's arrays, with the parts as columns of 250000 places: part 1 of attitude 2
// is at 250002. They must have room for 250000 times and 1000000 floats; rd_quatrns2_ checks the
// number of attitudes before it fills them.
class QuaternionTable {
public:
    static constexpr int room = 250000;
    QuaternionTable(double* times, float* parts) : times_(times), parts_(parts) {}

    void set(int i, const Quaternion<double>& quaternion) {
        for (int part = 0; part < 4; ++part)
            parts_[i + std::ptrdiff_t{part} * room] = static_cast<float>(quaternion[part]);
    }
    void set(const std::vector<Attitude>& attitudes) {
        for (int i = 0; i < std::ssize(attitudes); ++i) {
            times_[i] = attitudes[i].time;
            set(i, attitudes[i].quaternion);
        }
    }

private:
    double* times_;
    float* parts_;
};

struct Mean {
    Quaternion<double> quaternion;
    float jitter;  ///< arcseconds
};

// Needs the signs that findSamples aligned. ck_quats_ gives the angle between the attitudes one
// deviation above and below the means, in degrees: 0.01 becomes 36 arcseconds.
Mean meanOf(const std::vector<Attitude>& attitudes) {
    constexpr float arcsecondsPerDegree = 3600;
    Scatter parts[4];
    for (const Attitude& attitude : attitudes)
        for (int part = 0; part < 4; ++part) parts[part].add(attitude.quaternion[part]);
    float means[4], angle = 0;
    double deviations[4];
    Mean mean{};
    for (int part = 0; part < 4; ++part) {
        mean.quaternion[part] = parts[part].mean();
        means[part] = static_cast<float>(parts[part].mean());
        deviations[part] = parts[part].deviation();
    }
    ck_quats_(means, deviations, &angle);
    mean.jitter = angle * arcsecondsPerDegree;
    return mean;
}

/// The attitudes are needed one by one when the jitter is larger.
bool isSteady(float jitter, float nominal, int chatter) {
    constexpr int talkative = 5;
    const bool isWithin = jitter <= nominal;
    if (chatter < talkative) return isWithin;
    if (isWithin)
        echo({"Pointing jitter within jitter criterion", " ... will use average pointing"});
    else
        echo({formatted("Pointing jitter of %7.1f arc sec is larger than nominal value of %5.1f "
                        "arc sec",
                        jitter, nominal),
              " ... will compute response for each time stamp"});
    return isWithin;
}

// The status is written only on failure, so after success it keeps the value it had before.
// Exceptions of other types pass through.
template <typename Call>
void reported(int* status, Call call) {
    constexpr int failed = 2;
    try {
        call();
    } catch (const cfaces::Failure& failure) {
        if (*failure.what()) jyv::error(failure.what());
        quvels::reportFitsStatus(failure.status);
        *status = failed;
    }
}

}  // namespace
}  // namespace qvz

void rd_quatrns_(const int* intervalCount, const double* starts, const double* stops, const void*,
                 const char* files, const float* source, const float* jitter, float* direction,
                 const int* chatter, int* status, int filesLength) {
    constexpr int talkative = 10, moreTalkative = 20;
    constexpr long mostRows = 500000;
    qvz::reported(status, [&] {
        qvz::Intervals intervals;
        for (int i = 0; i < *intervalCount; ++i) intervals.push_back({starts[i], stops[i]});
        if (intervals.empty()) qvz::giveUp({"ERROR: The spectrum has no integration times."});
        qvz::AttitudeFile file(cfaces::fromPadded(files, filesLength), qvz::spectrumTexts);
        if (*chatter >= talkative) qvz::tellSpectrumTimes(file.span, intervals);
        // Takes the first start and the last stop, so the intervals must be in order of time. The
        // window serves the check for overlap and a message; findDirection goes by the intervals
        // themselves.
        const qvz::Interval window =
            qvz::windowFor({intervals.front().start, intervals.back().stop}, file.span);
        const auto attitudes = file.read(mostRows);
        if (*chatter >= moreTalkative)
            qvz::echo(
                {qvz::formatted("About to go through times in quat file between %16.6f and "
                                "%16.6f",
                                window.start, window.stop)});
        const qvz::Direction found = qvz::findDirection(attitudes, intervals, source);
        if (*chatter >= talkative)
            qvz::echo({qvz::formatted("number of accepted quaternions = %12d", found.y.count())});
        // Without an attitude the means would be 0, and the direction would read 1, 0, 0, a source
        // exactly on the X-axis.
        if (found.y.count() == 0)
            qvz::giveUp({"ERROR: The attitude file has no quaternions for the integration times."});
        const double y = found.y.mean(), z = found.z.mean();
        direction[0] = static_cast<float>(1 - y * y - z * z);
        direction[1] = static_cast<float>(y);
        direction[2] = static_cast<float>(z);
        const double observed = qvz::tellJitter(found, *chatter);
        if (*jitter < observed)
            qvz::echo(
                {qvz::formatted("WARNING - pointing jitter of %7.1f arcsec is larger than "
                                "nominal value of %5.1f arcsec.",
                                observed, *jitter)});
    });
}

// Start and stop are cut in place, and stay so where a later step fails. The count is 0 until the
// table is filled, so a failure before that leaves it at 0.
void rd_quatrns2_(double* start, double* stop, const void*, const char* files, const float* jitter,
                  double* times, float* quaternions, int* count, double* sampling,
                  const int* chatter, int* status, int filesLength) {
    constexpr int talkative = 15;
    constexpr long mostRows = 100000000;
    *status = *count = 0;
    qvz::reported(status, [&] {
        qvz::AttitudeFile file(cfaces::fromPadded(files, filesLength), qvz::lightCurveTexts);
        if (*chatter >= talkative)
            qvz::echo({qvz::formatted("Start/Stop times in light curve:   %16.6f - %16.6f", *start,
                                      *stop),
                       qvz::formatted("Start/Stop times in pointing file: %16.6f - %16.6f",
                                      file.span.start, file.span.stop)});
        const auto zero = qvz::readSplitKey(file.handle(), "TIMEZERO");
        if (!zero)
            throw cfaces::Failure(KEY_NO_EXIST,
                                  "error getting TIMEZERO value from quaternion file");
        // The file's span gets TIMEZERO to be comparable with the light curve's times. This must
        // come before findSamples, which chooses by the times that are cut here.
        qvz::limitTo({file.span.start + *zero, file.span.stop + *zero}, start, stop);
        const qvz::Samples samples =
            qvz::findSamples(qvz::withoutTwins(file.read(mostRows)), *zero, *start, *stop);
        const auto& accepted = samples.accepted;
        if (accepted.empty())
            qvz::giveUp({"ERROR: The attitude file has no quaternions for the light curve."});
        // Places beyond the room would run into the next part's column, so this comes before
        // anything is written to the table.
        if (std::ssize(accepted) > qvz::QuaternionTable::room)
            qvz::giveUp({"ERROR: There are more than 250000 quaternions for the light curve."});
        *sampling = samples.interval;
        if (*chatter >= talkative)
            qvz::echo(
                {qvz::formatted("number of accepted quaternions = %6td", std::ssize(accepted)),
                 qvz::formatted("time sampling of quaternions = %8.4f s", *sampling)});
        qvz::QuaternionTable table(times, quaternions);
        table.set(accepted);
        const qvz::Mean mean = qvz::meanOf(accepted);
        *count = static_cast<int>(accepted.size());
        // If not steady, the caller gets each accepted attitude with its time. Otherwise the mean
        // overwrites the first quaternion and the count becomes 1, while times[0] stays that of
        // the first accepted attitude.
        if (!qvz::isSteady(mean.jitter, *jitter, *chatter)) return;
        table.set(0, mean.quaternion);
        *count = 1;
    });
}
