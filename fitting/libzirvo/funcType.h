/// The forms that model functions have, and the map in which the engine finds them. Model packages
/// are compiled with this header and QXModelFunction.h.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "qxmodels/modelfunctions.h"

#pragma GCC visibility push(default)
class QXModelFunction;
#pragma GCC visibility pop
class MixUtility;  // what mixing models keep between calls; the engine has none

using ModelFunctionMap = std::map<std::string, QXModelFunction*>;
using SpectrumArrays = std::map<int, RealArray>;  ///< by the spectrum's number

// Besides QXCCall, which modelfunctions.h describes: the same with plain arrays, for C and for
// Fortran, there in single and double precision.

using qxccCall = void(const double* energy, int nFlux, const double* params, int spectrumNumber,
                      double* flux, double* fluxError, const char* initStr);
using qxf77Call = void(const float* energy, const int* nFlux, const float* params,
                       const int* spectrumNumber, float* flux, float* fluxError);
using qxF77Call = void(const double* energy, const int* nFlux, const double* params,
                       const int* spectrumNumber, double* flux, double* fluxError);
using QXMixCCall = void(const SpectrumArrays& energies, const std::vector<double>& params,
                        SpectrumArrays& flux, SpectrumArrays& fluxErrors, MixUtility* utility,
                        const std::string& initString);
using qxmixcall = QXMixCCall;

#pragma GCC visibility push(default)
extern ModelFunctionMap QXFunctionMap;  ///< by component; owns the functions
#pragma GCC visibility pop
