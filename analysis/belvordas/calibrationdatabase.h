/// The calibration database's files for the hard X-ray telescope.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The best file for data of that time. Dates are yyyy-mm-dd, or have the time behind "T"; its own
/// argument may then be null. CalFileName has 2000 bytes, extno maxret numbers, which count from 0,
/// the primary HDU; detnam may be "-". Returns 0, or 1 after a message.
int CalGetFileName(int maxret, const char* DateObs, const char* TimeObs, const char* DateEnd,
                   const char* TimeEnd, const char* DataSet, char* CalFileName, const char* expr,
                   long* extno, const char* instrument, const char* detnam);
}
#pragma GCC visibility pop
