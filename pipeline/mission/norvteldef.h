/// Telescope definitions: where a sensor's pixels are and how it looks at the sky. The conventions
/// are in pranzel.h.
#pragma once

#include "atrotation.h"

struct teldef_coord_system {
    char name[64];
    int xsiz, ysiz;     ///< pixels
    int xpix1, ypix1;   ///< number of the first one
    double xcen, ycen;  ///< of the whole frame, in pixels
    double xscl, yscl;  ///< mm per pixel
    char xcol[64], ycol[64];
    char xunit[64], yunit[64];
};

/// A calorimeter pixel in the internal frame, in mm. The corners run anticlockwise.
struct teldef_zhv_pixel {
    double xcorner[4], ycorner[4];
    double x, y;  ///< its centre
};

/// A unit of the hard X-ray detector in the internal frame, in mm.
struct teldef_jqt_unit {
    double intx, inty;
};

/// Whole pixels of the active area to those of the detector.
struct teldef_act2det {
    int detx0, detx_actx, detx_acty;
    int dety0, dety_actx, dety_acty;
};

/// What the conversions use. Members that a sensor has no use for are 0.
struct teldef_coord_mission {
    teldef_coord_system ppu, raw, act, det, foc, sky;
    int raw_xoff, raw_yoff;
    char seg_col[64];
    int seg_num;
    double coe_x[4][3], coe_y[4][3];
    int actxflip, actyflip;
    double int_xcen, int_ycen, det_scal, det_xoff, det_yoff;
    double det_rotd;
    int detxflip, detyflip;
    double foc_xoff, foc_yoff, foc_rotd;  ///< DET pixels, degrees
    char sky_from[64];
    double focallen;  ///< mm
    double alignm[3][3];
    char optcoord[64];
    double optaxisx, optaxisy;  ///< DET pixels
    AtRotMat alignment, inverse_alignment;
    double cos_foc_rotd, sin_foc_rotd;
    teldef_zhv_pixel pixel[32];
    int calpixel;  ///< -1 without one
    int cal_detx, cal_dety, cal_focx, cal_focy, cal_x, cal_y;
    double cal_roll;
    teldef_act2det act2det;
    teldef_jqt_unit gso[16], pin[64];
};

struct teldef_coord_record {
    char telescop[64];
    char instrume[64];
    char file_keyword[80];
    char date[64];
    int format_version;
    int ncoords;
    teldef_coord_system* coords;  ///< as the file has them, in its order
    char* filename;               ///< as it was given to norv_coord_init
    int sensor_id;
    teldef_coord_mission* mission;
};

#pragma GCC visibility push(default)
extern "C" {

/// Reads the definition from the file's first HDU whose TELESCOP and INSTRUME match the patterns;
/// for "none" a CCD camera gets the built-in one. Null after a failure, with errno set to CFITSIO's
/// status, or to -1 for contents that aren't valid.
teldef_coord_record* norv_coord_init(const char* telescop, const char* instrume,
                                     const char* filename);
/// -3 for null, -4 for a record of no known sensor.
int norv_coord_free(teldef_coord_record* teldef);
/// The definition last read for a sensor that matches, or null.
teldef_coord_record* norv_coord_teldef(const char* telescop, const char* instrume);

/// 0 when the name is the pattern, or the pattern is null, empty or "*".
int match_name(const char* name, const char* pattern);
}
#pragma GCC visibility pop
