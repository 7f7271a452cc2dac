/// Prints the distribution for one pixel and for two, so that a calibration file can be looked at.
/// A program without a main of its own gets this one.
#include <cstdio>

#include "residualdark.h"

#pragma GCC visibility push(default)
int main() {
    RDDparam* const param = allocateRDDparam();
    const int sensor = 0, ccd = 1, mode = 4;
    readRDDparam(param, "residualdark.fits", sensor, ccd, mode, 1e-5, 1e8);
    adjustZeroOfRDDmodel(param, 0);
    for (int x = -60; x <= 150; ++x)
        std::printf("%g %g %g\n", double(x), calculateRDDmodel(param, x),
                    multiPixelRDDmodel(param, 2, x));
    destroyRDDparam(param);
}
#pragma GCC visibility pop
