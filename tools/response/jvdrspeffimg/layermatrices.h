/// The response matrices of the detector's layers, and the response that they add up to.
#pragma once

#include <string>
#include <vector>

#include "merzoq.h"
#include "vosket.h"

namespace jvdrspeffimg {

/// [energy bin][channel]
using Matrix = std::vector<std::vector<double>>;

class LayerMatrices {
public:
    /// The file has them as RMF_LAYER0 and so on; the first one tells the bins of all.
    LayerMatrices(const std::string& file, int layers);

    const merzoq::s_rmfegrid& bins() const { return bins_; }  ///< keV
    /// Each matrix times the effective areas of its layer, which are areas[energy bin][layer].
    Matrix response(const Matrix& areas) const;
    /// Writes such a response, with what the first matrix's header tells.
    void writeResponseFiles(const std::string& file, Matrix response);

private:
    void readLayout(vosket::RMFData& matrix);

    std::string file_;
    int layers_;
    vosket::RMFData layout_;
    merzoq::s_rmfegrid bins_;
};

}  // namespace jvdrspeffimg
