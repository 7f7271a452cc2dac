/*
 * Stores the finished row of an energy bin in the ARF's table. It has to run after the modules
 * that multiply into the keys, as it writes whatever they hold at that moment.
 */
#include "arfmodule.h"
#include "mokvar.h"

namespace {

/// Ends a chain: writes the row of each energy bin.
class Build : public arf::Module {
public:
    using Module::Module;

private:
    void start() override { writeHistory(); }

    int process(int) override {
        fitsfile* const file = arf::arfFile();
        const int row = row_.get();
        int status = 0, column = 0;
        // The order is that of the columns made by createTable() in arffile.cpp; the two must
        // change together.
        for (brekton::Key<double>* key : {&low_, &high_, &specresp_, &effarea_, &exposure_}) {
            double value = key->get();
            fits_write_col(file, TDOUBLE, ++column, row, 1, 1, &value, &status);
        }
        // One check is enough, since CFITSIO calls do nothing once status holds an error.
        if (status != 0)
            modulework::fail(
                "writing data failed for '%s'\n    at ROW=%d, ENERG_LO=%.6f, ENERG_HI=%.6f",
                arf::arfName().c_str(), row, low_.get(), high_.get());
        return 0;
    }

    brekton::Key<int> row_{"NORVARF:ROW"};
    brekton::Key<double> low_{"NORVARF:ENERG_LO"}, high_{"NORVARF:ENERG_HI"};
    brekton::Key<double> specresp_{"NORVARF:SPECRESP"}, effarea_{"NORVARF:EFFAREA"},
        exposure_{"NORVARF:EXPOSURE"};
};

}  // namespace

ARF_DEFINE_MODULE(QPWarfBuild, "version 1.10", Build)
ARF_DEFINE_MODULE(ZHVarfBuild, "version 1.10", Build)
