#include "attitudeoutput.h"

#include <memory>
#include <stdexcept>

#include "attempt.h"
#include "libzwutils_2.7/outputs.h"

struct AttitudeDraft : zwutils::OutputDraft {
    using OutputDraft::OutputDraft;
};

namespace {
enum Column { timeColumn = 1, quatColumn = 2 };

void createTable(fitsfile* fits, int* status) {
    const char* names[] = {"TIME", "QPARAM"};
    const char* formats[] = {"1D", "4D"};
    const char* units[] = {"s", ""};
    fits_create_img(fits, BYTE_IMG, 0, nullptr, status);
    fits_create_tbl(fits, BINARY_TBL, 0, 2, const_cast<char**>(names), const_cast<char**>(formats),
                    const_cast<char**>(units), "ATTITUDE", status);
}

void check(int status, const std::string& file) {
    if (status == 0) return;
    char reason[FLEN_STATUS] = "";
    fits_get_errstatus(status, reason);
    throw std::runtime_error("can't write " + file + ": " + reason);
}
}  // namespace

ATTOUT* createAttOut(const char* name) {
    return trasvfits::attempt(nullptr, [&] {
        auto draft = std::make_unique<AttitudeDraft>(name);
        auto out = std::make_unique<ATTOUT>();
        int status = 0, ignored = 0;
        fits_create_diskfile(&out->fits, draft->path().c_str(), &status);
        createTable(out->fits, &status);
        if (status && out->fits) fits_close_file(out->fits, &ignored);
        check(status, draft->name());
        out->draft = draft.release();
        return out.release();
    });
}

int setAttOutMission(ATTOUT* out, const char* mission) {
    int table = 0;
    fits_get_hdu_num(out->fits, &table);
    for (const int hdu : {1, table}) {
        fits_movabs_hdu(out->fits, hdu, nullptr, &out->status);
        fits_update_key_str(out->fits, "TELESCOP", mission, "Telescope or mission", &out->status);
    }
    return out->status;
}

int addAttOutRow(ATTOUT* out, const QUAT* q, double time) {
    const long row = out->rows + 1;
    fits_write_col_dbl(out->fits, timeColumn, row, 1, 1, &time, &out->status);
    fits_write_col_dbl(out->fits, quatColumn, row, 1, 4, const_cast<double*>(q->p), &out->status);
    if (out->status == 0) out->rows = row;
    return out->status;
}

int closeAttOut(ATTOUT* handle) {
    if (!handle) return 0;
    const std::unique_ptr<ATTOUT> out(handle);
    const std::unique_ptr<AttitudeDraft> draft(out->draft);
    return trasvfits::attempt(1, [&] {
        int status = 0;
        zwutils::closeWritten(out->fits, &status);
        check(out->status ? out->status : status, draft->name());
        draft->finish();
        return 0;
    });
}
