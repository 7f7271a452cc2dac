/// Fast Fourier, cosine and sine transforms of double and, with an s before the name, float data.
///
/// They work in place, in lengths that are powers of two, and check nothing. itab and wtab hold
/// tables that the transforms build when they need them; the caller owns them, sets itab[0] to 0
/// before their first use and keeps a pair for each precision. For the longest transform of n
/// values itab needs 2 + sqrt(n / 2) entries, wtab n / 4 for cdft, n / 2 for rdft, 5 n / 4 for ddct
/// and ddst, 5 n / 8 for dfct and dfst. In two dimensions n is the larger of columns and rows, for
/// cdft2d and rdft2d of columns and 2 rows; rdft2d needs n / 4 + columns / 4 values.
///
/// Sums are over all j; a sign below 0 is the second of two directions. No factors are applied:
///   cdft    x[j] exp(+-2 pi i j k / (n / 2)), x[j] = a[2 j] + i a[2 j + 1]
///   rdft    a[j] cos(2 pi j k / n) in a[2 k], a[j] sin(2 pi j k / n) in a[2 k + 1], and the
///   cosines
///           of k = n / 2 in a[1]; sign < 0 turns this into the data times n / 2
///   ddct    a[j] cos(pi j (k + 1/2) / n); sign < 0: a[j] cos(pi (j + 1/2) k / n)
///   ddst    the same with sines; a[0] stands for place n on the side without the half
///   dfct    a[j] cos(pi j k / n) for n + 1 values; work has n / 2 + 1
///   dfst    a[j] sin(pi j k / n); a[0] becomes 0; work has n / 2 values
/// In two dimensions a has nrows pointers to ncols values. work may be null, or hold 8 values a
/// row, for ddct2d and ddst2d 4; without memory for it the process ends. rdft2dsort brings the
/// result of rdft2d into the order a[k][2 l], a[k][2 l + 1] for l up to ncols / 2, in rows that
/// have room for two more values, and back with sign < 0.
///
/// The other functions are the transforms' steps: tables (make...), bit reversals (bitrv...), and
/// blocks of a complex transform (cft...).
#pragma once

#define QUORFEN_DECLARE(T, NAME)                                                               \
    void NAME(makewt)(int ntw, int* itab, T* wtab);                                            \
    void NAME(makect)(int ncos, int* itab, T* c);                                              \
    void NAME(makeipt)(int ntw, int* itab);                                                    \
    void NAME(bitrv2)(int n, int* itab, T* a);                                                 \
    void NAME(bitrv2conj)(int n, int* itab, T* a);                                             \
    void NAME(bitrv216)(T * a);                                                                \
    void NAME(bitrv216neg)(T * a);                                                             \
    void NAME(bitrv208)(T * a);                                                                \
    void NAME(bitrv208neg)(T * a);                                                             \
                                                                                               \
    void NAME(cdft)(int n, int sign, T* a, int* itab, T* wtab);                                \
    void NAME(rdft)(int n, int sign, T* a, int* itab, T* wtab);                                \
    void NAME(cftfsub)(int n, T* a, int* itab, int ntw, T* wtab);                              \
    void NAME(cftbsub)(int n, T* a, int* itab, int ntw, T* wtab);                              \
    void NAME(rftfsub)(int n, T* a, int ncos, T* c);                                           \
    void NAME(rftbsub)(int n, T* a, int ncos, T* c);                                           \
    void NAME(cftf1st)(int n, T* a, T* w);                                                     \
    void NAME(cftb1st)(int n, T* a, T* w);                                                     \
    void NAME(cftmdl1)(int n, T* a, T* w);                                                     \
    void NAME(cftmdl2)(int n, T* a, T* w);                                                     \
    void NAME(cftrec4)(int n, T* a, int ntw, T* wtab);                                         \
    int NAME(cfttree)(int m, int j, int k, T* a, int ntw, T* wtab);                            \
    void NAME(cftleaf)(int n, int plainflag, T* a, int ntw, T* wtab);                          \
    void NAME(cftfx41)(int n, T* a, int ntw, T* wtab);                                         \
    void NAME(cftf161)(T * a, T * w);                                                          \
    void NAME(cftf162)(T * a, T * w);                                                          \
    void NAME(cftf081)(T * a, T * w);                                                          \
    void NAME(cftf082)(T * a, T * w);                                                          \
    void NAME(cftf040)(T * a);                                                                 \
    void NAME(cftb040)(T * a);                                                                 \
    void NAME(cftx020)(T * a);                                                                 \
                                                                                               \
    void NAME(ddct)(int n, int sign, T* a, int* itab, T* wtab);                                \
    void NAME(ddst)(int n, int sign, T* a, int* itab, T* wtab);                                \
    void NAME(dfct)(int n, T* a, T* work, int* itab, T* wtab);                                 \
    void NAME(dfst)(int n, T* a, T* work, int* itab, T* wtab);                                 \
    void NAME(dctsub)(int n, T* a, int ncos, T* c);                                            \
    void NAME(dstsub)(int n, T* a, int ncos, T* c);                                            \
                                                                                               \
    void NAME(cdft2d)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab);     \
    void NAME(rdft2d)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab);     \
    void NAME(rdft2dsort)(int nrows, int ncols, int sign, T** a);                              \
    void NAME(ddct2d)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab);     \
    void NAME(ddst2d)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab);     \
    void NAME(cdft2d_sub)(int nrows, int ncols, int sign, T** a, T* work, int* itab, T* wtab); \
    void NAME(rdft2d_sub)(int nrows, int sign, T** a);                                         \
    void NAME(ddxt2d_sub)(int nrows, int ncols, int kind, int sign, T** a, T* work, int* itab, \
                          T* wtab);

#define QUORFEN_DOUBLE(name) name
#define QUORFEN_SINGLE(name) s##name

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif
QUORFEN_DECLARE(double, QUORFEN_DOUBLE)
QUORFEN_DECLARE(float, QUORFEN_SINGLE)
#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
