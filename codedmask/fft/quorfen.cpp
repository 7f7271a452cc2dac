/*
 * Gives the fft templates plain function names, one family for double and one for float. Nearly
 * every function only forwards its arguments; the two-dimensional transforms first settle their
 * work array through Scratch. No state is kept here: twiddles and bit reversal offsets live in the
 * caller's wtab and itab. The complex transform has provideTables see to them and then takes the
 * number of twiddles from itab[0], whereas the functions for single steps use the tables they are
 * given, which therefore have to be filled beforehand.
 */
#include "quorfen.h"

#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <new>

#include "twodimensions.h"

namespace {

using fft::Kind, fft::Wave;

/// The caller's scratch array or, for the time of a call, one of its own.
template <typename T>
class Scratch {
public:
    // The size, rows * valuesPerRow, matters only when supplied is null; the length of a supplied
    // array can't be checked here, so the caller answers for it. The complex and real transforms
    // ask for 8 values per row, the cosine and sine ones for 4: with 64 rows that makes 512 or
    // 256.
    Scratch(T* supplied, int rows, int valuesPerRow) : values_(supplied) {
        // own_ stays empty on this path, so the destructor leaves the caller's array alone.
        if (supplied) return;
        // The cast comes before the product, so that it is formed in size_t: 2^28 rows of 8 values
        // make 2^31, one more than a 32-bit int holds. The nothrow form reports failure by a null
        // pointer, which the test below relies on; plain new would throw past it. The values are
        // not initialized, so whoever uses the array must write a place before reading it.
        own_.reset(new (std::nothrow) T[static_cast<std::size_t>(rows) * valuesPerRow]);
        values_ = own_.get();
        if (values_) return;
        std::fputs("fft2d memory allocation error\n", stderr);
        // The wrappers return void and have no way to report failure, so the whole program ends
        // here. Objects on the stack are not destroyed by exit. Once a constructor returns,
        // values_ is therefore not null for any positive size.
        std::exit(1);
    }
    // Lets a Scratch stand where a T* is expected. Template deduction doesn't look through such a
    // conversion, which is why the wrappers name T explicitly, as in transformComplex2d<T>. The
    // const concerns the holder only; the values themselves stay writable.
    operator T*() const { return values_; }

private:
    // Points to the caller's array or into own_, and is what the conversion hands out in both
    // cases. It must not be kept beyond the wrapper's call, since own_ frees its array at the end.
    T* values_;
    std::unique_ptr<T[]> own_;
};

// Any value but 0 means plain. This fits what cfttree returns, 1 for a plain block and 0 for a
// twisted one, so its result can go straight to cftleaf as plainflag. With k = 8, for example,
// splitUpTo divides once by 4, is left with 2, an even number, and so reports a twisted block: 0.
Kind kindOf(int plainflag) { return plainflag ? Kind::plain : Kind::twisted; }

}  // namespace

// A family's functions, each a name for one of the templates.
#define QUORFEN_DEFINE(T, NAME)                                                                    \
    void NAME(makewt)(int ntw, int* itab, T* wtab) { fft::buildTwiddles(ntw, itab, wtab); }        \
    void NAME(makect)(int ncos, int* itab, T* c) { fft::buildCosines(ncos, itab, c); }             \
    void NAME(makeipt)(int ntw, int* itab) { fft::buildReversal(ntw, itab); }                      \
    void NAME(bitrv2)(int n, int* itab, T* a) { fft::reverseBits<false>(n, itab, a); }             \
    void NAME(bitrv2conj)(int n, int* itab, T* a) { fft::reverseBits<true>(n, itab, a); }          \
    void NAME(bitrv216)(T * a) { fft::permute(a, fft::reversed16); }                               \
    void NAME(bitrv216neg)(T * a) { fft::permute(a, fft::negated16); }                             \
    void NAME(bitrv208)(T * a) { fft::permute(a, fft::reversed8); }                                \
    void NAME(bitrv208neg)(T * a) { fft::permute(a, fft::negated8); }                              \
                                                                                                   \
    void NAME(cdft)(int n, int sign, T* a, int* itab, T* wtab) {                                   \
        fft::transformComplex(n, sign, a, itab, wtab);                                             \
    }                                                                                              \
    void NAME(rdft)(int n, int sign, T* a, int* itab, T* wtab) {                                   \
        fft::transformReal(n, sign, a, itab, wtab);                                                \
    }                                                                                              \
    void NAME(cftfsub)(int n, T* a, int* itab, int ntw, T* wtab) {                                 \
        fft::transformWithTables<false>(n, a, itab, ntw, wtab);                                    \
    }                                                                                              \
    void NAME(cftbsub)(int n, T* a, int* itab, int ntw, T* wtab) {                                 \
        fft::transformWithTables<true>(n, a, itab, ntw, wtab);                                     \
    }                                                                                              \
    void NAME(rftfsub)(int n, T* a, int ncos, T* c) { fft::separateHalves<false>(n, a, ncos, c); } \
    void NAME(rftbsub)(int n, T* a, int ncos, T* c) { fft::separateHalves<true>(n, a, ncos, c); }  \
    void NAME(cftf1st)(int n, T* a, T* w) { fft::firstStage<false>(n, a, w); }                     \
    void NAME(cftb1st)(int n, T* a, T* w) { fft::firstStage<true>(n, a, w); }                      \
    void NAME(cftmdl1)(int n, T* a, T* w) { fft::plainStage(n, a, w); }                            \
    void NAME(cftmdl2)(int n, T* a, T* w) { fft::twistedStage(n, a, w); }                          \
    void NAME(cftrec4)(int n, T* a, int ntw, T* wtab) { fft::finishLongBlock(n, a, wtab + ntw); }  \
    int NAME(cfttree)(int m, int j, int k, T* a, int ntw, T* wtab) {                               \
        return fft::splitUpTo(m, j, k, a, wtab + ntw) == Kind::plain;                              \
    }                                                                                              \
    void NAME(cftleaf)(int n, int plainflag, T* a, int ntw, T* wtab) {                             \
        fft::finishBlock(kindOf(plainflag), n, a, wtab + ntw);                                     \
    }                                                                                              \
    void NAME(cftfx41)(int n, T* a, int ntw, T* wtab) {                                            \
        fft::finishLeaves(Kind::plain, n, a, wtab + ntw);                                          \
    }                                                                                              \
    void NAME(cftf161)(T * a, T * w) { fft::plainSixteen(a, w); }                                  \
    void NAME(cftf162)(T * a, T * w) { fft::twistedSixteen(a, w); }                                \
    void NAME(cftf081)(T * a, T * w) { fft::plainEight(a, w); }                                    \
    void NAME(cftf082)(T * a, T * w) { fft::twistedEight(a, w); }                                  \
    void NAME(cftf040)(T * a) { fft::transformFour<false>(a); }                                    \
    void NAME(cftb040)(T * a) { fft::transformFour<true>(a); }                                     \
    void NAME(cftx020)(T * a) { fft::plainPair(a); }                                               \
                                                                                                   \
    void NAME(ddct)(int n, int sign, T* a, int* itab, T* wtab) {                                   \
        fft::transformStaggered<Wave::cosine>(n, sign, a, itab, wtab);                             \
    }                                                                                              \
    void NAME(ddst)(int n, int sign, T* a, int* itab, T* wtab) {                                   \
        fft::transformStaggered<Wave::sine>(n, sign, a, itab, wtab);                               \
    }                                                                                              \
    void NAME(dfct)(int n, T* a, T* work, int* itab, T* wtab) {                                    \
        fft::transformCosine(n, a, work, itab, wtab);                                              \
    }                                                                                              \
    void NAME(dfst)(int n, T* a, T* work, int* itab, T* wtab) {                                    \
        fft::transformSine(n, a, work, itab, wtab);                                                \
    }                                                                                              \
    void NAME(dctsub)(int n, T* a, int ncos, T* c) {                                               \
        fft::rotatePairs<Wave::cosine>(n, a, ncos, c);                                             \
    }                                                                                              \
    void NAME(dstsub)(int n, T* a, int ncos, T* c) {                                               \
        fft::rotatePairs<Wave::sine>(n, a, ncos, c);                                               \
    }                                                                                              \
                                                                                                   \
    void NAME(cdft2d)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab) {        \
        const Scratch<T> scratch(work, nrows, 8);                                                  \
        fft::transformComplex2d<T>(nrows, ncols, sign, a, scratch, itab, wtab);                    \
    }                                                                                              \
    void NAME(rdft2d)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab) {        \
        const Scratch<T> scratch(work, nrows, 8);                                                  \
        fft::transformReal2d<T>(nrows, ncols, sign, a, scratch, itab, wtab);                       \
    }                                                                                              \
    void NAME(rdft2dsort)(int nrows, int ncols, int sign, T** a) {                                 \
        fft::sortReal2d(nrows, ncols, sign, a);                                                    \
    }                                                                                              \
    void NAME(ddct2d)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab) {        \
        const Scratch<T> scratch(work, nrows, 4);                                                  \
        fft::transformStaggered2d<Wave::cosine, T>(nrows, ncols, sign, a, scratch, itab, wtab);    \
    }                                                                                              \
    void NAME(ddst2d)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab) {        \
        const Scratch<T> scratch(work, nrows, 4);                                                  \
        fft::transformStaggered2d<Wave::sine, T>(nrows, ncols, sign, a, scratch, itab, wtab);      \
    }                                                                                              \
    void NAME(cdft2d_sub)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab) {    \
        fft::transformComplexColumns(nrows, ncols, sign, a, work, itab, wtab);                     \
    }                                                                                              \
    void NAME(rdft2d_sub)(int nrows, int sign, T** a) {                                            \
        fft::separateFirstColumns(nrows, sign, a);                                                 \
    }                                                                                              \
    void NAME(ddxt2d_sub)(int nrows, int ncols, int kind, int sign, T** a, T* work, int* itab,     \
                          T* wtab) {                                                               \
        if (kind == 0)                                                                             \
            fft::transformStaggeredColumns<Wave::cosine>(nrows, ncols, sign, a, work, itab, wtab); \
        else                                                                                       \
            fft::transformStaggeredColumns<Wave::sine>(nrows, ncols, sign, a, work, itab, wtab);   \
    }

// Both families come from the same macro body, so a change there reaches double and float alike.
// The functions differ in how they take twiddles: cftmdl1 and cftmdl2 want the start of the
// entries for their own stage, while cftrec4, cfttree, cftleaf and cftfx41 take the whole table
// with its length and count back from its end. For cftfx41 with n = 128 that means the last 8 and
// the last 32 values, so ntw must be at least 32. The functions ending in _sub pass work on as it
// is; a null there is not replaced by an array from Scratch.
QUORFEN_DEFINE(double, QUORFEN_DOUBLE)
QUORFEN_DEFINE(float, QUORFEN_SINGLE)
