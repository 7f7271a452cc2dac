/*
 * Builds a calibration database query from a FITS header and runs it. The record is filled in
 * layers: defaults first when asked for, then the header's values where it has usable ones. The
 * search hands that record to ZWgtcalf and turns an empty result into an error status. The record
 * is the only link between the two steps, so it has to be complete before the search.
 */
#include <cstdio>
#include <string>
#include <string_view>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "jorvask.h"
#include "zwio.h"
#include "zwutils.h"

using fitscalls::readKey, fitscalls::refusal;

namespace {

template <std::size_t size>
void set(char (&field)[size], std::string_view text) {
    cfaces::toTerminated(text, field, size);
}

// A missing keyword and an empty one are treated alike: the field keeps what it had, so a default
// such as "VURKO" survives an empty TELESCOP.
template <std::size_t size>
void replaceByKeyword(fitsfile* fits, const char* keyword, char (&field)[size]) {
    const std::string value = readKey<std::string>(fits, keyword).value_or("");
    if (!value.empty()) set(field, value);
}

/// Leaves both as they are when the text is no date.
template <std::size_t size>
void splitDate(const std::string& text, char (&date)[size], char (&time)[size]) {
    const fitscalls::Quiet quiet;
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, status = 0;
    double second = 0;
    fits_str2time(const_cast<char*>(text.c_str()), &year, &month, &day, &hour, &minute, &second,
                  &status);
    if (status) return;
    // CFITSIO writes the date alone when the number of decimals is negative, and the time alone
    // when year, month and day are 0. "2005-03-04T12:30:15" thus becomes "2005-03-04" and
    // "12:30:15.0".
    fits_time2str(year, month, day, 0, 0, 0, -1, date, &status);
    fits_time2str(0, 0, 0, hour, minute, second, 1, time, &status);
}

void setDefaults(quirn_parms& parms) {
    set(parms.telscop, "VURKO");
    set(parms.instrume, "ZNQ");
    set(parms.detnam, "-");
    set(parms.filter, "-");
    // These are pointers to whole arrays, not to characters, so that set can still deduce each
    // field's size.
    for (auto* field : {&parms.strtdate, &parms.strttime, &parms.stopdate, &parms.stoptime})
        set(*field, "now");
}

/// Returns 0, or 203 for the date that stands for a failed conversion.
int readStart(fitsfile* fits, quirn_parms& parms) {
    constexpr char line[] = "================================================================\n";
    int status = 0;
    // The status tells a keyword that is absent, which earns the warning, from one that can't be
    // read. Without a value the start fields stay as they are in both cases.
    const auto date = readKey<std::string>(fits, "DATE-OBS", &status);
    if (status == KEY_NO_EXIST)
        std::fprintf(stderr,
                     "%sWARNING: the DATE-OBS keyword does not exist.  Assuming that the\n"
                     "         observation occurred today!\n",
                     line);
    if (!date) return 0;
    // Comparing only the beginning catches this date with any time of day.
    const bool isWrong = date->starts_with("2001-01-01");
    if (isWrong)
        std::fprintf(stderr,
                     "%sERROR: DATE-OBS is '2001-01-01' which indicates a data processing\n"
                     "       or telemetry conversion error.  Please check that DATE-OBS\n"
                     "       contains the correct observation date, or QUIRN access will\n"
                     "       fail.\n",
                     line);
    // The suspect date is stored as well; the caller learns of it from the returned status alone.
    splitDate(*date, parms.strtdate, parms.strttime);
    return isWrong ? KEY_OUT_BOUNDS : 0;
}

}  // namespace

int znqkw_to_quirn_parms(fitsfile* fptr, quirn_parms* parms, int init, int* status) {
    if (const int refused = refusal(parms, status)) return refused;
    if (init == 1) setDefaults(*parms);
    if (!fptr) return 0;
    replaceByKeyword(fptr, "TELESCOP", parms->telscop);
    replaceByKeyword(fptr, "INSTRUME", parms->instrume);
    replaceByKeyword(fptr, "DETNAM", parms->detnam);
    replaceByKeyword(fptr, "FILTER", parms->filter);
    *status = readStart(fptr, *parms);
    // This is read even after readStart reported 203, and without a status, so that a missing
    // DATE-END neither hides that result nor changes the stop fields.
    if (const auto date = readKey<std::string>(fptr, "DATE-END"))
        splitDate(*date, parms->stopdate, parms->stoptime);
    return *status;
}

int znq_quirn_search(const quirn_parms* parms, const char* codenam, const char* expr, int max_files,
                     int name_size, char** file_names, long* ext_numbers, char** extra, int* nret,
                     int* nfound, int* status) {
    if (const int refused = refusal(parms, status)) return refused;
    zovtaq_chat(5,
                "...QUIRN:telscop=%s instrume=%s detnam=%s filter=%s\n    codenam=%s, strtdate=%s, "
                "strttime=%s, stopdate=%s, stoptime=%s\n    expr=%s...\n",
                parms->telscop, parms->instrume, parms->detnam, parms->filter, codenam,
                parms->strtdate, parms->strttime, parms->stopdate, parms->stoptime, expr);
    ZWgtcalf(parms->telscop, parms->instrume, parms->detnam, parms->filter, codenam,
             parms->strtdate, parms->strttime, parms->stopdate, parms->stoptime, expr, max_files,
             name_size, file_names, ext_numbers, extra, nret, nfound, status);
    if (*status) return *status;
    // Counts of 0 with status 0 would look like success to a caller that tests only the status.
    if (*nret == 0 || *nfound == 0) return *status = -1;
    zovtaq_chat(5, "   (nfound=%d nret=%d)\n", *nfound, *nret);
    for (int i = 0; i < *nret; ++i)
        zovtaq_chat(5, "   (%d.  %s[%ld])\n", i + 1, file_names[i], ext_numbers[i]);
    return 0;
}
