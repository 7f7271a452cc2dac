/// Header values that the inputs hand on to the exposure map.
#pragma once

#include <initializer_list>
#include <string>
#include <variant>
#include <vector>

#include "keywordcheck/keywordcheck.h"
#include "qorfits.h"

namespace qorexpmap {

/// Each member is named after its keyword.
struct KeywordValues {
    std::string m_telescop, m_instrume, m_detnam;
    double m_tstart = 0, m_tstop = 0;    ///< of the good times
    double m_ra_obj = 0, m_dec_obj = 0;  ///< the target
    double m_ra_pnt = 0, m_dec_pnt = 0;  ///< the optical axis, on average
    double m_ra_nom = 0, m_dec_nom = 0, m_pa_nom = 0;
    double m_optaxisx = 0, m_optaxisy = 0, m_opt_rotd = 0;
    double m_raw_xscl = 0, m_raw_yscl = 0;
    double m_act_xscl = 0, m_act_yscl = 0;
    double m_det_xscl = 0, m_det_yscl = 0;
    double m_focallen = 0, m_foc_xscl = 0, m_foc_yscl = 0;
    long long m_raw_xsiz = 0, m_act_xsiz = 0, m_act_ysiz = 0, m_det_xsiz = 0, m_det_ysiz = 0;
    long long m_detxflip = 0, m_detyflip = 0;
    long long m_foc_xsiz = 0, m_foc_ysiz = 0;
    double m_foc_xoff = 0, m_foc_yoff = 0, m_foc_rotd = 0;
    long long m_optxflip = 0, m_optyflip = 0;
    long long m_numtheta = 0;  ///< annuli that the target was in
    std::string m_ctype1, m_ctype2;
    double m_crval1 = 0, m_crpix1 = 0, m_cdelt1 = 0;
    double m_crval2 = 0, m_crpix2 = 0, m_cdelt2 = 0;
    double m_qmvpxwid = 0, m_qmvpxgap = 0;
    std::string m_gatevalv, m_filter;

    keywordcheck::Epoch m_epoch;  ///< from which the good times count

    // Derived from these; DET and FOC are square.
    double m_det_center = 0, m_foc_center = 0, m_sky_center = 0;  ///< pixels
    double m_det_foc_ratio = 0;                                   ///< FOC pixels in a DET pixel
    double m_pix_per_radian = 0;
    double m_skyx_inc = 0, m_skyy_inc = 0;  ///< degrees per pixel
};

struct Keyword {
    const char* name;
    std::variant<std::string KeywordValues::*, double KeywordValues::*, long long KeywordValues::*>
        value;
    const char* comment;
};
using Keywords = std::vector<Keyword>;

extern const Keywords originKeywords;  ///< telescope, instrument, detector
extern const Keywords rawScaleKeywords;
extern const Keywords gridKeywords;        ///< how the coordinates lie in each other
extern const Keywords pixelWidthKeywords;  ///< the calorimeter's
extern const Keywords filterKeywords;      ///< the calorimeter's
extern const Keywords axisKeywords[2];

void readKeywords(qorfits::FilePtr file, const Keywords& keywords, KeywordValues& values);
void writeKeywords(qorfits::FilePtr file, const Keywords& keywords, const KeywordValues& values);
/// The coordinates of both axes, in degrees.
void writeAxes(qorfits::FilePtr file, const KeywordValues& values);

/// One line for each of the named keywords.
void logKeywords(const KeywordValues& values, std::initializer_list<const char*> names);

}  // namespace qorexpmap
