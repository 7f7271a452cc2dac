/// What headers of the telescope's files tell: whose they are, and the camera's mode.
#pragma once

#include <fitsio.h>

#include "highfits/fitsheader.h"

#pragma GCC visibility push(default)
extern "C" {

/// Writes DATE into the current HDU.
void AddDate(fitsfile* fptr);

// 1 when the header, or the current HDU's, is one of this telescope's camera.
int IsVMQ_Header(const FitsHeader* hdr);
int IsVMQ_File(fitsfile* fptr);
/// 1 when the header's OBS_ID is that one.
int ObsIdCkeck(const FitsHeader* hdr, const char* obsid);

// DATAMODE of the extension EVENTS. They return 0, or 1 for a failure.
int IsThisEvDatamode(const char* evfile, const char* datamode, int* match);
/// Needs a buffer of 72 bytes.
int ReadDatamode(const char* evfile, char* datamode);

/// Not 0 when the bit is set; bits count from 1, the lowest of the cell's first byte in memory.
int BitSet(int row, unsigned column, int bit, BintableInfo table);
}
#pragma GCC visibility pop
