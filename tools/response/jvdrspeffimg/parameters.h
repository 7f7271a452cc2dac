#pragma once

#include <array>
#include <string>

namespace jvdrspeffimg {

/// An opening that photons pass on their way to the detector.
struct Aperture {
    double radius = 0, height = 0;  ///< mm; above the focal plane
};
struct Baffle {
    double xcen = 0, ycen = 0;  ///< RAW pixel
    std::array<Aperture, 2> apertures;
};

struct Par {
    std::string telescop, instrume;
    double emin = 0, emax = 0;  ///< of the flat field, keV
    std::string dattfile, filtoffsetfile, emapfile;
    std::string qefile, rmffile, onaxisffile, onaxiscfile, vigfile;
    std::string outflatfile, outmaptype, stopsys;
    std::string arffile, rspfile;
    std::string regionfile, vmqevtfile;
    int minphoton = 0, sampling = 1;
    Baffle baffle;

    bool doflatfield() const;
    bool doresponse() const;
    bool doregions() const;
    bool isEfficiencyMap() const;
    int numlayers() const;  ///< of the detector, whose responses are read
};

/// Reads the parameters and finds the calibration files.
Par getPar();

}  // namespace jvdrspeffimg
