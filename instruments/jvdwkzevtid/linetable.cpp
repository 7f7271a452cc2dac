/*
 * Fills a DataType from one calibration file and looks up a material and energy in it. load has to
 * come before hasMatch, which takes lines in file order.
 */
#include "linetable.h"

#include "familytable.h"
#include "libqorfits_1.0/readtable.h"

void jvdwkzevtid::fluor::load(const std::string& fileName, const std::string& family,
                              DataType& data) {
    const FamilyTable file(fileName, family);
    data = {};
    if (family == "WKZ") {
        // Runs on across the members: keywords 1 to 3 fill variances[0], 4 to 6 variances[1], 7 to
        // 9 variances[2].
        int number = 0;
        for (EnergyVariance& variance : data.variances)
            for (double* coefficient : {&variance.constant, &variance.linear, &variance.quadratic})
                *coefficient = qorfits::getKeyValDbl(file, keywordName("VARIAN", ++number));
    }
    qorfits::convertColumns(file, {"ELOW", "EHIGH"}, "keV");
    Line line{};
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "MATERIAL", line.material);
    row.connectScalar(qorfits::readOnly, "LINE", line.name);
    row.connectScalar(qorfits::readOnly, "ELOW", line.low);
    row.connectScalar(qorfits::readOnly, "EHIGH", line.high);
    // The router reuses line for the next row, so the vector needs its own copy now.
    qorfits::forEachRow(file, [&] { data.lines.push_back(line); });
}

bool jvdwkzevtid::fluor::hasMatch(const std::string& material, double energy, const DataType& data,
                                  std::string& lineName) {
    for (const Line& line : data.lines)
        if (line.material == material && energy >= line.low && energy <= line.high) {
            lineName = line.name;
            return true;
        }
    // A NaN energy ends here too; lineName is left untouched.
    return false;
}
