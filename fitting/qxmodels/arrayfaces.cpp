/*
 * Offers the models to callers with single-precision arrays. Each entry point reads the bin count
 * and spectrum number through their pointers, states how many parameters its model takes and
 * leaves the conversion to double and back to fcppModelWrapper. The plasma goes through an
 * adapter, because its lines must stay whole here. FNINIT loads the plasma table ahead of the
 * first spectrum.
 */
#include "qxmodels/modelwrappers.h"
#include "qxmodels/plasma.h"
#include "qxmodels/plasmatable.h"
#include "qxmodels/qxmodels.h"

namespace {

void plasmaOfWholeLines(const RealArray& energy, const RealArray& params, int, RealArray& flux,
                        RealArray&, const std::string&) {
    flux = qxmodels::plasmaFlux(energy, params, qxmodels::Lines::inOneBin);
}

}  // namespace

void FNINIT() { qxmodels::plasmaTable(); }

void qxrays_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError) {
    // The 3 is how many values are copied from params, so the caller's array must hold at least
    // kT, abundance and redshift.
    fcppModelWrapper(energy, *nFlux, params, *spectrumNumber, flux, fluxError, 3,
                     plasmaOfWholeLines);
}

void qxblbd_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError) {
    fcppModelWrapper(energy, *nFlux, params, *spectrumNumber, flux, fluxError, 1, blackBody);
}

void qxbrms_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError) {
    fcppModelWrapper(energy, *nFlux, params, *spectrumNumber, flux, fluxError, 1, bremsstrahlung);
}

void qxgaul_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError) {
    fcppModelWrapper(energy, *nFlux, params, *spectrumNumber, flux, fluxError, 2, emissionLine);
}

void qxphab_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError) {
    fcppModelWrapper(energy, *nFlux, params, *spectrumNumber, flux, fluxError, 2, photoAbsorption);
}
