/// Bad pixels of the CCD camera: maps of them, from several sources, and the BADPIX extensions that
/// list them. Functions return 0, or 1 after a message.
#pragma once

#include <fitsio.h>

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

enum { BADPIX_SIZE = 600 };

/// Where a pixel is known from.
enum BadPixelFlags {
    badInCalibration = 1,
    badOnBoard = 2,
    badBurnedSpot = 4,
    badHot = 8,
    badByUser = 16,
    badFlickering = 32,
    badTelemetered = 64
};

struct BadPixel {
    std::int16_t type;     ///< 1, a pixel; 2, part of a segment along RAWY
    std::int16_t yextent;  ///< the segment's length, at its first pixel; otherwise 0
    std::int16_t flag;
    std::int16_t counter;  ///< how often it was added, burned spots aside
};

/// By RAWX and RAWY, for one amplifier; null for a good pixel. It owns its pixels, which AddBadPix
/// makes and CutBPFromTable removes.
typedef BadPixel* BadPixelMap[BADPIX_SIZE][BADPIX_SIZE];

// --- Maps ---

/// A pixel that is there gets the new flags too.
int AddBadPix(int rawx, int rawy, BadPixel pixel, BadPixelMap map);
/// Adds the pixels of a calibration table that are bad before tlimit. origin tells whose it is: 0,
/// the user's; 1, the calibration database's; 2, the camera's own. HDUs count from 1.
int GetBadPix(const char* filename, BadPixelMap amp1, BadPixelMap amp2, int origin, int hdunum,
              double tlimit);
/// Removes the pixels that are known from nowhere but the sources in the mask.
void CutBPFromTable(BadPixelMap map, int mask);

// --- Extensions: neighbours along RAWY with the same flags share a row ---

int BadpixBintable(fitsfile* fp, BadPixelMap amp1, BadPixelMap amp2, const char* extname);
int HotBintable(fitsfile* fp, int amp, BadPixelMap map, const char* extname);
/// The same, with comments about the flags.
int CreateBPExt(fitsfile* fp, BadPixelMap map, const char* extname, int amp);
int WriteBadFlags(fitsfile* fp);
/// Copies an extension and adds the pixels of the map that it doesn't list; the others are removed
/// from the map.
int UpdateBPExt(fitsfile* out, fitsfile* in, BadPixelMap map, const char* extname, int amp,
                int hdunum);

// --- Files, with the primary HDU and keywords of an event file, which they can't replace ---

/// Null for a failure.
fitsfile* CreateFile(fitsfile* evt, const char* filename);
int WriteBPKeyword(fitsfile* evt, fitsfile* bp, const char* bpname);
int CreateBPFile(fitsfile* evt, BadPixelMap amp1, BadPixelMap amp2, const char* bpname);
int CreateHotBPFile(fitsfile* evt, int amp, BadPixelMap map, const char* bpname);
}
#pragma GCC visibility pop
