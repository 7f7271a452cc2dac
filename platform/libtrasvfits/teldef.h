/// Telescope definitions: the chain of an instrument's coordinate systems, from its pixels (number
/// 0, as a rule RAW) to the sky image, and the steps between them.
///
/// A definition file is a FITS file with these keywords in its primary header; NAME stands for the
/// name of a system:
///
///     TELESCOP, INSTRUME
///     NCOORDS, COORDn      how many systems there are, and their names; n counts from 0
///     NAME_XSIZ, NAMEXPIX1, NAME_XCEN, NAME_XSCL, NAME_XCOL, NAMEXUNIT
///                          number of pixels and first pixel; centre, mm in a pixel, column and
///                          unit may be missing; the same with Y
///     STEPn                how to go from system n to n + 1: BASIC, RAWTODET, MULTISEG or SKYATT.
///                          Without it SKYATT leads into SKY, RAWTODET out of RAW where there are
///                          segments, and BASIC does the rest
///     FOCALLEN             mm; ALIGNM11 to ALIGNM33, ROLLSIGN and ROLLOFF, as in alignment files
///     OPTCOORD, OPTAXISX, OPTAXISY, OPT_ROTD, OPTXFLIP, OPTYFLIP
///                          the system that holds the optical axis, its place there, and the axes
///                          of the telescope
///     RANDSYS, RANDSCAL    the system in which positions are randomised, and the one whose pixels
///                          they are spread over; may be missing
///
/// BASIC steps into ACT take ACTXFLIP and ACTYFLIP, those into DET the same and DET_ROTD, those
/// into FOC FOC_XOFF, FOC_YOFF (pixels of the system below) and FOC_ROTD.
///
/// RAWTODET steps take SEG_COL, SEG_NUM and, for each segment i, COE_Xi_A, _B and _C, COE_Yi_A, _B
/// and _C: x' = A + B x + C y. Or, where these are missing, a table PIXEL_MAP with a row for each
/// pixel: its number PIXEL and its corners PIXELX and PIXELY, counter-clockwise from the lower left
/// one, which INT_XCEN, NAME_XOFF, NAME_SCAL (all mm) and NAMEXFLIP, the same with Y, place in the
/// system above. A raw position then counts within its pixel, which is 1 wide; the first one is the
/// pixel's centre.
///
/// A MULTISEG step out of system n takes a table MULTISEGn: an integer column for each property,
/// then COE_X and COE_Y (A, B and C). The first row holds the default properties. Its keywords
/// WINXOFF and WINYOFF tell the stems of the events' keywords for window offsets, WINXPROP and
/// WINYPROP the properties that choose between them; NONE stands for none.
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "trasv.h"

#pragma GCC visibility push(default)

/// One system's coordinates. All its segments share them.
struct COORDDEF {
    std::string name;
    std::string x_column, y_column;
    int first_x, first_y, last_x, last_y;  ///< pixels
    int x_size, y_size;                    ///< numbers of pixels
    double min_x, min_y, max_x, max_y;     ///< the outer edges of the first and last pixels
    double x_center, y_center;             ///< the reference pixel
    double x_scale, y_scale;               ///< size of a pixel: degrees in SKY, else mm
    std::string unit;                      ///< of the scales
    int first_segment, segments;
};

enum TRTYPE { trBasic = 1, trRawToDet = 2, trMultiseg = 3, trSkyAtt = 4 };

struct TRBASIC {
    double x_offset, y_offset;  ///< pixels of the lower system
    double rotation;            ///< degrees, from x towards y
};

/// One entry of a PIXEL_MAP.
struct RAWPIXEL {
    int number;
    double x[4], y[4];  ///< corners in mm
};

struct TRRAWTODET {
    int variant;         ///< 1: pixels with corners, 2: segments with coefficients
    int single_segment;  ///< 1: events needn't tell their segment
    std::string segment_column;
    // Only in variant 1. The position of a corner x in the higher system is
    // x_center + x_flip (x - x_origin - x_offset) / scale, with that system's centre.
    std::vector<RAWPIXEL> pixels;
    double x_origin, y_origin, x_offset, y_offset, scale;
};

struct MULTISEGPROPERTY {
    std::string name;
    int min, max;  ///< over all rows
};

struct TRMULTISEG {
    std::vector<MULTISEGPROPERTY> properties;
    std::vector<std::vector<int>> rows;        ///< values by property; the first are the defaults
    std::vector<int> sorted;                   ///< the rows' numbers in the order of their values
    std::string x_offset_stem, y_offset_stem;  ///< keywords of the window offsets, or NONE
    /// The property that chooses the offset, -1 where there is one offset for all.
    int x_window_property, y_window_property;
};

struct TRSKYATT {
    ALIGN align;               ///< between systems below SKY no turn
    double focal_length;       ///< mm
    double pixels_per_radian;  ///< of the higher system
    /// Size of a pixel over the focal length, in the lower and the higher system.
    double x_low, y_low, x_high, y_high;
    /// The frame of the higher system: a nominal attitude followed by the alignment.
    QUAT nominal;
    PROJECTION last;  ///< that of the last conversion
};

/// The step from a system to the next. Of the last four members, one is filled.
struct TRSTEP {
    int x_flip, y_flip;  ///< 1 or -1
    /// From the lower system to the higher one, for each segment or row; flips are included. That
    /// of a SKYATT step is for an attitude that turns nothing.
    std::vector<XFORM2D> xforms;
    std::vector<XFORM2D> inverses;
    TRBASIC basic;
    TRRAWTODET rawtodet;
    TRMULTISEG multiseg;
    TRSKYATT skyatt;
};

struct TRTELESCOPE {
    int optcoord_sysnum;    ///< the system that holds the optical axis, -999 where it is unknown
    double x_axis, y_axis;  ///< the optical axis there
    double scale;           ///< mm in a pixel of that system
    double rotation;        ///< degrees
    int x_flip, y_flip;     ///< 1 or -1
};

struct TELDEF2 {
    std::string filename, mission, instrument;
    std::vector<COORDDEF> systems;
    std::vector<int> trtypes;          ///< TRTYPE of the step from each system to the next
    std::vector<TRSTEP> steps;         ///< these steps
    std::vector<double> pixel_scales;  ///< mm in a pixel of each system, SKY too
    TRTELESCOPE telescope;
    int sky_coordsys;                        ///< -9999 where there is none; else the highest
    int rand_coordsys, rand_scale_coordsys;  ///< -1 for none
    XFORM2D det_to_sky;                      ///< that of the last convertDetectorToSkyUsingTeldef
};
using TELDEF = TELDEF2;

extern "C" {

/// Returns 0 and a new record, or a FITS status and null after a message through the parameter
/// library's error hook. An extension that the name selects doesn't matter.
int readTelDef2(const char* filename, TELDEF2** teldef);
void destroyTelDef2(TELDEF2* teldef);
void printTelDef2(const TELDEF2* teldef, FILE* stream);

/// The same record in an older interface's ways; null after a message.
TELDEF* readTelDef(const char* filename);
void destroyTelDef(TELDEF* teldef);
/// 0.2 for a file that tells the types of its steps, 0.1 for others, -1 after a message for none.
double getTelDefFormatVersion(const char* filename);

/// Negative for an unknown name; case doesn't matter.
int getCoordSystemNumberFromName(const TELDEF2* teldef, const char* name);

/// Centres SKY on a pointing, in degrees. Until then it is centred on (0, 0) with roll 0. Without a
/// SKY system nothing changes.
void setSkyCoordCenterInTelDef2(TELDEF2* teldef, double ra, double dec, double roll);
void setSkyCoordCenterInTeldef(TELDEF* teldef, double ra, double dec, double roll);

// Steps. system is the number of the step's lower system in both directions. They return 0, or
// another value with the results unchanged where there is no such position, segment or row.

int convertToHigherCoordBasic(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                              double x, double y);
int convertToLowerCoordBasic(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                             double x, double y);

int convertToHigherCoordRawtodet(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                 long long segment, double x, double y);
int convertToLowerCoordRawtodet(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                long long segment, double x, double y);

/// properties holds a value for each; the window offsets are added to the lower position.
int convertToHigherCoordMultiseg(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                 const int* properties, long long xWindowOffset, double x, double y,
                                 long long yWindowOffset);
int convertToLowerCoordMultiseg(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                const int* properties, long long xWindowOffset, double x, double y,
                                long long yWindowOffset);
/// The row of the table with these properties, counted from 0; -1 for none.
int findMultisegRow(const TELDEF2* teldef, int system, const int* properties);

/// Into SKY, q is the attitude of the satellite; between other systems, a turn of the focal plane.
/// speed, in units of the speed of light, times direction is added to celestial unit vectors on the
/// way up and taken away on the way down.
int convertToHigherCoordSkyAtt(TELDEF2* teldef, double* xOut, double* yOut, int system,
                               const QUAT* q, const double* direction, double x, double y,
                               double speed);
int convertToLowerCoordSkyAtt(TELDEF2* teldef, double* xOut, double* yOut, int system,
                              const QUAT* q, const double* direction, double x, double y,
                              double speed);
/// With the attitude and aberration of the step's last conversion, in either direction.
int repeatConvertToHigherCoordSkyAtt(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                     double x, double y);
int repeatConvertToLowerCoordSkyAtt(const TELDEF2* teldef, double* xOut, double* yOut, int system,
                                    double x, double y);

/// From the system below SKY. Leaves in det_to_sky the linear transform that is closest about that
/// system's centre.
int convertDetectorToSkyUsingTeldef(TELDEF* teldef, double* xSky, double* ySky, const QUAT* q,
                                    const double* direction, double x, double y, double speed);

/// A new transform from the system that holds the optical axis to mm from that axis.
XFORM2D* getXform2dFromTrTelescopeParameters(const COORDDEF* optcoord,
                                             const TRTELESCOPE* telescope);
}
#pragma GCC visibility pop
