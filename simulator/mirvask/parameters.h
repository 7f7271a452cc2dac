/// What a run of mirvask is told.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "simulation/spectralmodel.h"

namespace mirvask {

/// The outputs: the user's root with a prefix before its last component.
struct s_files {
    std::string difspec_fitsfile;   ///< table model
    std::string difspec_datfile;    ///< diffuse spectrum
    std::string psource_txtfile;    ///< point sources
    std::string difsource_txtfile;  ///< the diffuse source
    std::string zsource_txtfile;    ///< the point sources' redshifts

    std::vector<std::string> all() const {
        return {difspec_fitsfile, difspec_datfile, psource_txtfile, difsource_txtfile,
                zsource_txtfile};
    }
};

struct s_obs {
    double exposure = 0;     ///< seconds
    double ra = 0, dec = 0;  ///< degrees
    double radius = 0;       ///< of the field, arcmin
    double nhgal = 0;        ///< the Galaxy's column there, cm^-2

    /// The field's area in square arcmin.
    double area() const;
};

/// keV. The last bin may reach beyond emax.
struct s_engrid {
    double emin = 0, emax = 0, de = 0;
    std::vector<double> ebin_mid, ebin_edges;
};

struct s_flags {
    bool flaglogns = false, flaggal = false, flagswcx = false, flagdgrb = false, flaggrxe = false;

    bool any() const { return flaglogns || flaggal || flagswcx || flagdgrb || flaggrxe; }
};

/// Two populations of point sources. Fluxes are erg/cm2/s in the band.
struct s_logNS {
    // Their numbers above a flux follow power laws, the first one's with a break; the norms are
    // sources a square degree between fluxmin and fluxmax.
    double slopebright1 = 0, slopefaint1 = 0, fluxbreak = 0, norm1 = 0;
    double slope2 = 0, norm2 = 0;
    double fluxsens = 0, sigtonoise = 0, fluxmin = 0, fluxmax = 0;
    double fluxlim = 0;  ///< what is fainter isn't resolved
    double ctstoflux = 0;
    double bandpasslo = 0, bandpasshi = 0;  ///< keV
    int spectype1 = 0;                      ///< a SpectralMix
    std::string specmod1;
    double specpar1 = 0, nhmod1 = 0;
    std::array<double, 6> fabs{};  ///< shares of the columns of gas
    std::array<double, 5> fpar{};  ///< shares of the photon indices or opening angles
    bool samespec = false;         ///< the second population has the first one's spectra
    std::string specmod2;
    double specpar2 = 0, nhmod2 = 0;
};

/// What the first population's spectra are.
enum SpectralMix {
    oneModel,  ///< specmod1 for all
    absorbed,  ///< power laws behind gas, the densest of which also reflects
    throughTorus
};

struct s_flux {
    double swcxOVII = 0;  ///< photons/cm2/s/sr
    double swcxcont = 0;  ///< erg/cm2/s/arcmin2
};

struct Params {
    s_files files;
    s_obs obs;
    s_engrid engrid;
    s_flags flags;
    s_logNS logNS;
    s_flux flux;
    long seed = 0;
    bool clobber = false, debug = false;
    std::string mode;
};

/// Throws a Failure that names all faults.
Params getPars(int argc, char** argv);

void listParameters(const Params& par);

}  // namespace mirvask
