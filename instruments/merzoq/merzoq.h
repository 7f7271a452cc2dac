/// Effective areas: the calibration files behind them, and the files that hold them.
///
/// A calibration file's table is its first one or the one that its name selects. Energies are in
/// keV, or a unit that the column tells, and ascend; values are linear between the rows and
/// constant beyond them:
///
///     on-axis area         ENERGY, EFFAREA (cm^2)
///     quantum efficiency   ENERGY, QE (one value a group of pixels); image GROUP
///     blocking filter      ENERGY, TRANSMISSION
///     filter wheel         the same; keywords HEIGHT, RADIUS (mm); perhaps an image OPEN
///     gate valve           ENERGY, TRANSMISSION; perhaps an image OPEN
///     contamination        ENERGY, SIGMA (one value a constituent); image GROUP; table COLUMN with
///                          TIME, DENSITY (one value a group)
///     vignetting           INSTRUME, ENERGY, COEF: a polynomial of the off-axis angle (arcmin),
///                          lowest power first
///     strip imager's       table QE with ENERGY and QE0 to QE4, the RAW image of each layer
///     quantum efficiency
///
/// The images have the size of the detector in DET pixels. GROUP gives each pixel's group, counted
/// from 0, or -1 or nothing for a pixel that detects nothing or isn't contaminated; OPEN is the
/// share of each pixel that isn't covered.
///
/// Failures are std::runtime_error.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "fitsregion/fitsregion.h"
#include "parametervalues/numberlist.h"
#include "qorfits.h"

#pragma GCC visibility push(default)
namespace merzoq {

using parametervalues::listStringsToDoubles;

/// Element [x][y] belongs to pixel (x + 1, y + 1).
template <typename T>
using Image = std::vector<std::vector<T>>;

// --- Tables ---

/// Several functions on one ascending grid.
struct Curves {
    std::vector<double> grid;
    std::vector<std::vector<double>> values;  ///< [point][function]

    /// Linear between the points and constant beyond them.
    std::vector<double> at(double x) const;
};

// --- Responses and areas ---

/// The energy bins of a response, in keV.
struct s_rmfegrid {
    std::vector<double> low, high, centre;
};
/// Reads the bins of a response matrix.
void rmfproc(const std::string& file, s_rmfegrid& grid);

/// Reads an on-axis effective area.
void geteadata(const std::string& file, std::vector<double>& energies, std::vector<double>& areas);

/// What an effective-area file tells of its making.
struct arfkeywords {
    std::string telescop = "";  ///< empty for the mission's own
    std::string instrume = "";
    std::string detnam = "";  ///< empty for none
    double geomarea = 0;      ///< cm^2
    std::string emapfile = "";
    double tstart = 0;
    std::string vmqevtfile = "";
    std::string filter = "NONE";
    qorfits::FilePtr times = nullptr;  ///< at a table that tells from which date tstart counts
};
/// Writes the area (cm^2) of each bin (keV) as an OGIP table SPECRESP.
void writearffile(const std::string& file, const arfkeywords& keywords,
                  const std::vector<double>& low, const std::vector<double>& high,
                  const std::vector<double>& areas);
/// Reads such a file.
void getarfdata(const std::string& file, s_rmfegrid& grid, std::vector<double>& areas);

// --- Detectors ---

/// What the pixels let through, which is the same for all pixels of a group.
struct PixelGroups {
    long count = 0;
    Image<int> group = {};                               ///< -1 where nothing is detected
    std::vector<std::vector<double>> transmission = {};  ///< [energy][group]
};

struct Efficiencies {
    PixelGroups qe;  ///< quantum efficiency, with the filters and the gate valve in the beam
    PixelGroups contamination = {};
    // The calorimeter's alone:
    double filterheight = 0, filterradius = 0;                      ///< mm
    Image<double> gatevalvepixeltrans = {}, filterpixeltrans = {};  ///< each pixel's free share
};

/// What is asked for. A file "NONE", in any case, lets everything through.
struct EfficiencyQuery {
    double time = 0;  ///< the contamination grows with it; as its file counts it
    std::string qefile, contamifile;
    long numdetx = 0, numdety = 0;
    std::vector<double> energies;
    /// Empty lists stand for 1, the file's column density at that time, and 1.
    std::vector<double> abund = {};              ///< of each constituent
    std::vector<double> cols = {}, covfac = {};  ///< column density and covered share of each group
};

/// What stands before the calorimeter.
struct CalorimeterFilters {
    std::string obffile;
    std::string filter, fwfile;  ///< an open filter, such as "OPEN1", needs no file
    bool gatevalveclosed = false;
    std::string gatevalvefile;
};

Efficiencies zrpefficiencies(const EfficiencyQuery& query);
Efficiencies qmvefficiencies(const EfficiencyQuery& query, const CalorimeterFilters& filters);

/// The strip imager's quantum efficiency at each energy, [energy][x][y][layer], in RAW pixels.
inline constexpr int jvdLayers = 5;
using LayerEfficiency = std::array<double, jvdLayers>;
std::vector<Image<LayerEfficiency>> readjvdqedata(const std::string& file, long rawxsize,
                                                  long rawysize,
                                                  const std::vector<double>& energies);

// --- Telescopes ---

/// The instrument's rows: polynomials on a grid of energies.
Curves readqorvignetfile(const std::string& file, const std::string& instrument);
/// The share of the on-axis area that is left at an off-axis angle theta (arcmin).
double qorvignetfactor(const Curves& polynomials, double energy, double theta);

/// Whether a ray-traced photon took the regular way, by its path code: reflected once by the front
/// of a primary mirror and once by that of a secondary one.
bool ChkDblRefl(std::string_view pathcode);

// --- Regions ---

struct FreeRegion {
    void operator()(SAORegion* region) const { fits_free_region(region); }
};
using Region = std::unique_ptr<SAORegion, FreeRegion>;

/// Reads a region file. One with positions on the sky needs the image's coordinates. On failure
/// status is CFITSIO's and the region null; a file without any shape is a failure too.
Region readRegion(const std::string& file, WCSdata* image, int& status);
/// One region a file, in pixels.
std::vector<Region> setupregionstruct(const std::vector<std::string>& files);

}  // namespace merzoq
#pragma GCC visibility pop
