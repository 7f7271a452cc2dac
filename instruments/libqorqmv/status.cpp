/*
 * Writes and reads single flags in an event's status, an array of 16 chars that the caller owns
 * and StatusFlag indexes. Only clear_status touches the whole array, so it has to come first on
 * one that isn't filled yet.
 */
#include <algorithm>

#include "qorqmv.h"

void qorqmv::clear_status(char* bits) { std::fill_n(bits, statusBits, 0); }

void qorqmv::set_status_general_gti(bool outside, char* bits) { bits[outsideGeneralGti] = outside; }

void qorqmv::set_status_pixel_gti(bool outside, char* bits) { bits[outsidePixelGti] = outside; }

void qorqmv::set_status_antico(bool coincident, char* bits) { bits[anticoincidence] = coincident; }

void qorqmv::set_status_prox(bool proximate, char* bits) { bits[proximity] = proximate; }

// Writes both flags on each call, so false also removes what an earlier call had set.
void qorqmv::set_status_recoil(bool candidate, bool energyMatched, char* bits) {
    bits[recoilCandidate] = candidate;
    bits[recoilEnergyMatch] = energyMatched;
}

void qorqmv::set_status_electrical(bool marked, bool prime, char* bits) {
    bits[electricalCrosstalk] = marked;
    bits[electricalPrime] = prime;
}

void qorqmv::set_status_electrical2(bool marked, bool prime, char* bits) {
    bits[secondElectricalCrosstalk] = marked;
    bits[secondElectricalPrime] = prime;
}

void qorqmv::set_status_zdq(bool on, bool afterglow, bool throughFilterWheel, char* bits) {
    // With throughFilterWheel these are flags 12 and 13, otherwise 8 and 9. The other source's
    // pair keeps its values.
    bits[throughFilterWheel ? switchedSourceOn : sourceOn] = on;
    bits[throughFilterWheel ? switchedSourceAfterglow : sourceAfterglow] = afterglow;
}

bool qorqmv::has_status_antico(const char* bits) { return bits[anticoincidence]; }

// Looks at the match flag alone, so that flag must be set only together with the candidate flag.
bool qorqmv::has_status_recoil_crosstalk(const char* bits) { return bits[recoilEnergyMatch]; }

bool qorqmv::has_status_electrical_crosstalk_residual(const char* bits) {
    return bits[electricalCrosstalk] && !bits[electricalPrime];
}
