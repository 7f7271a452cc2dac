/*
 * Writes good-time intervals into FITS tables, with the keywords that describe them. WriteGTIExt
 * appends a new extension and UpdateGTIExt refills an existing one; both finish with
 * UpdateGTIKeywords, which derives times and sums from the intervals. The helpers throw Failure
 * when something goes wrong, and the exported functions run their work inside statusOf, which
 * makes a returned status of it. The keyword functions act on the current HDU of a handle, so the
 * table has to be made or found before they are called.
 */
#include "goodtimes.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "highfits/fitsheader.h"
#include "reports/reports.h"
#include "vmqmisc/texts.h"

using reports::Failure;
using reports::statusOf;
using reports::tell;

namespace {

constexpr int details = 4;
constexpr const char* extensionName = "GTI";

// The type decides in KeywordCopy::copy how the value is read and written; types other than text
// and logical go as doubles.
struct Keyword {
    const char* name;
    int type;  ///< as CFITSIO numbers them
    const char* comment;
};

// Copied in this order by CopyGTIKeywords. MJDREFF is treated apart, as it decides which other
// reference keyword must be there.
constexpr Keyword observationKeywords[] = {
    {"TIMESYS", TSTRING, "Time system"},
    {"MJDREFF", TDOUBLE, "Reference MJD Fractional"},
    {"TIMEREF", TSTRING, "Time reference (barycenter/local)"},
    {"TASSIGN", TSTRING, "time assigned by clock"},
    {"TIMEUNIT", TSTRING, "Time unit"},
    {"DATE-OBS", TSTRING, "Date and time of observation start"},
    {"DATE-END", TSTRING, "date and time of observation stop"},
    {"CLOCKAPP", TLOGICAL, "default"},
    {"OBS_ID", TSTRING, "Observation ID"},
    {"TARG_ID", TSTRING, "Target ID"},
    {"SEG_NUM", TSTRING, "Segment number"},
    {"EQUINOX", TDOUBLE, "default"},
    {"RADECSYS", TSTRING, "default"},
    {"ORIGIN", TSTRING, "origin of fits file"},
    {"CREATOR", TSTRING, "Program that created this FITS file"},
    {"TLM2FITS", TSTRING, "Telemetry converter version number"},
    {"RA_PNT", TDOUBLE, "[deg] RA pointing"},
    {"DEC_PNT", TDOUBLE, "[deg] Dec pointing"},
    {"PA_PNT", TDOUBLE, "[deg] Position angle (roll)"},
    {"OBJECT", TSTRING, "Object name"},
    {"RA_OBJ", TDOUBLE, "[deg] RA Object"},
    {"DEC_OBJ", TDOUBLE, "[deg] Dec Object"},
    {"TIERRELA", TDOUBLE, "[s/s] Estimated relative clock rate error"},
    {"TIERABSO", TDOUBLE, "[s] Estimated absolute clock offset error"},
};
constexpr Keyword wholeReference{"MJDREFI", TDOUBLE, "Reference MJD Integer part"};
constexpr Keyword oneReference{"MJDREF", TDOUBLE,
                               "TDB MJD corresponding to  SC clock start 1968.x"};

// One overload for each type that KeywordCopy reads; copyValue selects it by the type of the value
// it has found.
void update(fitsfile* file, const Keyword& keyword, const std::string& text, int* status) {
    fitscalls::updateText(file, keyword.name, text.c_str(), keyword.comment, status);
}
void update(fitsfile* file, const Keyword& keyword, double number, int* status) {
    fits_update_key(file, TDOUBLE, keyword.name, &number, keyword.comment, status);
}
void update(fitsfile* file, const Keyword& keyword, bool flag, int* status) {
    fits_update_key_log(file, keyword.name, flag, keyword.comment, status);
}

void moveTo(fitsfile* file, int hdu) {
    int status = 0;
    if (fits_movabs_hdu(file, hdu, nullptr, &status))
        throw Failure().line("Unable to move in %d HDU.\n", hdu);
}

/// From an event file to an HDU, which may be one of the same file with the same handle.
class KeywordCopy {
public:
    // Notes the HDU to write to at once, because reading moves the handle away from it when both
    // handles are the same.
    KeywordCopy(fitsfile* in, fitsfile* out) : in_(in), out_(out) {
        fits_get_hdu_num(out, &target_);
    }

    /// Returns false when the events haven't got it.
    bool copy(const Keyword& keyword) const {
        if (keyword.type == TSTRING) return copyValue<std::string>(keyword);
        if (keyword.type == TLOGICAL) return copyValue<bool>(keyword);
        return copyValue<double>(keyword);
    }
    void copyNeeded(const Keyword& keyword) const {
        // For keywords without which the times can't be interpreted: a missing one ends the
        // copying, where copy would only return false.
        if (!copy(keyword)) throw Failure().line("Unable to write %s keyword.\n", keyword.name);
    }
    /// In two parts, or in one.
    void copyReference(const Keyword& fraction) const {
        // An MJDREFF that exists is copied by the condition itself, and then MJDREFI must exist
        // too. Without it the undivided MJDREF must exist.
        copyNeeded(copy(fraction) ? wholeReference : oneReference);
    }

private:
    template <typename T>
    bool copyValue(const Keyword& keyword) const {
        constexpr int eventHdu = 2;
        // The order matters when in_ and out_ are one handle: go to the events, read, go back to
        // the target and only then write. Without the second move the keyword would end up in the
        // event table.
        moveTo(in_, eventHdu);
        const auto value = fitscalls::readKey<T>(in_, keyword.name);
        moveTo(out_, target_);
        int status = 0;
        // A missing keyword leaves the target as it is and isn't a failure here; the callers
        // decide whether it matters.
        if (value) update(out_, keyword, *value, &status);
        if (status) throw Failure().line("Unable to write %s keyword.\n", keyword.name);
        return value.has_value();
    }

    fitsfile *in_, *out_;
    int target_ = 0;
};

void updateNumber(fitsfile* file, const char* name, double value, const char* comment) {
    int status = 0;
    // A negative count asks CFITSIO for up to 15 significant digits instead of a fixed number of
    // decimals, so that long mission times keep their fractions.
    constexpr int allDigits = -15;
    if (fits_update_key_dbl(file, name, value, allDigits, comment, &status))
        throw Failure(details)
            .line("UpdateGTIKeywords: Unable to write %s keyword\n", name)
            .line("UpdateGTIKeywords: in %s extension.\n", extensionName);
}

double deadTimeFactor(fitsfile* file) {
    // Read from the current HDU. Without DEADC the live time equals the time on.
    return fitscalls::readKey<double>(file, "DEADC").value_or(1);
}

// Builds the table in memory and writes it out. The columns are filled by position, data[0] being
// START and data[1] STOP, so the order of the AddColumn calls has to match the loop below. A count
// of 0 gives a table without rows.
void appendIntervals(fitsfile* out, int count, const GtiInterval* intervals) {
    BintableInfo table;
    FitsHeader header = NewBintableHeader(unsigned(count), &table);
    AddCard(&header, "EXTNAME", valueText, extensionName, "name of this binary table extension");
    AddColumn(&header, &table, "START", "Start Observation Time", "1D", columnUnit, "s",
              "physical unit of field");
    AddColumn(&header, &table, "STOP", "Stop Observation Time", "1D", columnUnit, "s",
              "physical unit of field");
    char date[FLEN_VALUE] = "";
    GetGMTDateTime(date);
    AddCard(&header, "DATE", valueText, date, "FITS file creation date");
    EndBintableHeader(&header, &table);
    for (int i = 0; i < count; ++i) {
        static_cast<double*>(table.data[0])[i] = intervals[i].start;
        static_cast<double*>(table.data[1])[i] = intervals[i].stop;
    }
    FinishBintableHeader(out, &header, &table);
    WriteFastBintable(out, &table, count, 1);
    ReleaseBintable(&header, &table);
}

void deleteRows(fitsfile* file) {
    int status = 0;
    const long long rows = fitscalls::countRows(file, &status);
    if (status) throw Failure(details).line("UpdateGTIExt: Unable to read %s keyword.\n", "NAXIS2");
    // Rows are deleted from the first on, as many as were counted; an empty table is left alone.
    if (rows > 0 && fits_delete_rows(file, 1, rows, &status)) {
        std::fprintf(stderr, "ERROR:cannot delete existing GTI rows \n");
        throw Failure();
    }
}

void writeRows(fitsfile* file, int count, const GtiInterval* intervals) {
    // CFITSIO takes a column as one contiguous array, so the pairs are parted into starts and
    // stops first.
    std::vector<double> starts(count), stops(count);
    std::transform(intervals, intervals + count, starts.begin(),
                   [](const auto& each) { return each.start; });
    std::transform(intervals, intervals + count, stops.begin(),
                   [](const auto& each) { return each.stop; });
    int status = 0;
    // Columns 1 and 2 are START and STOP in the order that appendIntervals gives them. One test
    // covers both calls, since CFITSIO does nothing when it gets a status that already tells of an
    // error.
    fits_write_col(file, TDOUBLE, 1, 1, 1, count, starts.data(), &status);
    if (fits_write_col(file, TDOUBLE, 2, 1, 1, count, stops.data(), &status))
        throw Failure(details).line("UpdateGTIExt: Unable to update GTI binary table\n");
}

void updateKeywords(fitsfile* file, int count, const GtiInterval* intervals) {
    if (UpdateGTIKeywords(file, count, intervals))
        throw Failure(details).line("UpdateGTIExt: Unable to update GTI standard keywords.\n");
}

// Reports without throwing, so that the caller can choose between going on and giving up.
void reportKeywords() {
    Failure()
        .line("Unable to write standard keywords\n")
        .line("in %s extension.\n", extensionName)
        .report();
}

}  // namespace

int WriteGTIKeywords(fitsfile* fp) {
    const struct {
        const char *name, *value, *comment;
    } keywords[] = {{"HDUCLASS", "OGIP", "File conforms to OGIP/VZOD conventions"},
                    {"HDUCLAS1", "GTI", "Good Time Interval"},
                    {"HDUCLAS2", "STANDARD", "Standard GTI"},
                    {"TELESCOP", "VURKO", "Telescope (mission) name"},
                    {"INSTRUME", "VMQ", "Instrument name"}};
    int status = 0;
    // After a first error the remaining calls do nothing and the status stays, so one test behind
    // the loop is enough.
    for (const auto& [name, value, comment] : keywords)
        fits_update_key_str(fp, name, value, comment, &status);
    return status ? 1 : 0;
}

int CopyGTIKeywords(fitsfile* in, fitsfile* out) {
    return statusOf("CopyGTIKeywords", [&] {
        const KeywordCopy keywords(in, out);
        for (const Keyword& keyword : observationKeywords) {
            // The string_view makes this a comparison of the text; two plain pointers would be
            // compared by address.
            if (keyword.name == std::string_view("MJDREFF"))
                keywords.copyReference(keyword);
            else if (!keywords.copy(keyword))
                tell(2, "Warning: Unable to read %s keyword.\n", keyword.name);
        }
    });
}

// The intervals 0 to 10 and 20 to 25 give TSTART 0, TSTOP 25, TELAPSE 25 and ONTIME 15; with a
// DEADC of 0.9, LIVETIME and EXPOSURE are 13.5.
int UpdateGTIKeywords(fitsfile* fp, int n, const GtiInterval* gti) {
    return statusOf("UpdateGTIKeywords", [&] {
        if (n > 0) {
            // Takes the first start and the last stop without a search, which is right only for
            // intervals in the order of their times.
            const double start = gti[0].start, stop = gti[n - 1].stop;
            updateNumber(fp, "TSTART", start, "data start time in mission time ");
            updateNumber(fp, "TSTOP", stop, "data stop time in mission time");
            updateNumber(fp, "TELAPSE", stop - start, "TSTOP - TSTART");
        }
        double onTime = 0;
        for (int i = 0; i < n; ++i) onTime += gti[i].stop - gti[i].start;
        const double liveTime = onTime * deadTimeFactor(fp);
        updateNumber(fp, "ONTIME", onTime, "Sum of GTIs");
        updateNumber(fp, "LIVETIME", liveTime, "ONTIME multiplied by DEADC");
        updateNumber(fp, "EXPOSURE", liveTime, "Total exposure, with all known correction");
    });
}

int WriteGTIExt(fitsfile* in, fitsfile* out, int n, const GtiInterval* gti) {
    return statusOf("WriteGTIExt", [&] {
        // A negative n counts as none here, and the sums in updateKeywords then become 0 as well.
        appendIntervals(out, std::max(n, 0), gti);
        if (WriteGTIKeywords(out)) {
            reportKeywords();
            throw Failure();
        }
        // Unlike a failure of WriteGTIKeywords, one here is reported and the work goes on, so the
        // times and sums are still written.
        if (CopyGTIKeywords(in, out)) reportKeywords();
        updateKeywords(out, n, gti);
    });
}

int UpdateGTIExt(fitsfile* fp, int n, const GtiInterval* gti) {
    return statusOf("UpdateGTIExt", [&] {
        int status = 0;
        if (fitscalls::moveToTable(fp, extensionName, &status))
            throw Failure(details).line("UpdateGTIExt: Unable to move in %s extension.\n",
                                        extensionName);
        // The old rows go first because writing starts at row 1 and replaces only as many as are
        // new: 3 intervals over 5 old ones would leave rows 4 and 5 behind.
        deleteRows(fp);
        if (n < 1) return;
        writeRows(fp, n, gti);
        updateKeywords(fp, n, gti);
    });
}
