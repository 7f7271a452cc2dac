/// Small calibration tables of the telescope as records. The readers return 0, or 1 after a
/// message.
#pragma once

#include <fitsio.h>

#pragma GCC visibility push(default)
extern "C" {

/// Place and radius of a calibration source.
struct CalSourceRecord {
    int detx, dety, r;
};
/// Into an array with room for each row. HDUs count from 1, the primary one.
int ReadCalSourcesFile(const char* path, CalSourceRecord* out, int hdu);

/// The window of a read-out waveform.
struct WaveColumnRecord {
    int wave, amp, offset, firstColumn, columnCount;
};
/// From the current HDU, with room for each row. The path is for messages.
int ReadColFile(const char* path, fitsfile* fptr, WaveColumnRecord* out);

/// Event and split thresholds, by the camera's mode.
struct ThresholdRecord {
    int vmqvsub;  ///< the substrate voltage's setting
    int pcevent, pcsplit, wtevent, wtsplit, pdevent, pdsplit;
    int pcevtthr, pcsplitthr, wtbiasth, pdbiasth;
};
/// With an HDU of -1, from the extension VMQVSUB.
int ReadThrFile(const char* path, int hdu, int vmqvsub, ThresholdRecord* out);

struct PhasConfRecord {
    int values[9];
};
/// The latest one that is valid at the time. *isdefault tells whether it is 1 to 9, as it is
/// without any.
int GetPhasConf(const char* path, PhasConfRecord* out, int* isdefault, double time);
}
#pragma GCC visibility pop
