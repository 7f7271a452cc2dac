/*
 * Loads two columns of a FITS table as a quantity by energy and checks them before handing them
 * out. Faults in the file's structure are thrown with the caller's texts, while faults in the
 * numbers are found by requireSound.
 */
#include "energytablefile.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "libzwutils_2.7/inputfile.h"
#include "modulework/modulework.h"

arf::EnergyTable arf::readEnergyTable(const std::string& name, const char* energyColumn,
                                      const char* valueColumn, const TableFaults& faults) {
    zwutils::InputFile file(name);
    if (file.status != 0) throw std::runtime_error(faults.open);
    fits_movabs_hdu(file.handle, 2, nullptr, &file.status);
    if (file.status != 0) throw std::runtime_error(faults.missing);
    fitscalls::convertColumns(file.handle, {energyColumn}, "keV");
    fitscalls::convertColumns(file.handle, {"Area"}, "cm**2");
    EnergyTable table{fitscalls::readColumn<double>(file.handle, energyColumn, NAN, &file.status),
                      fitscalls::readColumn<double>(file.handle, valueColumn, NAN, &file.status)};
    if (file.status != 0) throw std::runtime_error(faults.columns);
    requireSound(table, name);
    return table;
}

void arf::requireSound(EnergyTable& table, const std::string& file) {
    auto& [energies, values] = table;
    // Comparing with !(x > 0) treats NaN like 0. Energies 1, 2, 0, NaN with values 5, 6, 0, 0
    // shrink to 1, 2. One row stays in any case.
    while (energies.size() > 1 && !(energies.back() > 0) && !(values.back() > 0)) {
        energies.pop_back();
        values.pop_back();
    }
    // This has to come before the test of the order, because comparisons with NaN would make
    // is_sorted meaningless.
    for (std::size_t row = 0; row < energies.size(); ++row)
        if (!std::isfinite(energies[row]) || !std::isfinite(values[row]))
            modulework::fail("a number is missing in row %zu of '%s'", row + 1, file.c_str());
    // is_sorted accepts equal neighbours, as a step needs them, so a table with a single energy
    // throughout has to be caught here.
    const bool isFlat = energies.size() > 1 && energies.front() == energies.back();
    if (isFlat || !std::ranges::is_sorted(energies))
        modulework::fail("the energies in '%s' don't rise", file.c_str());
}
