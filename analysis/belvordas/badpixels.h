/// Bad pixels of the hard X-ray telescope's detectors: when each is bad, from three sources, and
/// the BADPIX extensions that list them. Functions return 0, or 1 after a message.
///
/// Maps are indexed by RAWX and RAWY, for one detector, DET0 to DET3. Times are mission seconds.
/// Lists belong to the caller and come from malloc. A reader starts them anew: free old ones before
/// a map is filled again.
#pragma once

#include <fitsio.h>

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

enum { DETECTOR_SIZE = 32 };

/// Pixels that were switched off on board.
struct DisPixInterval {
    double start, stop;
};
struct DisPixCell {
    DisPixInterval* intervals;
    int count;
};
typedef DisPixCell DisPixMap[DETECTOR_SIZE][DETECTOR_SIZE];

/// Pixels that the calibration knows as bad, from a time on; without flags they are good.
struct BadPixFileCell {
    double time;
    std::int16_t badflag;
};
typedef BadPixFileCell BadPixFileMap[DETECTOR_SIZE][DETECTOR_SIZE];

/// What an event file lists, and where all sources are merged.
struct BadPixExtEntry {
    double time, time_stop;
    std::int16_t badflag;
};
struct BadPixExtCell {
    BadPixExtEntry* entries;
    int count;
};
typedef BadPixExtCell BadPixExtMap[DETECTOR_SIZE][DETECTOR_SIZE];

// --- Readers. extnum is the HDU, from 1, or -1 for the detector's extension. ---

int ReadDisPixFile(DisPixMap map, const char* filename, long extnum, const char* detnam,
                   const char* instrument, double tstart, double tstop);
/// All rows must have a flag of the mask.
int ReadBadPixFile(BadPixFileMap map, const char* filename, long extnum, const char* detnam,
                   const char* instrument, unsigned short flagmask, double tstart);
/// Leaves out rows with a flag of the mask. *found tells whether there is such an extension, and
/// *hdunum which HDU it is, or -1.
int ReadEvtBadPixExt(BadPixExtMap map, const char* evtfile, const char* detnam,
                     unsigned short flagmask, int* found, int* hdunum);

// --- Merging: they append to the lists of dst ---

/// Each pixel is bad until tstop.
int UpdateBPExtWithBadPixData(BadPixFileMap src, BadPixExtMap dst, double tstop);
int UpdateBPExtWithDisPixData(DisPixMap src, BadPixExtMap dst);
int UpdateBPExtWithBadPixExtData(BadPixExtMap src, BadPixExtMap dst);
/// For qsort: by flag, then by time.
int CompareBPInfo(const BadPixExtEntry* a, const BadPixExtEntry* b);
void SortBadPixExtData(BadPixExtMap map);

// --- Writers ---

/// What an extension's header tells of the observation.
struct BPKeywordInfo {
    char instrume[71], obs_id[71], origin[71];
    double tstart, tstop;
    std::int64_t mjdrefi;
    double mjdreff;
};
/// Appends an extension with the entries that have a flag of the mask.
int CreateBPExt(fitsfile* fp, BadPixExtMap map, int extver, const char* detnam,
                const BPKeywordInfo* info, unsigned short flagmask);
/// A file with the primary HDU of an event file, which it can't replace, and all four detectors.
int CreateBPFile(BadPixExtMap maps[4], const char* outfile, const BPKeywordInfo* info,
                 const char* evtfile, unsigned short flagmask);
/// Comments about the flags of events.
int WriteStatus(fitsfile* fp);
}
#pragma GCC visibility pop
