/*
 * Writes one spectrum into a FITS file: a primary header without data, then the tables PARAMETERS,
 * ENERGIES and SPECTRA. Keys and columns go to the part of the file that was begun last, so each
 * table is started, given its keys and filled before the next. All calls share one status, which
 * is looked at only by finish() at the end.
 */
#include "tablemodel.h"

#include <fitsio.h>

#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputfile.h"

namespace mirvask {
namespace {

// CFITSIO's routines return at once when the status they get is already an error. The first error
// therefore stays in status_ while the later calls do nothing, and callers needn't check between
// steps.
class TableModelFile {
public:
    // An image of no axes makes an empty primary array, which FITS wants before any table.
    explicit TableModelFile(const std::string& path) : file_(path) {
        fits_create_img(file_, SHORT_IMG, 0, nullptr, &status_);
    }

    void key(const char* name, const char* value, const char* comment) {
        fits_write_key_str(file_, name, value, comment, &status_);
    }
    // Text in quotes still takes the overload for const char*, a better match than the conversion
    // to bool. A plain 1 takes the one for int.
    void key(const char* name, bool value, const char* comment) {
        fits_write_key_log(file_, name, value, comment, &status_);
    }
    void key(const char* name, int value, const char* comment) {
        fits_write_key_lng(file_, name, value, comment, &status_);
    }

    // The new table becomes the current one, so the keys here and those that callers add later
    // land in its header.
    void startTable(const char* name, const std::vector<fitscalls::Column>& columns,
                    const char* comment) {
        fitscalls::appendTable(file_, name, 0, columns, &status_);
        formatKeys();
        key("HDUCLAS2", name, comment);
        versionKey();
    }

    void formatKeys() {
        key("HDUCLASS", "OGIP", "format conforms to OGIP standard");
        key("HDUCLAS1", "ZIRVO TABLE MODEL", "model spectra for ZIRVO");
    }
    void versionKey() { key("HDUVERS1", "1.0.0", "version of format"); }

    // Starts at the first element of the first row and runs on: three values fill three rows of a
    // "1E" column, but a single row of a "3E" column. CFITSIO converts the doubles to the column's
    // type. The cast is needed as it takes a pointer to non-const even for data that it only
    // reads.
    void write(int column, const std::vector<double>& values) {
        fits_write_col(file_, TDOUBLE, column, 1, 1, static_cast<LONGLONG>(values.size()),
                       const_cast<double*>(values.data()), &status_);
    }
    // CFITSIO wants an array of pointers for text; the address of the one pointer serves as an
    // array of one.
    void write(int column, const char* text) {
        fits_write_col(file_, TSTRING, column, 1, 1, 1, &text, &status_);
    }

    // Has to be the last call, as it hands over the status that all the others have gathered.
    void finish() { file_.finish(status_); }

private:
    zwutils::OutputFile file_;
    int status_ = 0;
};

void writePrimaryHeader(TableModelFile& file) {
    file.key("CONTENT", "MODEL", "spectrum file contains time intervals and event");
    file.key("FILENAME", "IGPLV10", "File that FITS was produce from");
    file.key("ORIGIN", "tarnel/mirvask", "origin of FITS file");
    file.key("MODLNAME", "mirvask", "model name ");
    file.key("MODLUNIT", "photons/cm^2/s", "model units");
    file.key("REDSHIFT", true, "redshift is a parameter");
    file.key("ADDMODEL", true, "If true then this is an additive table model");
    file.formatKeys();
    file.versionKey();
    file.key("HDUDOC", "OGIP/92-009", "document defining format");
}

// Readers want a parameter; this one has a single value.
void writeParameter(TableModelFile& file) {
    file.startTable("PARAMETERS",
                    {{"NAME", "12A", "none"},
                     {"METHOD", "1J", "none"},
                     {"INITIAL", "1E", "none"},
                     {"DELTA", "1E", "none"},
                     {"MINIMUM", "1E", "none"},
                     {"BOTTOM", "1E", "none"},
                     {"MAXIMUM", "1E", "none"},
                     {"TOP", "1E", "none"},
                     {"NUMBVALS", "1J", "none"},
                     {"VALUE", "2E", "none"},
                     {"UNITS", "8A", "none"}},
                    "extension containing parameter info");
    file.key("NINTPARM", 1, "Number of interpolation parameters");
    file.key("NADDPARM", 0, "Number of additional parameters");
    file.write(1, "scale");
    int column = 2;
    // Fills columns 2 to 10, METHOD to VALUE, in the order of the list above: the third number,
    // 0.01, is DELTA. A change of either order needs the same in the other. The column is then 11,
    // UNITS.
    for (double value : {1., 1., 0.01, 0., 0., 1e24, 1e20, 1., 1.}) file.write(column++, {value});
    file.write(column, "");
}

}  // namespace

void writeTableModel(const std::string& path, const s_engrid& grid,
                     const std::vector<double>& spectrum) {
    TableModelFile file(path);
    writePrimaryHeader(file);
    writeParameter(file);
    file.startTable("ENERGIES", {{"ENERG_LO", "1E", "keV"}, {"ENERG_HI", "1E", "keV"}},
                    "extension containing energies info");
    // Neighbouring bins share an edge: edges 1, 2, 3 give the lows 1, 2 and the highs 2, 3. There
    // must be at least one edge.
    file.write(1, {grid.ebin_edges.begin(), grid.ebin_edges.end() - 1});
    file.write(2, {grid.ebin_edges.begin() + 1, grid.ebin_edges.end()});
    // The whole spectrum is one cell, so the column is as wide as there are bins, such as "239E"
    // for 239.
    const std::string form = std::to_string(spectrum.size()) + "E";
    file.startTable("SPECTRA", {{"PARAMVAL", "1E", "none"}, {"INTPSPEC", form, "photons/cm^2/s"}},
                    "model spectra for zirvo");
    // The same 1 as in VALUE of PARAMETERS, since this row is the spectrum for that value.
    file.write(1, {1.});
    file.write(2, spectrum);
    file.finish();
}

}  // namespace mirvask
