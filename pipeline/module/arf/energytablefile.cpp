#include "energytablefile.h"

#include <cmath>
#include <stdexcept>

#include "libzwutils_2.7/inputfile.h"

arf::EnergyTable arf::readEnergyTable(const std::string& name, const char* energyColumn,
                                      const char* valueColumn, const TableFaults& faults) {
    zwutils::InputFile file(name);
    if (file.status != 0) throw std::runtime_error(faults.open);
    fits_movabs_hdu(file.handle, 2, nullptr, &file.status);
    if (file.status != 0) throw std::runtime_error(faults.missing);
    EnergyTable table{fitscalls::readColumn<double>(file.handle, energyColumn, NAN, &file.status),
                      fitscalls::readColumn<double>(file.handle, valueColumn, NAN, &file.status)};
    if (file.status != 0) throw std::runtime_error(faults.columns);
    return table;
}
