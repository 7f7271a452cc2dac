/*
 * Divides the rates and errors of a light curve by the collimator's response to one source, for a
 * single attitude, for attitudes interpolated at each row's time, or for the mean attitude in each
 * row's time bin. An attitude turns the source's direction into a position across the collimator;
 * if both coordinates are in range, the response table around it is read, interpolated at each
 * energy and averaged. Rows outside the time window, and those without a usable response, get -99.
 * Row times must ascend, since the window, the interpolation and the bins only move forward.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "attitudematrix.h"
#include "attitudes.h"
#include "cfaces/cfaces.h"
#include "libqvzcol/qvzcol.h"
#include "reports.h"

namespace {

using qvz::echo;
using Quaternion = qvz::Quaternion<float>;

// The first marks a rate or error that comes in without a value, the second one that goes out
// without a correction. The test for -100 is an exact comparison, so -100.01 would count as a real
// value.
constexpr float undefined = -100, notCorrected = -99;
// The caller's quaternions are stored column by column, with this many rows: the parts of attitude
// i stand at i, i + 250000, i + 500000 and i + 750000. The array must be laid out so even when it
// holds a single attitude.
constexpr int mostQuaternions = 250000;

struct Axis {
    float minimum, maximum;
    std::string name;
    // Both ends belong to the range; a coordinate that is NaN lies outside it.
    bool contains(float value) const { return minimum <= value && value <= maximum; }
};

struct Position {
    float y, z;
};

/// The response to one source.
class Collimator {
public:
    Collimator(int colid, int chatter, const float* source, Axis first, Axis second,
               std::string complaint)
        : y(std::move(first)),
          z(std::move(second)),
          colid_(colid),
          chatter_(chatter),
          source_{source[0], source[1], source[2]},
          complaint_(std::move(complaint)) {}

    // The coordinates are the source's components along the second and third axis of the attitude
    // matrix; the first axis isn't needed. With axes (0, 1, 0) and (0, 0, 1), a source at (1,
    // 0.01, -0.02) has y = 0.01 and z = -0.02.
    Position positionAt(const Quaternion& attitude) const {
        const qvz::Matrix<float> axes = qvz::attitudeMatrix(attitude);
        const auto along = [&](const std::array<float, 3>& axis) {
            return axis[0] * source_[0] + axis[1] * source_[1] + axis[2] * source_[2];
        };
        return {along(axes[1]), along(axes[2])};
    }

    /// The mean of all energies.
    float responseAt(const Position& place) {
        // Has to come before interpolate, which works on the corners that this leaves in the
        // members. It also ensures at least one energy, so the mean can't divide by zero.
        readTable(place);
        float sum = 0;
        for (int energy = 0; energy < energyCount_; ++energy) sum += interpolate(place, energy);
        return sum / static_cast<float>(energyCount_);
    }

    const Axis y, z;

private:
    // The table's dimensions as qvzcol1_ is told them. The sizes of the vectors and the index in
    // interpolate must agree with them.
    static constexpr int energyRoom = 10, gridRoom = 30;

    void readTable(const Position& place) {
        constexpr float unused = 1;
        constexpr int none = 0, unitLength = 20, frameLength = 8, nameLength = 20;
        char energyUnit[unitLength] = "", yName[nameLength] = "", zName[nameLength] = "";
        cfaces::toPadded("keV", energyUnit, unitLength);
        cfaces::toPadded(y.name, yName, nameLength);
        cfaces::toPadded(z.name, zName, nameLength);
        int yCount = 0, zCount = 0, status = 0;
        // Each coordinate is given twice, so the range asked for is a single point. The lengths of
        // the four texts come last, in the order of the texts, as Fortran expects.
        qvzcol1_(&colid_, &chatter_, &energyRoom, &gridRoom, &gridRoom, &unused, &none, energyUnit,
                 "XMA_CART", &place.y, &place.y, yName, &place.z, &place.z, zName, &energyCount_,
                 energies_.data(), &yCount, yGrid_.data(), &zCount, zGrid_.data(),
                 responses_.data(), errors_.data(), &status, unitLength, frameLength, nameLength,
                 nameLength);
        if (status) throw cfaces::Failure(status, "");
        requireTwo(yCount, " icx =");
        requireTwo(zCount, " icy =");
        if (energyCount_ < 1) throw cfaces::Failure(1, "");
    }

    // Bilinear interpolation needs exactly two points on an axis. Any other number is reported and
    // ends the calculation with status 1.
    void requireTwo(int points, const char* name) const {
        if (points == 2) return;
        echo({complaint_ + name + qvz::integerText(points).substr(8)});
        throw cfaces::Failure(1, "");
    }

    float interpolate(const Position& place, int energy) const {
        constexpr int two = 2, none = 0;
        const auto response = [&](int i, int j) {
            // Fortran order, with the energy running fastest and strides of the full room, not of
            // the points in use: energy 2 at i = 1, j = 1 is 2 + 10 * (1 + 30) = 312.
            return responses_[energy + energyRoom * (i + gridRoom * j)];
        };
        const float corners[] = {response(0, 0), response(1, 0), response(0, 1), response(1, 1)};
        // The grids have two numbers for each point, so the second point is at index 2, not 1.
        const float yPoints[] = {yGrid_[0], yGrid_[2]}, zPoints[] = {zGrid_[0], zGrid_[2]};
        float value = 0;
        int status = 0;
        bilint_(&chatter_, &place.y, &place.z, &two, &two, &two, &two, yPoints, zPoints, corners,
                &none, &value, &status);
        if (status) throw cfaces::Failure(status, "");
        return value;
    }

    const int colid_, chatter_;
    const std::array<float, 3> source_;
    const std::string complaint_;
    int energyCount_ = 0;
    // Members are initialized in this order, so yGrid_ and responses_ must stand before the
    // vectors that copy their size.
    std::vector<float> energies_ = std::vector<float>(2 * energyRoom),
                       yGrid_ = std::vector<float>(2 * gridRoom), zGrid_ = yGrid_,
                       responses_ = std::vector<float>(energyRoom * gridRoom * gridRoom),
                       errors_ = responses_;
};

struct Attitudes {
    int count;
    // May be null where only the parts are read, as in onequat_.
    const double* times;
    const float* parts;

    Quaternion at(int i) const {
        return {parts[i], parts[i + mostQuaternions], parts[i + 2 * mostQuaternions],
                parts[i + 3 * mostQuaternions]};
    }
};

// A view of the caller's arrays, which it doesn't own. The methods can be const although they
// write, since only what the pointers lead to changes.
struct LightCurve {
    int count;
    double start, stop;
    const double* times;
    const float *rates, *errors;
    float *newRates, *newErrors;

    void giveUp(int row) const { newRates[row] = newErrors[row] = notCorrected; }

    /// Calls for each row from start to stop; the others aren't corrected.
    template <typename Call>
    void forWindow(Call call) const {
        // With times 1 to 5, start 2 and stop 4, this loop gives up row 0, the next calls for rows
        // 1 to 3 and the last gives up row 4.
        int row = 0;
        for (; row < count && times[row] < start; ++row) giveUp(row);
        // The first time beyond stop ends the window for good: a later row that falls back inside
        // it is given up too.
        for (; row < count && start <= times[row] && times[row] <= stop; ++row) call(row);
        for (; row < count; ++row) giveUp(row);
    }

    void correctTogether(int row, float response) const {
        // Written as a negation so that a NaN response is caught as well. One undefined value
        // costs the row both results, whereas corrected judges rate and error apart.
        if (!(response > 0) || rates[row] == undefined || errors[row] == undefined)
            return giveUp(row);
        newRates[row] = rates[row] / response;
        newErrors[row] = errors[row] / response;
    }
};

// A rate of 12 at a response of 0.75 becomes 16; an error of -100 beside it becomes -99 without
// affecting the rate.
float corrected(float value, float response) {
    return value == undefined || !(response > 0) ? notCorrected : value / response;
}

std::string atTime(const std::string& message, double time) {
    return message + qvz::formatted("%16.6f", time);
}

// A position out of range costs only this row, with a warning. A failure in reading the table is
// thrown on and ends the whole run over the rows.
void correctRow(Collimator& collimator, const std::string& routine, const Quaternion& attitude,
                const LightCurve& curve, int row, float* response) {
    const Position place = collimator.positionAt(attitude);
    const auto warn = [&](const char* coordinate) {
        echo({atTime("** " + routine + " WARNING:  " + coordinate + " out of range at t = ",
                     curve.times[row])});
        *response = 0;
    };
    // Once the first coordinate is out, the second isn't looked at, so a row gives at most one
    // warning.
    if (!collimator.y.contains(place.y))
        warn("Coord-1");
    else if (!collimator.z.contains(place.z))
        warn("Coord-2");
    else
        *response = collimator.responseAt(place);
    // The 0 that warn stored makes this give the row up, and it stays in the caller's array of
    // responses.
    curve.correctTogether(row, *response);
}

/// Follows the rows through the attitudes around their times. Beyond the ends the last pair serves.
class Interpolation {
public:
    explicit Interpolation(const Attitudes& attitudes) : attitudes_(attitudes) {}

    Quaternion at(double time) {
        // A single attitude holds for all times. There must be at least one.
        if (attitudes_.count < 2) return attitudes_.at(0);
        while (low_ + 2 < attitudes_.count && attitudes_.times[low_ + 1] < time) ++low_;
        const double before = attitudes_.times[low_], width = attitudes_.times[low_ + 1] - before;
        // Attitudes at 10 and 20 give a share of 0.5 at time 15, and 1.5 at time 25, which
        // extrapolates. Two attitudes with the same time give 0, hence the earlier one.
        const double share = width > 0 ? (time - before) / width : 0;
        Quaternion found = attitudes_.at(low_);
        // A quaternion and its negative are the same rotation; without the alignment, mixing such
        // a pair could pass through zero.
        const Quaternion next = qvz::alignedWith(found, attitudes_.at(low_ + 1));
        for (int part = 0; part < 4; ++part)
            found[part] = static_cast<float>(found[part] + (next[part] - found[part]) * share);
        return found;
    }

private:
    const Attitudes& attitudes_;
    int low_ = 0;
};

/// Follows the bins, and finds the mean of the attitudes in each.
class BinMeans {
public:
    explicit BinMeans(const Attitudes& attitudes) : attitudes_(attitudes) {}

    /// False for a bin without any.
    bool find(double start, double end, Quaternion& mean) {
        while (first_ < attitudes_.count && attitudes_.times[first_] <= start) ++first_;
        // first_ stays at the start of the bin, so that overlapping bins can share attitudes. A
        // bin excludes its start and includes its end: of (0, 10] and (10, 20], an attitude at 10
        // counts in the first.
        int last = first_;
        mean = {};
        for (; last < attitudes_.count && attitudes_.times[last] <= end; ++last) {
            // Aligned with the sum so far, so that equal rotations of opposite sign don't cancel
            // out.
            const Quaternion next = qvz::alignedWith(mean, attitudes_.at(last));
            for (int part = 0; part < 4; ++part) mean[part] += next[part];
        }
        // The 1 keeps an empty bin from dividing by zero; the mean is all zeros then and must not
        // be used.
        for (float& part : mean) part /= static_cast<float>(std::max(last - first_, 1));
        return last > first_;
    }

private:
    const Attitudes& attitudes_;
    int first_ = 0;
};

std::string padded(std::string text, std::size_t size) {
    text.resize(size, ' ');
    return text;
}

}  // namespace

using cfaces::fromPadded;

void onequat_(const int* colid, const float* source, const float* quaternions, const float* yMin,
              const float* yMax, const char* yName, const float* zMin, const float* zMax,
              const char* zName, const int* rowCount, const double* start, const double* stop,
              const double* times, const float* rates, float* newRates, const float* errors,
              float* newErrors, float* response, const int* chatter, int* status, int yNameLength,
              int zNameLength) {
    constexpr int talkative = 9, moreTalkative = 15;
    *status = 0;
    const std::string complaint = padded("** ONEQUAT ERROR:", 30);
    Collimator collimator(*colid, *chatter, source, {*yMin, *yMax, fromPadded(yName, yNameLength)},
                          {*zMin, *zMax, fromPadded(zName, zNameLength)}, complaint);
    cfaces::guarded(status, [&] {
        // The position is tested before any row is written, so a source out of range leaves the
        // new rates and errors as they were.
        const Position place = collimator.positionAt(Attitudes{1, nullptr, quaternions}.at(0));
        const bool isInside = collimator.y.contains(place.y);
        if (!isInside || !collimator.z.contains(place.z)) {
            echo({complaint + (isInside ? " Coord-2" : " Coord-1") + " out-of-range"});
            throw cfaces::Failure(1, "");
        }
        *response = collimator.responseAt(place);
        if (*chatter > moreTalkative) echo({"qvzcol1x complete", " ... after bilint"});
        if (*chatter > talkative) echo({qvz::formatted("Collimator response is %8.6f", *response)});
        const LightCurve curve{*rowCount, *start, *stop, times, rates, errors, newRates, newErrors};
        // One response serves the whole window, unlike in the other two routines, which find one
        // for each row.
        curve.forWindow([&](int row) {
            newRates[row] = corrected(rates[row], *response);
            newErrors[row] = corrected(errors[row], *response);
        });
    });
}

void manyquat1_(const int* colid, const float* source, const float* yMin, const float* yMax,
                const char* yName, const float* zMin, const float* zMax, const char* zName,
                const int* quaternionCount, const double* quaternionTimes, const float* quaternions,
                const int* rowCount, const double* start, const double* stop, const double* times,
                const float* rates, const float* errors, float* newRates, float* newErrors,
                float* responses, const int* chatter, int* status, int yNameLength,
                int zNameLength) {
    *status = 0;
    Collimator collimator(*colid, *chatter, source, {*yMin, *yMax, fromPadded(yName, yNameLength)},
                          {*zMin, *zMax, fromPadded(zName, zNameLength)}, "** MANYQUAT1 ERROR:   ");
    const Attitudes attitudes{*quaternionCount, quaternionTimes, quaternions};
    const LightCurve curve{*rowCount, *start, *stop, times, rates, errors, newRates, newErrors};
    Interpolation interpolation(attitudes);
    cfaces::guarded(status, [&] {
        // The rows are visited in ascending order, which interpolation relies on. Those outside
        // the window never reach it.
        curve.forWindow([&](int row) {
            correctRow(collimator, "MANYQUAT1", interpolation.at(times[row]), curve, row,
                       &responses[row]);
        });
    });
}

void manyquat2_(const int* colid, const float* source, const float* yMin, const float* yMax,
                const char* yName, const float* zMin, const float* zMax, const char* zName,
                const int* quaternionCount, const double* quaternionTimes, const float* quaternions,
                const int* rowCount, const double* binSize, const double* start, const double* stop,
                const double* times, const float* rates, const float* errors, float* newRates,
                float* newErrors, float* responses, const int* chatter, int* status,
                int yNameLength, int zNameLength) {
    *status = 0;
    Collimator collimator(*colid, *chatter, source, {*yMin, *yMax, fromPadded(yName, yNameLength)},
                          {*zMin, *zMax, fromPadded(zName, zNameLength)}, "** MANYQUAT2 ERROR:   ");
    const Attitudes attitudes{*quaternionCount, quaternionTimes, quaternions};
    const LightCurve curve{*rowCount, *start, *stop, times, rates, errors, newRates, newErrors};
    BinMeans means(attitudes);
    cfaces::guarded(status, [&] {
        curve.forWindow([&](int row) {
            // The row's time is the middle of its bin: time 100 and a size of 16 take the
            // attitudes from 92 to 108.
            const double half = *binSize / 2;
            Quaternion mean;
            if (means.find(times[row] - half, times[row] + half, mean))
                return correctRow(collimator, "MANYQUAT2", mean, curve, row, &responses[row]);
            echo({atTime("** MANYQUAT2 WARNING:  no quats for ", times[row]),
                  "... Inserting an intensity of INDEF"});
            // Only this row is lost; the loop goes on with the next.
            curve.giveUp(row);
        });
    });
}
