#include "energytablefile.h"

#include <stdexcept>

#include "tablecolumn.h"

arf::EnergyTable arf::readEnergyTable(const std::string& name, const char* energyColumn,
                                      const char* valueColumn, const TableFaults& faults) {
    zwutils::InputFile file(name);
    if (file.status != 0) throw std::runtime_error(faults.open);
    fits_movabs_hdu(file.handle, 2, nullptr, &file.status);
    if (file.status != 0) throw std::runtime_error(faults.missing);
    const long rows = zwutils::countRows(file);
    EnergyTable table{readColumn(file, energyColumn, rows), readColumn(file, valueColumn, rows)};
    if (file.status != 0) throw std::runtime_error(faults.columns);
    return table;
}
