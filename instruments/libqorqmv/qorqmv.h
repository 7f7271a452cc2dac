/// What the calorimeter's tools share: the status flags of an event, the time intervals by which
/// events are graded and flagged, and calibration of energy and sample count.
///
/// Pixels count from 0 to 35.
#pragma once

#include <array>
#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace qorqmv {

constexpr int pixelCount = 36;

/// What the ITYPE column says of an event: its grade (Hp, Mp, Ms, Lp, Ls), or why it has none.
enum EventType {
    highPrimary,
    midPrimary,
    midSecondary,
    lowPrimary,
    lowSecondary,
    gradeCount,
    baseline = gradeCount,  ///< recorded without a pulse
    lost,                   ///< stands for events that weren't recorded
    rejected
};

/// The 16 bits of the STATUS column, one byte each, in their order there.
enum StatusFlag {
    outsideGeneralGti,
    outsidePixelGti,
    anticoincidence,
    proximity,
    recoilCandidate,
    recoilEnergyMatch,  ///< a recoil candidate whose energies add up
    electricalCrosstalk,
    electricalPrime,  ///< the event that the others of its group stem from
    sourceOn,         ///< the calibration source was on
    sourceAfterglow,
    secondElectricalCrosstalk,  ///< the same two for the second, wider check
    secondElectricalPrime,
    switchedSourceOn,  ///< the same two for the source that shines through the filter wheel
    switchedSourceAfterglow,
    statusBits = 16
};

void clear_status(char* bits);
// Each of these sets or clears its own flags and leaves the others alone.
void set_status_general_gti(bool outside, char* bits);
void set_status_pixel_gti(bool outside, char* bits);
void set_status_antico(bool coincident, char* bits);
void set_status_prox(bool proximate, char* bits);
void set_status_recoil(bool candidate, bool energyMatched, char* bits);
void set_status_electrical(bool marked, bool prime, char* bits);
void set_status_electrical2(bool marked, bool prime, char* bits);
/// throughFilterWheel selects the source whose flags are meant.
void set_status_zdq(bool on, bool afterglow, bool throughFilterWheel, char* bits);

bool has_status_antico(const char* bits);
/// A recoil candidate whose energies add up.
bool has_status_recoil_crosstalk(const char* bits);
/// Electrical cross-talk that isn't its group's prime event.
bool has_status_electrical_crosstalk_residual(const char* bits);

/// The grade of an event between two others of its pixel. The primary interval is measured to the
/// event before, the other two to both neighbours.
int calcGrade(double previousTime, double time, double nextTime, double primary, double lowMid,
              double midHigh);

// The following files have one table, in which a row holds from its TIME on, the earliest one also
// before. An only one needs no TIME.

namespace qmvdt {

/// Seconds.
struct QMVTimeIntervals {
    double primary, lowMid, midHigh;  ///< for grades
    double anticoBefore, anticoAfter, anticoShiftA, anticoShiftB;
    double proximity, recoil, electrical;
    double unused;
    double sourceAfterglow;
};

/// Columns DTPRIMARY, DTLOWMID, DTMIDHIGH, ANTDTPRE, ANTDTFOL, ANTSHIFTA, ANTSHIFTB, PROXDT,
/// CTRECDT, CTELDT and ZDQDT.
void loadQMVTimeIntervals(const std::string& file, double time, QMVTimeIntervals& intervals);

}  // namespace qmvdt

namespace samcntcoeff {

/// By pixel. The columns have the members' names in capitals, as in A_HIGH, and 36 elements.
struct Coefficients {
    double aHigh[pixelCount], bHigh[pixelCount], cHigh[pixelCount];
    double aMid[pixelCount], bMid[pixelCount], cMid[pixelCount];
    double aLow[pixelCount], bLow[pixelCount], cLow[pixelCount];
};

void loadCoefficients(const std::string& file, double time, Coefficients& coefficients);

}  // namespace samcntcoeff

/// Pulse heights and energies. A gain file has one table a temperature (keyword TEMP, K), in the
/// order in which the energy at a fixed pulse height rises. Each has 36 rows: PIXEL, and H, M and
/// L, the three coefficients, lowest power first, of the polynomial from pulse height to eV for
/// high, medium and low resolution events.
namespace engain {

struct EnergyGainData {
    double temperature = 0;  ///< K
    /// By pixel, then resolution H, M, L, then power.
    std::array<std::array<std::array<double, 3>, 3>, pixelCount> coefficients{};
};

struct AllEnergyGainData {
    int count = 0;
    std::vector<EnergyGainData> entries;
};

void loadEnergyGainData(const std::string& file, AllEnergyGainData& gain);

/// The energy (eV) of a pulse height. null becomes 1, and the energy NaN, when pixel, grade or
/// pulse height have none; otherwise 0.
void applyGain(double pha, int pixel, int grade, const EnergyGainData& gain, double& energy,
               char& null);

/// The pulse height, from 0 up, with that energy (eV), to the tolerance in pulse height; throws
/// when there is none.
double reverseLookup(double energy, int pixel, int grade, const EnergyGainData& gain,
                     double tolerance);

}  // namespace engain
}  // namespace qorqmv
#pragma GCC visibility pop
