/*
 * Fills a table of sensitivities for measured energy intervals and offers the integrals behind it,
 * through functions that take their numbers by address. senstv2_ checks the intervals, has two
 * FITS calibrations converted to plain binary files, gets weights from computeWeights and lets
 * fillTable fold them with the records of area and dispersion. The intervals are checked before a
 * file is touched, and the converted files are deleted once the table is full. weight_ hands out
 * the same kind of weights as flat arrays.
 */
#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <limits>

#include "cfaces/cfaces.h"
#include "enter.h"
#include "kostrav.h"
#include "sensitivitytable.h"
#include "spectralweights.h"

using namespace kostrav;

namespace {

// A record holds 100 bins, but the weights stop at a ratio of 1.5, which is 75 bins of 1/50.
constexpr int dispersionBins = 75;

/// One combination of type mode, inclination and azimuth.
struct DispersionRecord {
    // A group takes 4 + 100 * 4 + 4 = 408 bytes, so that 20 of them make the 8160 asserted below.
    struct Group {
        int identifier;
        float bins[100];
        float last;
    } groups[gridSize];
};
struct AreaRecord {
    float areas[gridSize];
};
// Records are read as raw bytes, so padding or a changed member would shift whatever follows in
// the file.
static_assert(sizeof(DispersionRecord) == 8160 && sizeof(AreaRecord) == 80);

enum Failures { cannotOpen = 1, badIntervals = 2, cannotRead = 3 };

/// A calibration file, converted beside the prefix.
class ConvertedFile {
public:
    // A name without .fits is taken whole, because find then gives npos. What an earlier run left
    // at the path has to go first: fits2cal_ ends the process when its target exists.
    ConvertedFile(const std::string& folder, const std::string& prefix, const std::string& name,
                  const std::string& version)
        : path_(prefix + name.substr(0, name.find(".fits"))) {
        const std::string fitsName = folder + name.substr(0, name.find(".fits")) + ".fits";
        std::string converted = path_;
        int status = 0;
        zhq_unlink_(path_.c_str(), &status);
        fits2cal_(version.c_str(), fitsName.c_str(), converted.data(),
                  static_cast<int>(version.size()), static_cast<int>(fitsName.size()),
                  static_cast<int>(converted.size()));
        stream_.open(path_, std::ios::binary);
        if (stream_) return;
        std::printf("  open ret code ios:%3d  filename:%s\n", errno, path_.c_str());
        throw cfaces::Failure(cannotOpen, "");
    }

    // The number counts records of this type from the start of the file: dispersion record 27
    // begins at byte 27 * 8160 = 220320. The size of the vector says how many are read, and a file
    // that ends too early fails the stream and so throws.
    template <typename Record>
    void read(long long number, std::vector<Record>& records, const char* complaint) {
        const auto size = static_cast<std::streamsize>(records.size() * sizeof(Record));
        stream_.seekg(static_cast<std::streamoff>(number * sizeof(Record)));
        stream_.read(reinterpret_cast<char*>(records.data()), size);
        if (stream_) return;
        std::printf("\n\n%s iostat=%4d\n\n\n", complaint, errno);
        throw cfaces::Failure(cannotRead, "");
    }

    // Must come after the last read, since it closes the stream.
    void remove() {
        stream_.close();
        std::remove(path_.c_str());
    }

private:
    const std::string path_;
    std::ifstream stream_;
};

// The bounds lie in pairs, low before high, with one gamma to a pair. The count is held to 0..10,
// so callers compare the original count with mostIntervals themselves; otherwise 12 intervals
// would pass as 10.
std::vector<EnergyInterval> readIntervals(const float* intervals, int count, const float* gamma) {
    std::vector<EnergyInterval> found(std::clamp(count, 0, mostIntervals));
    for (std::size_t k = 0; k < found.size(); ++k)
        found[k] = {intervals[2 * k], intervals[2 * k + 1], gamma[k]};
    return found;
}

/// To what the telescope measures.
void raiseToRange(double& energy) {
    // The negated comparison lets NaN through unchanged, for areUsable to reject; energy >=
    // energyGrid[0] would turn it into 15.
    if (!(energy < energyGrid[0])) return;
    std::printf(
        " SENSTV2: measured energy intervals should not  be outside of measuring range of "
        "QUELD:\n          E =  %g  MeV set to       E = 15 MeV\n",
        energy);
    energy = energyGrid[0];
}

/// The factor for low energies, where the calibration is known to be off.
double findCorrection(const EnergyInterval& interval) {
    // For 40 to 60 MeV the middle is 50, the printed factor 9.97 * exp(-1.635) = 1.94 and the
    // result its reciprocal, 0.51. At 70.32 the factor has come down to 1, so there is no step at
    // the limit.
    const double middle = (interval.low + interval.high) / 2;
    if (middle >= 70.32) return 1;
    const double factor = 9.97 * std::exp(-0.0327 * middle);
    std::printf("  SENSTV2: Emid=  %g   factor=  %g\n", middle, factor);
    return 1 / factor;
}

// Area and dispersion are both interpolated between neighbouring grid energies, so their product
// has four terms: each with its own energy, and two mixed ones. The mixed terms share one weight,
// which is why cross is used for behind and before alike.
double fold(const IntervalWeights& weights, const AreaRecord& area,
            const DispersionRecord& dispersion) {
    double sum = 0;
    for (int j = 0; j < gridSize; ++j) {
        const float* const bins = dispersion.groups[j].bins;
        double own = 0, behind = 0, before = 0;
        for (int i = 0; i < dispersionBins; ++i) own += weights.own[j][i] * bins[i];
        sum += area.areas[j] * own;
        // The last grid energy has no upper neighbour, and groups[j + 1] would lie outside the
        // record.
        if (j == gridSize - 1) break;
        const float* const nextBins = dispersion.groups[j + 1].bins;
        for (int i = 0; i < dispersionBins; ++i) {
            behind += weights.cross[j][i] * nextBins[i];
            before += weights.cross[j][i] * bins[i];
        }
        sum += area.areas[j] * behind + area.areas[j + 1] * before;
    }
    return sum;
}

/// How many type modes have their records before those of the first one that counts.
int modesBefore(int caltbl) { return caltbl == 5 ? 74 : caltbl > 14 ? 75 : 1; }

// Reads one type mode at a time into buffers that are reused. Cells of modes before firstMode are
// left as the caller had them.
void fillTable(ConvertedFile& dispersions, ConvertedFile& areas, int caltbl,
               const std::vector<IntervalWeights>& weights, const std::vector<double>& factors,
               float* sensitivity) {
    const int azimuths = azimuthCount(caltbl);
    std::vector<DispersionRecord> dispersion(inclinations * azimuths);
    std::vector<AreaRecord> area(dispersion.size());
    for (int mode = firstMode(caltbl); mode <= typeModes; ++mode) {
        // With caltbl 0 a mode has 9 * 3 = 27 records and mode 2 starts at 27 * (1 + 2 - 2) = 27,
        // past those of mode 1.
        const long long first = static_cast<long long>(dispersion.size()) *
                                (modesBefore(caltbl) + mode - firstMode(caltbl));
        dispersions.read(first, dispersion, "read error on energy calibration file:");
        areas.read(first, area, "read error on sens. area calibration file:");
        for (int azimuth = 0; azimuth < azimuths; ++azimuth)
            for (int inclination = 0; inclination < inclinations; ++inclination) {
                // On the axis there is only the first azimuth.
                const int record = inclination == 0 ? 0 : inclination + inclinations * azimuth;
                // In the file inclination runs fastest and mode slowest; in the table the interval
                // runs fastest, then the mode. With 4 intervals, mode 2 on the axis at azimuth 0
                // is cell 1 and starts at value 4.
                float* const values =
                    sensitivity + weights.size() * cellOf(mode, inclination, azimuth);
                for (std::size_t k = 0; k < weights.size(); ++k)
                    values[k] = static_cast<float>(
                        factors[k] * fold(weights[k], area[record], dispersion[record]));
            }
    }
}

}  // namespace

float intgrl_(const float* energy, const float* power) {
    enter(__func__);
    return static_cast<float>(powerIntegral(*energy, *power));
}

float enxt_(const int* bin, const float* bound, const float* highest) {
    enter(__func__);
    return static_cast<float>(nextEdge(*bin, *bound, *highest));
}

float extrp_(const float* from, const float* to, const float* power) {
    enter(__func__);
    return static_cast<float>(cutOffIntegral(*from, *to, *power));
}

// The weights are cleared before the check, so unusable input leaves zeros there and NaN in the
// integrals.
void weight_(float* weights, float* crossWeights, const float* intervals, const int* count,
             const float* gamma, float* integrals, const float* grid, const int* gridCount) {
    enter(__func__);
    std::fill_n(weights, mostIntervals * gridSize * binCount, 0.f);
    std::fill_n(crossWeights, mostIntervals * gridSize * binCount, 0.f);
    const std::vector<EnergyInterval> used = readIntervals(intervals, *count, gamma);
    if (!areUsable(used) || *count > mostIntervals || *gridCount != gridSize) {
        std::fill_n(integrals, used.size(), std::numeric_limits<float>::quiet_NaN());
        return;
    }
    // One value more than gridCount is read: the last is the end of the integrals, not a
    // calibration.
    const std::vector<double> energies(grid, grid + gridSize + 1);
    const std::vector<IntervalWeights> found = computeWeights(used, energies);
    for (std::size_t k = 0; k < found.size(); ++k) {
        integrals[k] = static_cast<float>(found[k].spectrum);
        for (int j = 0; j < gridSize; ++j)
            for (int i = 0; i < binCount; ++i) {
                // The interval runs fastest, then the grid energy, then the bin, with a stride of
                // 10 however many intervals are used: k = 1, j = 2, i = 3 goes to 1 + 10 * (2 + 20
                // * 3) = 621.
                const std::size_t place = k + mostIntervals * (j + gridSize * i);
                weights[place] = static_cast<float>(found[k].own[j][i]);
                crossWeights[place] = static_cast<float>(found[k].cross[j][i]);
            }
    }
}

// Both names and suffix hold the area file's part first and the dispersion file's second: fields
// of nameLength characters in names, two characters each in suffix.
void senstv2_(const char* folder, const char* prefix, const float* intervals, const int* count,
              const float* gamma, const char* suffix, float* sensitivity, float* integrals,
              int* status, const int* caltbl, const char* names, int folderLength, int prefixLength,
              int /*suffixLength*/, int nameLength) {
    *status = 0;
    cfaces::guarded(status, [&] {
        std::vector<EnergyInterval> used = readIntervals(intervals, *count, gamma);
        // Raising changes the copy, not the caller's array. It comes before the check, so 10 to 14
        // MeV becomes 15 to 15 and is rejected for having no width.
        for (EnergyInterval& interval : used) {
            raiseToRange(interval.low);
            raiseToRange(interval.high);
        }
        if (!areUsable(used) || *count > mostIntervals) {
            std::printf(
                " SENSTV2: there must be 1 to 10 energy intervals, each of some width and "
                "up to 100000 MeV\n");
            throw cfaces::Failure(badIntervals, "");
        }
        const std::string calibrations = nameBeforeBlank(folder, folderLength);
        const std::string converted = nameBeforeBlank(prefix, prefixLength);
        ConvertedFile dispersions(calibrations, converted,
                                  cfaces::fromPadded(names + nameLength, nameLength),
                                  std::string(suffix + 2, 2));
        ConvertedFile areas(calibrations, converted, cfaces::fromPadded(names, nameLength),
                            std::string(suffix, 2));
        const std::vector<IntervalWeights> weights = computeWeights(used, energyGrid);
        std::vector<double> factors;
        for (std::size_t k = 0; k < used.size(); ++k) {
            integrals[k] = static_cast<float>(weights[k].spectrum);
            // Dividing by the spectrum's integral makes the result a mean over the interval and
            // cancels the norm, which computeWeights sets arbitrarily to 1 for the first segment.
            factors.push_back(findCorrection(used[k]) / weights[k].spectrum);
        }
        fillTable(dispersions, areas, *caltbl, weights, factors, sensitivity);
        dispersions.remove();
        areas.remove();
    });
    enter(__func__);
}
