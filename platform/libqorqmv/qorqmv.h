/// What the calorimeter's tools share: the status flags of an event and the energy gain.
///
/// Pixels count from 0 to 35. Grades are 0 Hp, 1 Mp, 2 Ms, 3 Lp, 4 Ls.
#pragma once

#include <array>
#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace qorqmv {

constexpr int pixelCount = 36;

/// The 16 bits of the STATUS column, one byte each, in their order there.
enum StatusFlag {
    outsideGeneralGti,
    outsidePixelGti,
    anticoincidence,
    proximity,
    recoilCandidate,
    recoilEnergyMatch,  ///< a recoil candidate whose energies add up
    electricalCrosstalk,
    electricalResidual,  ///< cross-talk that isn't the prime event of its group
    sourceOn,            ///< the calibration source was on
    sourceAfterglow,
    secondElectricalCrosstalk,
    secondElectricalResidual,
    switchedSourceOn,  ///< the same two for the source that shines through the filter wheel
    switchedSourceAfterglow,
    statusBits = 16
};

void clear_status(char* bits);
bool has_status_antico(const char* bits);
bool has_status_recoil_crosstalk(const char* bits);
bool has_status_electrical_crosstalk_residual(const char* bits);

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
