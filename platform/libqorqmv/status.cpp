/*
 * Clears and tests an event's status flags, where each test reads a single one of the sixteen
 * bytes that clear_status zeroes.
 */
#include <algorithm>

#include "qorqmv.h"

void qorqmv::clear_status(char* bits) { std::fill_n(bits, statusBits, 0); }

bool qorqmv::has_status_antico(const char* bits) { return bits[anticoincidence]; }

bool qorqmv::has_status_recoil_crosstalk(const char* bits) { return bits[recoilEnergyMatch]; }

bool qorqmv::has_status_electrical_crosstalk_residual(const char* bits) {
    return bits[electricalResidual];
}
