/*
 * Provides a sample model whose value is simply one of its parameters, with its name, empty limits
 * and derivatives by finite differences. uderiv_ changes one parameter at a time, calls ulimit_
 * and ufny_ with it and puts it back.
 */
#include <cmath>

#include "cfaces/cfaces.h"
#include "jyv.h"

// The index counts from 1.
float ufny_(const float*, const float* parameters, const int* index, const int*) {
    return parameters[*index - 1];
}
void ulimit_(float*, const float*, const int*, const int*) {}
void uinfo_(const int* which, char* name, int* parameterCount, int length) {
    *parameterCount = 1;
    if (*which == 0) cfaces::toPadded("DEMO", name, length);
    if (*which == 1) cfaces::toPadded("U1", name, length);
}

void uderiv_(const float* x, float* parameters, const float* limits, float* derivatives,
             const int* index, const int* count) {
    const cfaces::ColumnMajor<const float> limit(limits, 3);
    const float start = ufny_(x, parameters, index, count);
    for (int k = *index; k < *index + *count; ++k) {
        // A negative entry here skips the parameter, and its derivative isn't touched.
        if (limit(1, k) < 0) continue;
        float& parameter = parameters[k - 1];
        const float old = parameter, size = std::abs(old);
        // Sizes between 0.01 and 100 get a step of 0.001, others a thousandth of themselves, such
        // as 0.5 for 500. Zero counts as ordinary, since its step would be 0 and the division
        // below would fail.
        const bool isOrdinary = (size > 0.01F && size < 100) || size < 1e-15F;
        const float step = isOrdinary ? 0.001F : 0.001F * size;
        parameter += step;
        ulimit_(parameters, limits, index, count);
        derivatives[k - 1] = (ufny_(x, parameters, index, count) - start) / step;
        parameter = old;
    }
}
