/// Lists of sources: text files with one source a line.
///
///     # ra, dec, nh, model, its parameter, flux, band,
///     # spectrum's file, its layout, its units, term
///     150.1, 2.2, 3.0e20, plaw, 1.8, 1.0e-13, 0.5-2.0, none, 1, 1
///     150.2, 2.1, 1.0e21, bb, 0.5, 1.0e-12, 0.3-10, none, 1, 1, extmod(flat,0,3.5)
///
/// The term makes a source vary or gives it a size: pulse, burst, extmod or image.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "geometry.h"

namespace tarnelc {

/// Lower numbers are an Emission (simulation/spectralmodel.h).
enum SpectralType { userSpectrum = 6, torusWhole, torusThick, torusMild };

enum SpatialModel {
    pointSource = 1,
    gaussianDisc,
    powerLawDisc,
    ellipse,
    betaModel,
    flatDisc,
    imageSource
};

/// The spatial model, then its values as extendedsources.h tells. Lengths are in arcmin.
using SpatialRow = std::array<double, 8>;

inline SpatialModel modelOf(const SpatialRow& row) { return static_cast<SpatialModel>(row[0]); }

struct Source {
    double ra = 0, dec = 0;  ///< degrees
    double nh = 0;           ///< of the gas in front of it, cm^-2
    int spec_type = 0;
    double spec_par = 0;
    double flux_par = 0;                    ///< without absorption, erg/cm2/s in the band
    double band_lower = 0, band_upper = 0;  ///< keV
    std::string spec_file = "none";
    int spec_format = 0, units = 0;

    double period = 0, pulse_fraction = 0;     ///< seconds; 0: no pulse
    double tburst = 0, trise = 0, tdecay = 0;  ///< seconds from the start of the exposure
    double burst_rat = 0;                      ///< the peak's excess in units of the steady rate
    int iz = 0;                                ///< the burst's number, from 1; 0: no burst

    SpatialRow sdmat{pointSource};
    std::string image_file = "none";

    double zred = 0;   ///< redshift
    double nhint = 0;  ///< of the gas at the source itself, cm^-2

    SkyDirection direction() const { return {ra, dec}; }
};

struct SourceList {
    std::vector<Source> sources;
    int nburst = 0;

    /// The other list's bursts are numbered on.
    void append(const SourceList& other);
};

/// Throws a Failure that names a line's faults. Spectra may also lie beside the list. The run's
/// outputs will spare the files that the list names.
SourceList read_source_list(const std::string& path, bool debug);

/// The same from the file's lines; the path is for messages.
SourceList parsedSources(const std::vector<std::string>& lines, const std::string& path,
                         bool debug);

/// Prints them, for debugging.
void printSpatialRows(const char* title, const std::vector<Source>& sources);

/// Gives the sources from the first one on the redshifts and columns of a list with as many lines
/// as there are such sources. For another number of lines it warns and changes nothing.
void read_redshift_list(const std::string& path, std::size_t first, std::size_t count,
                        std::vector<Source>& sources, bool debug);

}  // namespace tarnelc
