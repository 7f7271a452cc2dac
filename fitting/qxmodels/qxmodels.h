/// The model functions for callers with plain arrays.
///
/// All take nFlux + 1 edges of energy bins (keV, ascending) and fill flux with nFlux values. The
/// spectrum's number has no effect, and fluxError isn't touched. modelfunctions.h tells the units.
#pragma once

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif

/* Prepares the tables, which the first model that needs them would do too. */
void FNINIT(void);

/* Thermal plasma, with each line in one bin. Parameters: kT (keV), abundance, redshift. */
void qxrays_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError);
/* Black body. Parameter: kT (keV). */
void qxblbd_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError);
/* Bremsstrahlung. Parameter: kT (keV). */
void qxbrms_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError);
/* Line. Parameters: energy, standard deviation (keV); below 0, it is in one bin. */
void qxgaul_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError);
/* Transmission, from 0 to 1. Parameters, always both: hydrogen column (1e22/cm2), redshift. */
void qxphab_(const float* energy, const int* nFlux, const float* params, const int* spectrumNumber,
             float* flux, float* fluxError);

/* Power law. Parameter: photon index. The text may be null. */
void C_powerLaw(const double* energy, int nFlux, const double* params, int spectrumNumber,
                double* flux, double* fluxError, const char* initStr);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
