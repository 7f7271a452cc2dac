#pragma once

#include <string>

namespace vonksim {

struct Params {
    std::string infile1, infile2;
    std::string outrootjvd, outrootvonk;
    std::string jvd1teldef, jvd2teldef, vonk1teldef, vonk2teldef;
    double freq1, freq2;                ///< Hz
    double xamp1, yamp1, xamp2, yamp2;  ///< mm
    double ramp1, ramp2;                ///< thousandths of a radian
    int typemotion;
    double deltatvonk;                 ///< s
    double randerr, consterr, sinerr;  ///< mm; consterr is that of the sinusoidal error
    double freqerr;                    ///< Hz
    double seed;
};

Params getPar();

}  // namespace vonksim
