#pragma once

namespace vmqmisc {

/// The functions of gamma.h behind each library's own names, which messages tell.
struct GammaFunctions {
    const char *seriesName, *fractionName, *upperName;

    int series(float* p, float a, float x, float* logGamma) const;
    int fraction(float* q, float a, float x, float* logGamma) const;
    int upper(float a, float x, float* q) const;
};

float logGamma(float a);

}  // namespace vmqmisc
