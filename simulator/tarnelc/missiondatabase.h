/// The geometry of a mission's instrument, from a text file of keywords.
#pragma once

#include <string>
#include <vector>

namespace tarnelc {

/// Angles are degrees unless said otherwise, and pixels count from 1. "foc" is the focal plane,
/// "det" the detector in focal-plane pixels, "sky" the image of the event list. Names without one
/// of them belong to the sky around the pointing direction, with pixel (0, 0) there and x towards
/// higher right ascension.
struct s_mdb {
    // As in the file.
    double FOV_RADIUS = 0;  ///< arcmin; 0 or less: no circular limit
    double FOCALLEN = 0;    ///< in the unit of DET_XSCL
    double PSF_FWHM = 0;    ///< arcsec
    double DET_XSCL = 0, DET_YSCL = 0;
    double DET_XNPIX = 0, DET_YNPIX = 0;
    double ZOV_XPIXSIZ = 0, ZOV_YPIXSIZ = 0;
    double ZOV_XNPIX = 0, ZOV_YNPIX = 0;
    double SKY_XPIXSIZ = 0, SKY_YPIXSIZ = 0;
    double SKY_XNPIX = 0, SKY_YNPIX = 0;
    double FOC_XPIXSIZ = 0, FOC_YPIXSIZ = 0;
    double FOC_XNPIX = 0, FOC_YNPIX = 0;
    double OPTAXIS_FOCX = 0, OPTAXIS_FOCY = 0;
    double AIM_FOCX = 0, AIM_FOCY = 0;
    double FOC_ROTD = 0;                ///< of the detector against the focal plane
    double FOC_XOFF = 0, FOC_YOFF = 0;  ///< of the detector, in its pixels

    // What follows from them.
    double plate_scale = 0;  ///< for a length in the focal plane
    double cdltx = 0, cdlty = 0;
    double crpxx = 0, crpxy = 0;
    double xmin = 0, xmax = 0, ymin = 0, ymax = 0;
    double psf_fwhm = 0;
    double cdltx_sky = 0, cdlty_sky = 0;
    double crpxx_sky = 0, crpxy_sky = 0;
    double xmin_sky = 0, xmax_sky = 0, ymin_sky = 0, ymax_sky = 0;
    double resampx = 0, resampy = 0;  ///< a detector pixel's size in focal-plane pixels
    double cdltx_foc = 0, cdlty_foc = 0;
    double crpxx_foc = 0, crpxy_foc = 0;
    double xmin_foc = 0, xmax_foc = 0, ymin_foc = 0, ymax_foc = 0;
    double FOC_ROTD_sin = 0, FOC_ROTD_cos = 0;
    double crpxx_det = 0, crpxy_det = 0;
    double cdltx_det = 0, cdlty_det = 0;
    double xmin_det = 0, xmax_det = 0, ymin_det = 0, ymax_det = 0;

    /// The map of the focal plane's pixels, row after row: whether each is live.
    std::string instmap_name;
    bool instmap_flag = false;
    long nx_imap = 0, ny_imap = 0;
    std::vector<bool> instmap;
};

struct InstrumentChoice {
    std::string mission, instrument, filter, mode;
};

/// The entries of one instrument; the choice's filter and mode don't matter. Throws a Failure that
/// names all keywords that are missing or there twice. The debug flag lists the result, also in
/// output/debug_mdb.txt.
s_mdb read_mdb(const std::string& path, const InstrumentChoice& choice, bool debug);

/// The same from the file's lines.
s_mdb missionGeometry(const std::vector<std::string>& lines, const InstrumentChoice& choice,
                      bool debug);

}  // namespace tarnelc
