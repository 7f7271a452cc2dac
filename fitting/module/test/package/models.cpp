/// A user's package of models, with a function of each form.
#include "mineFunctionMap.h"

extern "C" {

// resize on a valarray gives each element its second argument, whatever flux held before, so there
// is one value for every pair of neighbouring edges.
void Steady(const RealArray& energies, const RealArray& params, int, RealArray& flux, RealArray&,
            const std::string&) {
    flux.resize(energies.size() - 1, params[0]);
}

void plain(const double*, int nFlux, const double* params, int, double* flux, double*,
           const char*) {
    for (int i = 0; i < nFlux; ++i) flux[i] = 10 * params[0];
}

void single_(const float*, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float*) {
    for (int i = 0; i < *nFlux; ++i) flux[i] = 100 * params[0] * *spectrumNumber;
}

void twice_(const double*, const int* nFlux, const double* params, const int*, double* flux,
            double*) {
    // Multiplies what flux already holds, so the caller must have filled it first; the functions
    // above overwrite it.
    for (int i = 0; i < *nFlux; ++i) flux[i] *= params[0];
}
}
