/// The calibration database's files for the CCD telescope.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The best file for data of that time. Dates are yyyy-mm-dd, or have the time behind "T"; its own
/// argument may then be null. CalFileName has 2000 bytes, extno maxret numbers, which count from 0,
/// the primary HDU. Returns 0, or 1 after a message.
int CalGetFileName(int maxret, const char* DateObs, const char* TimeObs, const char* DateEnd,
                   const char* TimeEnd, const char* DataSet, char* CalFileName, const char* expr,
                   long* extno);

/// The number of the extension so named, where the primary HDU is 1.
int CalGetExtNumber(const char* filename, const char* extname, long* extnum);
}
#pragma GCC visibility pop
