/// Times of the CCD camera's rows: when their exposure sequence started, and which exposure of it
/// they belong to.
#pragma once

namespace qortimelib {

/// Header keywords of the same names; seconds, but for CCDSIZE.
struct CcdExposure {
    double timedel = 0, timtranb = 0, expdeadb = 0, timtrana = 0, expdeada = 0, flushimb = 0;
    double lastdead = 0, lastdel = 0, nomexpo = 0, timepixr = 0;
    long long ccdsize = 0;  ///< rows
};

/// Exposures follow one another within a subcycle, each of a band of the CCD's rows.
struct ZRPParams {
    double subcycleshift = 0;  ///< to the first exposure, s
    double subcycletime = 0;   ///< from one to the next, s
    double adjlasttime = 0;    ///< more for the last one, s
    int nexp = 0;              ///< exposures in a subcycle
    int dely = 0;              ///< rows in a band

    /// How many seconds after the sequence's start the exposure of that row was taken.
    double shift(int rawy) const;
};

/// Logs what it finds. Fails for an exposure that has no subcycle.
ZRPParams windowingConstants(const CcdExposure& exposure);

/// Tells the user how the next function works.
void logFineTIRule();
/// The clock's counter with its fraction, of which SEQ_START_TIME has all but the highest byte. It
/// lies nearest to l32ti, so it may belong to the round before or after.
double calcFineTI_ZRP(long long l32ti, double seqStartTime);

}  // namespace qortimelib
