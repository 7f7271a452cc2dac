/// Data that the extractors share with this library by name. The order and sizes of the members are
/// what they rely on. Texts are padded with blanks.
#pragma once

#include <cstddef>

#pragma GCC visibility push(default)

/// The run's science files.
struct InputFilesBlock {
    char names[999][160];
    int count;
};
static_assert(offsetof(InputFilesBlock, count) == 159840 && sizeof(InputFilesBlock) == 159844);

/// The names of the columns with starts and stops in tables of good times.
struct GoodTimeColumnsBlock {
    char gtistartcol[80], gtistopcol[80];
};
static_assert(sizeof(GoodTimeColumnsBlock) == 160);

struct GoodTimeCapacityBlock {
    int unused;
    int maxgti;  ///< of the caller's arrays for time ranges
};
static_assert(sizeof(GoodTimeCapacityBlock) == 8);

/// What an output tells of the observation. The writers of light curves and spectra fill it in.
struct ObservationBlock {
    double mjdref;  ///< its fraction where mjdrefi isn't 0
    int mjdrefi;
    float ra_pnt, dec_pnt, equinox;   ///< degrees, years
    char date_obs[80], time_obs[80];  ///< of the first input
    char date_end[80], time_end[80];  ///< of the last one
    char instrume[80], object[80], radecsys[80];
    char timesys[40], timeunit[40];
};
static_assert(offsetof(ObservationBlock, equinox) == 20 &&
              offsetof(ObservationBlock, timesys) == 584 && sizeof(ObservationBlock) == 664);

/// Comments for the headers of outputs.
struct CommentsBlock {
    char comment_lines[128][80];
    int ncomments;
};
static_assert(offsetof(CommentsBlock, ncomments) == 10240 && sizeof(CommentsBlock) == 10244);

extern "C" {

extern InputFilesBlock gtiorfiles_;
extern GoodTimeColumnsBlock gtistuff_;
extern GoodTimeCapacityBlock gtiinfo_;
extern ObservationBlock gtinfo_;
extern CommentsBlock comments_;

/// Non-zero: problems with the input that the library could get past end the program.
extern int bail_;
/// 1 while events are selected by their phase.
extern int genphase_;
/// The first input's time resolution, in its own unit; 0 when it tells none.
extern double timeres_;
/// Non-zero when the bins of a light curve must be multiples of the time resolution.
extern int multiple_;
/// What the times of a light curve count from: "INDEF" for the reference date, "FLOAT" for the
/// first bin, or a number of seconds.
extern char offset_value_[80];
}
#pragma GCC visibility pop
