#pragma once

#include <string>

namespace vonk2det {

struct Params {
    std::string instrume;                             ///< JVD1 or JVD2
    int jvdunit = 0;                                  ///< 1 or 2
    std::string vonk1teldef, vonk2teldef, jvdteldef;  ///< as entered
    // File names without what stands in brackets behind them.
    std::string infile1name, infile2name, outfilename;
    std::string inext, outext;
    int flipfactor = 1;    ///< sign of offsets and sine: 1 or -1
    std::string startsys;  ///< upper case

    bool usevonk1() const;
    bool usevonk2() const;
};

Params getPar();

}  // namespace vonk2det
