/// Calls a model function with plain arrays: nFlux + 1 energies, nPar parameters, nFlux fluxes. The
/// errors are only written where the function gives some.
#pragma once

#include <algorithm>

#include "modelfunctions.h"

template <typename Real>
void callModelFunction(const Real* energy, int nFlux, const Real* params, int spectrumNumber,
                       Real* flux, Real* fluxError, const char* initStr, size_t nPar,
                       QXCCall* function) {
    // Below -1, the count would become a huge array length; at 0 there are no bins to fill.
    if (nFlux <= 0) return;
    // values starts as zeros and errors empty, so a function that gives no errors can leave errors
    // as it is.
    RealArray edges(nFlux + 1), parameters(nPar), values(nFlux), errors;
    std::copy_n(energy, edges.size(), std::begin(edges));
    std::copy_n(params, nPar, std::begin(parameters));
    function(edges, parameters, spectrumNumber, values, errors, initStr ? initStr : "");
    // Copies as many values as the function left, so it must keep to nFlux of them or flux would
    // overflow.
    std::copy(std::begin(values), std::end(values), flux);
    // Errors of another length, above all none, leave the caller's fluxError as it was; it may
    // also be null.
    if (fluxError && errors.size() == values.size())
        std::copy(std::begin(errors), std::end(errors), fluxError);
}

inline void cppModelWrapper(const double* energy, int nFlux, const double* params,
                            int spectrumNumber, double* flux, double* fluxError,
                            const char* initStr, size_t nPar, QXCCall* function) {
    callModelFunction(energy, nFlux, params, spectrumNumber, flux, fluxError, initStr, nPar,
                      function);
}

inline void fcppModelWrapper(const float* energy, int nFlux, const float* params,
                             int spectrumNumber, float* flux, float* fluxError, size_t nPar,
                             QXCCall* function) {
    // There is no text in this form; the null becomes an empty string.
    callModelFunction(energy, nFlux, params, spectrumNumber, flux, fluxError, nullptr, nPar,
                      function);
}
