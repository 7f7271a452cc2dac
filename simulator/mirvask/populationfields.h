/*
 * Holds the one list that ties the point source parameters' names to their fields, so that reading
 * and listing them can't drift apart. The record's type is a template parameter: getPars passes a
 * mutable one to fill it, listParameters a const one. A visitor must accept double, int, bool and
 * std::string. fluxlim is left out, since getPars derives it.
 */
#pragma once

#include <string>

#include "parameters.h"

namespace mirvask {

/// Calls visit(name, value) for each parameter of the point sources, in their order.
template <typename LogNS, typename Visit>
void forEachField(LogNS& logNS, const Visit& visit) {
    visit("slopebright1", logNS.slopebright1);
    visit("slopefaint1", logNS.slopefaint1);
    visit("fluxbreak", logNS.fluxbreak);
    visit("norm1", logNS.norm1);
    visit("slope2", logNS.slope2);
    visit("norm2", logNS.norm2);
    visit("fluxsens", logNS.fluxsens);
    visit("sigtonoise", logNS.sigtonoise);
    visit("fluxmin", logNS.fluxmin);
    visit("fluxmax", logNS.fluxmax);
    visit("ctstoflux", logNS.ctstoflux);
    visit("bandpasslo", logNS.bandpasslo);
    visit("bandpasshi", logNS.bandpasshi);
    visit("spectype1", logNS.spectype1);
    visit("specmod1", logNS.specmod1);
    visit("specpar1", logNS.specpar1);
    visit("nhmod1", logNS.nhmod1);
    // The names count from zero: fabs0 to fabs5, then fpar0 to fpar4.
    for (std::size_t i = 0; i < logNS.fabs.size(); ++i)
        visit("fabs" + std::to_string(i), logNS.fabs[i]);
    for (std::size_t i = 0; i < logNS.fpar.size(); ++i)
        visit("fpar" + std::to_string(i), logNS.fpar[i]);
    visit("samespec", logNS.samespec);
    visit("specmod2", logNS.specmod2);
    visit("specpar2", logNS.specpar2);
    visit("nhmod2", logNS.nhmod2);
}

}  // namespace mirvask
