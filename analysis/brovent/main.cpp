/// Sorts a table by one of its columns.

#include <vector>

#include "fitscheck/fitscheck.h"
#include "libqorfits_1.0/readtable.h"
#include "qorapp.h"
#include "qorfits.h"
#include "roworder.h"
#include "toolrun/toolrun.h"

namespace {

struct Params {
    std::string infile, outfile, column;
    bool isUnique = false;
};

Params getPar() {
    const Params par{qorapp::getParString("infile"), qorapp::getParString("outfile"),
                     qorapp::getParString("columns"), qorapp::getParBool("unique")};
    // Their only values, which the parameter file checks.
    for (const char* fixed : {"method", "memory", "copyall"}) qorapp::getParString(fixed);
    return par;
}

struct Rows {
    Rows(fitsfile* table, long long number, const std::string& name) : count(number) {
        int status = 0;
        fits_read_key(table, TLONGLONG, "NAXIS1", &width, nullptr, &status);
        bytes.resize(count * width);
        fits_read_tblbytes(table, 1, 1, count * width, bytes.data(), &status);
        fitscheck::check(status, "can't read the rows of " + name);
    }
    unsigned char* row(long long place) { return bytes.data() + place * width; }

    long long count, width = 0;
    std::vector<unsigned char> bytes;
};

/// Puts the rows into a copy of their table.
void writeRows(fitsfile* table, Rows& rows, const std::vector<long long>& order,
               const std::string& name) {
    int status = 0;
    const auto kept = static_cast<long long>(order.size());
    for (long long row = 0; row < kept; ++row)
        fits_write_tblbytes(table, row + 1, 1, rows.width, rows.row(order[row]), &status);
    if (kept < rows.count) fits_delete_rows(table, kept + 1, rows.count - kept, &status);
    fitscheck::check(status, "can't write the rows of " + name);
}

void sort(const Params& par, qorfits::FilePtr input, qorfits::FilePtr output) {
    const std::vector<double> values = qorfits::readColumn<double>(input, par.column);
    Rows rows(qorfits::cfitsio(input), qorfits::numRows(input), par.infile);
    int status = 0;
    // With what its lists hold, which the rows only point to.
    fits_copy_hdu(qorfits::cfitsio(input), qorfits::cfitsio(output), 0, &status);
    fitscheck::check(status, "can't copy the table to " + par.outfile);
    writeRows(qorfits::cfitsio(output), rows, brovent::risingOrder(values, par.isUnique),
              par.outfile);
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    qorfits::FilePtr input = nullptr, output = nullptr;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); },
        [&] {
            qorfits::open(par.infile, "", &input);
            qorfits::create(par.outfile, "", &output);
            qorapp::writeParametersToLog();
        },
        [&] { sort(par, input, output); },
        [&] {
            qorfits::close(input);
            qorfits::close(output);
        },
        {.tag = "$Name: brovent_1_0 $"});
}
