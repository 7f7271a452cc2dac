/// The keywords that all files of the calorimeter carry. Statuses are CFITSIO's, and -1 stands for
/// a missing file; each is told on the error stream.
#pragma once

#include <fitsio.h>

enum zhv_keyword {
    ZHV_TELESCOP,
    ZHV_INSTRUME,
    ZHV_OBS_MODE,
    ZHV_DATAMODE,
    ZHV_FILTER,
    ZHV_GATEVALV,
    ZHV_OBJECT,
    ZHV_OBSERVER,
    ZHV_DATE_OBS,
    ZHV_TIME_OBS,
    ZHV_DATE_END,
    ZHV_TIME_END,
    ZHV_TSTART,
    ZHV_TSTOP,
    ZHV_TELAPSE,
    ZHV_ONTIME,
    ZHV_RADECSYS,
    ZHV_EQUINOX,
    ZHV_RA_OBJ,
    ZHV_DEC_OBJ,
    ZHV_RA_PNT,
    ZHV_DEC_PNT,
    ZHV_RA_NOM,
    ZHV_DEC_NOM,
    ZHV_PA_NOM,
    ZHV_MEAN_EA1,
    ZHV_MEAN_EA2,
    ZHV_MEAN_EA3,
    ZHV_MJDREFI,
    ZHV_MJDREFF,
    ZHV_TIMEREF,
    ZHV_TIMESYS,
    ZHV_TIMEUNIT,
    ZHV_TASSIGN,
    ZHV_CLOCKAPP,
    ZHV_TIMEDEL,
    ZHV_TIMEPIXR,
    ZHV_TIERRELA,
    ZHV_TIERABSO,
    ZHV_CREATOR,
    ZHV_ORIGIN,
    ZHV_TLM_FILE,
    ZHV_TIM_FILE,
    ZHV_ATT_FILE,
    ZHV_ORB_FILE,
    ZHV_TELDEF,
    ZHV_HDUCLASS,
    ZHV_HDUCLAS1,
    ZHV_HDUCLAS2,
    ZHV_MTYPE1,
    ZHV_MFORM1,
    ZHV_MTYPE2,
    ZHV_MFORM2,
    ZHV_MTYPE3,
    ZHV_MFORM3,
    ZHV_KEYWORDS
};

union zhv_key_value {
    const char* text;
    double real;
    int whole;  ///< also 1 and 0 for yes and no
};

/// Indexed by zhv_keyword. The texts stay their owners'.
struct zhv_std_keys {
    zhv_key_value value[ZHV_KEYWORDS];
    const char* name[ZHV_KEYWORDS];  ///< a null leaves the keyword out of copies
    const char* comment[ZHV_KEYWORDS];
};

#pragma GCC visibility push(default)
extern "C" {

extern const char zhvFitsHeaderUtil_version[];
/// One that all modules share. It is empty at first.
extern zhv_std_keys stdkeys;

void zhvSetDefaultKeywordValues(zhv_std_keys* keys);

/// Adds the keywords to the current header, and room for more. A null HDUCLAS1 or ORIGIN leaves
/// these out.
int zhvWriteStdKeys(fitsfile* file, zhv_std_keys* keys);
/// Adds those of the coordinates.
int zhvWriteDMcoorKeys(fitsfile* file, const zhv_std_keys* keys);
/// Copies what the input has of them.
int zhvCopyStdKeys(fitsfile* input, fitsfile* output, const zhv_std_keys* keys);
/// Brings all keywords of time in line with TSTART, TSTOP and ONTIME; an ONTIME of 0 becomes the
/// time between the first two.
int zhvUpdateStdTimeKeys(fitsfile* file, zhv_std_keys* keys);
/// Completes a table of so many rows: times, date, history and checksums.
int zhvFinalizeStdKeys(fitsfile* file, zhv_std_keys* keys, long rows, const char* module);

/// Makes the name of a first-level file from that of the telemetry, which the bank tells, and the
/// suffix; sets TLM_FILE and TIM_FILE. name has size bytes.
void zhvGetFFFname(zhv_std_keys* keys, char* name, int size, const char* suffix);
/// Takes ORIGIN from the bank.
void zhvGetFFForigin(zhv_std_keys* keys);
}
#pragma GCC visibility pop
