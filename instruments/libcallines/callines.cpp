/*
 * Reads the components of one spectral feature from its table into CalLines, checks them row by
 * row and derives the mean energy. A component is checked before it is appended, so the three
 * vectors stay equally long and hold only usable values.
 */
#include "callines.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"

namespace {

struct Component {
    double energy = 0, width = 0, intensity = 0;
    bool valid() const { return energy > 0 && width >= 0 && intensity > 0; }  // false for NaN too
};

void append(callines::CalLines& lines, const Component& component) {
    lines.energy.push_back(component.energy);
    lines.width.push_back(component.width);
    lines.intensity.push_back(component.intensity);
    ++lines.count;
}

}  // namespace

void callines::load(const std::string& file, const std::string& name, CalLines& lines) {
    // Starts afresh, so that an object can be used for one feature after another.
    lines = {};
    lines.name = name;
    const qorfits::OpenFile table(file, name);
    qorfits::convertColumns(table, {"ENERGY", "WIDTH"}, "eV");

    // The router fills this one component anew for each row, so it has to outlive the loop.
    Component component;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "ENERGY", component.energy);
    row.connectScalar(qorfits::readOnly, "WIDTH", component.width);
    row.connectScalar(qorfits::readOnly, "INTENSITY", component.intensity);
    qorfits::forEachRow(table, [&] {
        if (!component.valid())
            throw std::runtime_error(file + ", " + name + ": row " +
                                     std::to_string(qorfits::currentRow(table)) +
                                     " needs ENERGY and INTENSITY above 0 and WIDTH not below 0");
        append(lines, component);
    });
    if (lines.count == 0) throw std::runtime_error(file + ", " + name + ": no line components");
    // Each intensity let in is positive and there is at least one, so the divisor is above 0.
    lines.reference =
        std::inner_product(lines.energy.begin(), lines.energy.end(), lines.intensity.begin(), 0.0) /
        std::accumulate(lines.intensity.begin(), lines.intensity.end(), 0.0);
}

// Needs at least one component, as load() leaves it; an empty list has no element to return.
double callines::getMinEnergy(const CalLines& lines) {
    return *std::min_element(lines.energy.begin(), lines.energy.end());
}

double callines::getMaxEnergy(const CalLines& lines) {
    return *std::max_element(lines.energy.begin(), lines.energy.end());
}
