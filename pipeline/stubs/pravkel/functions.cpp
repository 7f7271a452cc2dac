// The routines with a result. The others are made from exports.txt.

#define REAL_ZERO(name)                                     \
    extern "C" [[gnu::visibility("default")]] float name(); \
    float name() { return 0; }
#define INT_RESULT(name, result)                          \
    extern "C" [[gnu::visibility("default")]] int name(); \
    int name() { return result; }

REAL_ZERO(hi_)
REAL_ZERO(hie_)
REAL_ZERO(hif_)
REAL_ZERO(hij_)
REAL_ZERO(hije_)
REAL_ZERO(hmax_)
REAL_ZERO(hmin_)
REAL_ZERO(hrndm1_)
REAL_ZERO(hspfun_)
REAL_ZERO(hstati_)
REAL_ZERO(hsum_)
REAL_ZERO(hx_)
REAL_ZERO(hxe_)
REAL_ZERO(hxy_)

// Callers take 1 for "there is one".
INT_RESULT(hexist_, 1)
INT_RESULT(hlabeq_, 1)
INT_RESULT(hntnew_, 1)
INT_RESULT(mnunpt_, 1)

INT_RESULT(hlabnb_, 0)
INT_RESULT(hcreateg_, 0)
INT_RESULT(hmapg_, 0)
INT_RESULT(lenocc_, 0)
