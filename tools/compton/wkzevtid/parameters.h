#pragma once

#include <string>

namespace wkzevtidlib {

/// The parameters that the parameter file describes.
struct Par {
    std::string infile, outfile;
    int occurrenceid;
    std::string remapfile, fluorefile, badpixfile, probseqfile, probfovfile;
    bool rejectbgo, skipreco;
    int strangepix;
    int numsignal;  ///< the most signals an occurrence may have
    std::string datamode;
    /// Within these distances signals are merged, mm; the camera's least ones raise them.
    double d10, d1a1a, d1a1b, d1a2, d1a3;
    double a, b;
    double probaccept2, probaccept3, probaccept4;
    double distz;
    double paraoffset0, paraoffset1, paraoffset2;
    double weight0, weight1, weight2, weight3;
    std::string outtracefile;
    int seed;
    bool writetrace;
    bool corners;  ///< delgmethod is "corner", not "analytic"
};

/// Asks for the parameters and checks them.
Par getPar();

}  // namespace wkzevtidlib
