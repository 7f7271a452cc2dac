/*
 * Reads energy bins and effective areas from FITS files and writes the table of areas by energy
 * bin. Bins are read in keV and areas in cm**2, whatever units the file has, and entries of the
 * returned vectors belong together by index. The writer creates the table, its columns and its
 * header first, then sends the bins out row by row through connected variables. getarfdata reads
 * such a table back.
 */
#include "fitscalls/times.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "outputcolumns/outputcolumns.h"
#include "qormission.h"
#include "tables.h"

using outputcolumns::addColumns;
using qorlog::fail;

namespace merzoq {
namespace {

void copyTimes(qorfits::FilePtr from, qorfits::FilePtr to) {
    // Starts at 0 because CFITSIO's convention takes any other value for an earlier error.
    int status = 0;
    fitscalls::copyTimeKeywords(qorfits::cfitsioForKeywords(from), qorfits::cfitsio(to), &status);
    if (status) fail("can't write the date of TSTART to " + qorfits::fileName(to));
}

void writeHeader(qorfits::FilePtr table, const arfkeywords& keywords) {
    const auto write = [table](const char* key, const std::string& value, const char* comment) {
        qorfits::writeKeyValStr(table, key, value, comment);
    };
    // An empty name stands for the mission itself, whose own string is then written.
    const bool isMission = keywords.telescop.empty();
    write("TELESCOP", isMission ? qormission::getTELESCOPString() : keywords.telescop,
          "Telescope mission name");
    write("INSTRUME", keywords.instrume, "Instrument name");
    // Left out when empty, unlike INSTRUME and FILTER, which are written in any case.
    if (!keywords.detnam.empty()) write("DETNAM", keywords.detnam, "Detector subsystem");
    write("FILTER", keywords.filter, "Filter name used");
    write("HDUCLASS", "OGIP", "Format conforms to OGIP standards");
    write("HDUCLAS1", "RESPONSE", "Related to a detector's response");
    write("HDUCLAS2", "SPECRESP", "Effective areas");
    write("HDUVERS", "1.1.0", "Version of the format");
    qorfits::writeKeyValDbl(table, "GEOMAREA", keywords.geomarea,
                            "[cm**2] Geometric area of the ray-traced aperture");
    write("EMAPFILE", keywords.emapfile, "Exposure map");
    qorfits::writeKeyValDbl(table, "TSTART", keywords.tstart, "[s] Start of the observation");
    // Without a source of time keywords the header keeps only the TSTART written above.
    if (keywords.times) copyTimes(keywords.times, table);
    write("PHOTFILE", keywords.vmqevtfile, "Ray-traced photons");
}

s_rmfegrid readBins(qorfits::FilePtr table) {
    // Has to precede the reading, which takes the numbers in the unit set here.
    qorfits::convertColumns(table, {"ENERG_LO", "ENERG_HI"}, "keV");
    s_rmfegrid grid{.low = qorfits::readColumn<double>(table, "ENERG_LO"),
                    .high = qorfits::readColumn<double>(table, "ENERG_HI"),
                    .centre = {}};
    // The centre is the mean of the two edges, so a bin from 1.0 to 1.2 keV gets 1.1.
    for (std::size_t i = 0; i < grid.low.size(); ++i)
        grid.centre.push_back(0.5 * (grid.low[i] + grid.high[i]));
    return grid;
}

/// To the matrix that the file's name selects, or else by the two names that it may have.
void moveToMatrix(qorfits::FilePtr file) {
    // A name that already selects an extension with N_GRP is respected, even if the file holds
    // further matrices.
    if (!qorfits::isPrimary(file) && qorfits::haveColumn(file, "N_GRP")) return;
    const std::string shortName = "MATRIX", longName = "SPECRESP MATRIX";
    // The long name is used only when it exists and the short one doesn't. If both are missing,
    // the move is tried with MATRIX.
    const bool isLong = !qorfits::HDUExists(file, shortName) && qorfits::HDUExists(file, longName);
    qorfits::move(file, isLong ? longName : shortName);
}

}  // namespace

void rmfproc(const std::string& file, s_rmfegrid& grid) {
    const qorfits::OpenFile matrix(file);
    moveToMatrix(matrix);
    grid = readBins(matrix);
    // The check is made on the centres, not on the edges, and names the file in its message.
    checkGrid(grid.centre, file, "the energy of the matrix");
}

void geteadata(const std::string& file, std::vector<double>& energies, std::vector<double>& areas) {
    const Curves curves = readSpectra(file, "EFFAREA", "cm**2");
    // Takes the first value at each energy, so further spectra in EFFAREA are ignored. The output
    // vector is emptied first, which keeps one area for each energy when the caller reuses it.
    energies = curves.grid;
    areas.clear();
    for (const std::vector<double>& values : curves.values) areas.push_back(values.front());
}

void writearffile(const std::string& file, const arfkeywords& keywords,
                  const std::vector<double>& low, const std::vector<double>& high,
                  const std::vector<double>& areas) {
    // Comes before the file is created, so a mismatch leaves no output behind.
    if (low.size() != areas.size() || high.size() != areas.size())
        fail(file + ": the effective areas don't match the energy bins");
    qorfits::FilePtr output = nullptr;
    qorfits::create(file, "", &output);
    qorfits::addEmptyTbl(output, "SPECRESP");
    qorfits::move(output, "SPECRESP");
    addColumns(output, {{"ENERG_LO", "E", "Low energy bound", "keV"},
                        {"ENERG_HI", "E", "High energy bound", "keV"},
                        {"SPECRESP", "E", "Effective area", "cm**2"}});
    writeHeader(output, keywords);

    // The router is connected to these three variables, so each row is sent by assigning them and
    // calling writeRow. They are doubles, while the columns have the single precision of format E.
    double lowKeV = 0, highKeV = 0, area = 0;
    {
        qorfits::Router row(output);
        row.connectScalar(qorfits::writeOnly, "ENERG_LO", lowKeV);
        row.connectScalar(qorfits::writeOnly, "ENERG_HI", highKeV);
        row.connectScalar(qorfits::writeOnly, "SPECRESP", area);
        // The cursor advances after each written row. Without any bins the loop doesn't run and
        // the table stays empty.
        for (std::size_t bin = 0; bin < areas.size(); ++bin, qorfits::nextRow(output)) {
            lowKeV = low[bin];
            highKeV = high[bin];
            area = areas[bin];
            qorfits::writeRow(output);
        }
    }
    // The output was opened without an OpenFile, so it is closed by hand, after the block above
    // has ended the router's life.
    qorfits::close(output);
}

void getarfdata(const std::string& file, s_rmfegrid& grid, std::vector<double>& areas) {
    // Opens the extension by the name that writearffile gives it. The bins and the areas come from
    // the same rows, so their lengths agree.
    const qorfits::OpenFile table(file, "SPECRESP");
    grid = readBins(table);
    qorfits::convertColumns(table, {"SPECRESP"}, "cm**2");
    areas = qorfits::readColumn<double>(table, "SPECRESP");
}

}  // namespace merzoq
