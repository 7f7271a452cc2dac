/// Sorts a table by one of its columns.

#include <vector>

#include "fitscalls/lists.h"
#include "fitscalls/rows.h"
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

/// Deletes the last rows of a copy of the input's table.
void cut(fitsfile* table, long long kept, const Params& par) {
    int status = 0;
    LONGLONG count = 0;
    fits_get_num_rowsll(table, &count, &status);
    if (kept == count) return;
    fitscalls::requireListsWithin(table, &status);
    fitscheck::check(status, "can't take rows out of " + par.infile);
    fits_delete_rows(table, kept + 1, count - kept, &status);
    fitscheck::check(status, "can't delete rows of " + par.outfile);
}

void sort(const Params& par, qorfits::FilePtr input, qorfits::FilePtr output) {
    const std::vector<double> values = qorfits::readColumn<double>(input, par.column);
    std::vector<long long> rows = brovent::risingOrder(values, par.isUnique);
    for (long long& row : rows) ++row;  // places count from 0
    fitsfile *const from = qorfits::cfitsio(input), *const to = qorfits::cfitsio(output);
    int status = 0;
    // With what its lists hold, which the rows only point to.
    fits_copy_hdu(from, to, 0, &status);
    fitscalls::copyRows(from, rows, to, 1, &status);
    fitscheck::check(status, "can't copy the table to " + par.outfile);
    // The primary header tells the parameters. For the table, which is current now, the handle is
    // asked for anew: that renews its checksums.
    qorfits::disableParameterStamping(output);
    cut(qorfits::cfitsio(output), std::ssize(rows), par);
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
