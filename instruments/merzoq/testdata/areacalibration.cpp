/*
 * Makes small calibration tables whose values are easy to work out by hand, for tests of the
 * effective area. The functions return tables in memory; writeAreaCalibration writes a whole set
 * under fixed names into a folder that must exist. The expected values in the tests depend on
 * these numbers.
 */
#include "areacalibration.h"

namespace {

using Row = std::vector<double>;

FitsTable pixelGroups(int xsize, int ysize) {
    Row row(xsize, 0);
    // The right half is group 1: with xsize 4, columns 2 and 3.
    for (int x = xsize / 2; x < xsize; ++x) row[x] = 1;
    std::vector<Row> rows(ysize, row);
    // The first pixel belongs to no group, so both sizes must be at least 1.
    rows[0][0] = -1;
    return FitsTable::image("GROUP", rows);
}

}  // namespace

FitsTable onAxisArea(const std::vector<std::pair<double, double>>& points) {
    FitsTable table("EFFAREA1", {{"Energy", "1D", "keV"}, {"EFFAREA", "1D", "cm**2"}});
    for (const auto& [energy, area] : points) table.row({energy, area});
    return table;
}

FitsTables quantumEfficiency(int xsize, int ysize) {
    // Group 0 rises from 0 to 1 and group 1 from 0 to 0.5 over 10 keV.
    return {FitsTable("QE", {{"ENERGY", "1D", "keV"}, {"QE", "2D"}})
                .row({0, Row{0, 0}})
                .row({10, Row{1, 0.5}}),
            pixelGroups(xsize, ysize)};
}

FitsTables contamination(int xsize, int ysize) {
    // SIGMA is the same at both energies, so the depth changes only with the time.
    return {FitsTable("CONTAMI", {{"ENERGY", "1D", "keV"}, {"SIGMA", "2D"}})
                .row({1, Row{0.1, 0.2}})
                .row({10, Row{0.1, 0.2}}),
            FitsTable("COLUMN", {{"TIME", "1D", "s"}, {"DENSITY", "2D"}})
                .row({0, Row{0, 0}})
                .row({1000, Row{1, 2}}),
            pixelGroups(xsize, ysize)};
}

FitsTable filterTransmission(double share) {
    // A single row makes the transmission the same at all energies.
    return FitsTable("FILTER", {{"ENERGY", "1D", "keV"}, {"TRANSMISSION", "1D"}})
        .key("HEIGHT", 50.0)
        .key("RADIUS", 5.0)
        .row({1, share});
}

FitsTable vignetting() {
    // Coefficients start with the constant term, so each instrument has 1 on the axis.
    return FitsTable("VIGNCOEF", {{"INSTRUME", "4A"}, {"ENERGY", "1D", "keV"}, {"COEF", "2D"}})
        .row({"QMV", 1, Row{1, -0.01}})
        .row({"QMV", 9, Row{1, -0.02}})
        .row({"ZRP", 1, Row{1, 0}})
        .row({"JVD1", 1, Row{1, -0.01}})
        .row({"JVD1", 9, Row{1, -0.02}});
}

void writeAreaCalibration(const std::string& folder, int xsize, int ysize) {
    writeFits(folder + "/qe.fits", quantumEfficiency(xsize, ysize));
    writeFits(folder + "/contami.fits", contamination(xsize, ysize));
    writeFits(folder + "/obf.fits", {filterTransmission(0.9)});
    writeFits(folder + "/filter.fits", {filterTransmission(0.8)});
    writeFits(folder + "/gatevalve.fits", {filterTransmission(0.5)});
    writeFits(folder + "/vignet.fits", {vignetting()});
}
