/// The instrument's answer to photons: response matrix, effective area and internal background.
#pragma once

#include <string>
#include <vector>

#include "parameters.h"
#include "spectra.h"
#include "spectralfiles/spectralfiles.h"

namespace tarnelc {

/// Throws a Failure for a calibration file that isn't there.
void check_calfiles(const s_calfiles& files);

/// A response matrix with its range of channels. These functions throw a Failure for a file that
/// can't be used.
struct Response {
    RmfRecord matrix;
    long TLMIN1 = 0, TLMAX1 = 0;
};
Response load_rmf(const std::string& path, bool debug);
ArfRecord load_arf(const std::string& path, bool debug);

/// The grid of energies that both have. Its bins may differ by the tolerance, a share of their
/// width. Throws a Failure.
EnergyGrid check_arf_rmf_compatibility(const RmfRecord& matrix, const ArfRecord& area,
                                       double tolerance);

/// Makes a matrix that holds an effective area one of probabilities, and multiplies the areas of
/// the ARF, cm^2, by its. Throws a Failure where those already are the telescope's.
void separateArea(RmfRecord& matrix, std::vector<double>& areas);

struct EnergyRange {
    double low, high;
};
/// The middle of the matrix's last row without response before the others, or its first row, and
/// the same at its end. All rows for a matrix that has no response.
EnergyRange rmf_energy_sensitivity(const RmfRecord& matrix);

/// Counts that come from the instrument itself.
struct InternalBackground {
    long firstChannel = 0;
    std::vector<double> rates;  ///< counts/s over the focal plane, by channel
};

/// Reads the instrument's own counts from a spectrum, whose channels must be the response's.
InternalBackground load_internal_background(const std::string& path, const s_mdb& mdb,
                                            const Response& response, bool debug);

/// The same from what the file holds.
InternalBackground backgroundRates(const PhaRecord& spectrum, long firstChannel,
                                   const std::string& telescope, const s_mdb& mdb);

}  // namespace tarnelc
