/// The CCD camera's line profiles, as its response matrix is made of them.
#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "testing/fitstable.h"

struct Subregion {
    double time, left, fwhm;
};

/// Subregions 300 pixels wide. Those whose left edge is NaN have no corners, and -1 stands for a
/// missing one.
inline FitsTable profiles(const std::vector<Subregion>& subregions,
                          const std::vector<double>& energies = {1, 10}) {
    const std::string format = std::to_string(energies.size()) + "D";
    std::vector<Column> columns{{"TIME", "D"},
                                {"CORNER_DETX", "4J", "", -1},
                                {"CORNER_DETY", "4J", "", -1},
                                {"ENERGY", format}};
    for (const char* name :
         {"PRIMARY_FWHM", "SECONDARY_OFFSET", "SECONDARY_AMP", "SECONDARY_FWHM", "ESCAPE_OFFSET",
          "ESCAPE_AMP", "ESCAPE_FWHM", "FLUOR_OFFSET", "FLUOR_AMP", "FLUOR_FWHM", "CONST_AMP"})
        columns.push_back({name, format});
    FitsTable table("RMFPARAM", columns);
    table.key("INSTRUME", "ZRP").key("NSUBREG", 2);
    const auto flat = [&](double value) { return std::vector<double>(energies.size(), value); };
    for (const auto& [time, left, fwhm] : subregions) {
        const bool isFiller = std::isnan(left);
        const Cell x(std::vector<double>{left, left + 299, left + 299, left}),
            y(std::vector<double>{1, 1, 300, 300});
        table.row({time, isFiller ? null : x, isFiller ? null : y, energies, flat(fwhm), flat(0.1),
                   flat(0), flat(0.1), flat(1), flat(0), flat(0.1), flat(1), flat(0), flat(0.1),
                   flat(0)});
    }
    return table;
}
