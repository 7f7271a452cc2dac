/*
 * Writes, copies and completes the standard keywords of a FITS header and derives names from the
 * bank. The lists below fix which keywords are written, in what order and in which form;
 * writeKeys() walks a list and takes names, comments and values from the caller's zhv_std_keys. A
 * new header gets its keywords from zhvWriteStdKeys(), while zhvFinalizeStdKeys() comes after the
 * last row, when the count and the times are known. Functions with a status return 0 on success,
 * else CFITSIO's status or -1 for a null file.
 */
#include "zhvheader.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>

#include "brekton.h"
#include "fitscalls/fitscalls.h"
#include "libqwt/fitshelpers.h"
#include "modulework/modulework.h"
#include "pranzel.h"

const char zhvFitsHeaderUtil_version[] = "2.2";

using modulework::formatted;

namespace {

const char* const name = "zhvFitsHeaderUtil";

// The form also picks the field: text reads text, whole and logical read whole, fixed and
// exponential read real. An undefined keyword is written without a value, whatever the keys hold.
enum class Form { text, whole, logical, fixed, exponential, undefined };

/// A keyword as a new header has it.
struct Written {
    zhv_keyword key;
    Form form = Form::text;
    // Counts only for fixed and exponential.
    int decimals = 0;
};

// The order here is the order of the cards in the header. The angles are undefined, so a value set
// for them in the keys doesn't reach the file this way.
const Written leadingKeys[] = {
    {ZHV_TELESCOP},
    {ZHV_INSTRUME},
    {ZHV_OBS_MODE},
    {ZHV_DATAMODE},
    {ZHV_FILTER},
    {ZHV_GATEVALV},
    {ZHV_OBJECT},
    {ZHV_OBSERVER},
    {ZHV_DATE_OBS},
    {ZHV_TIME_OBS},
    {ZHV_DATE_END},
    {ZHV_TIME_END},
    {ZHV_TSTART, Form::fixed, 8},
    {ZHV_TSTOP, Form::fixed, 8},
    {ZHV_TELAPSE, Form::fixed, 8},
    {ZHV_ONTIME, Form::fixed, 8},
    {ZHV_RADECSYS},
    {ZHV_EQUINOX, Form::whole},
    {ZHV_RA_OBJ, Form::undefined},
    {ZHV_DEC_OBJ, Form::undefined},
    {ZHV_RA_PNT, Form::undefined},
    {ZHV_DEC_PNT, Form::undefined},
    {ZHV_RA_NOM, Form::undefined},
    {ZHV_DEC_NOM, Form::undefined},
    {ZHV_PA_NOM, Form::undefined},
    {ZHV_MEAN_EA1, Form::undefined},
    {ZHV_MEAN_EA2, Form::undefined},
    {ZHV_MEAN_EA3, Form::undefined},
    {ZHV_TIMESYS},
    {ZHV_MJDREFI, Form::whole},
    {ZHV_MJDREFF, Form::fixed, 17},
    {ZHV_TIMEREF},
    {ZHV_TIMEUNIT},
    {ZHV_TASSIGN},
    {ZHV_CLOCKAPP, Form::logical},
    {ZHV_TIMEDEL, Form::exponential, 5},
    {ZHV_TIMEPIXR, Form::fixed, 1},
    {ZHV_TIERRELA, Form::exponential, 1},
    {ZHV_TIERABSO, Form::exponential, 1},
};
const Written classKeys[] = {{ZHV_HDUCLASS}, {ZHV_HDUCLAS1}, {ZHV_HDUCLAS2}};
const Written fileKeys[] = {{ZHV_TLM_FILE}, {ZHV_TIM_FILE}, {ZHV_ATT_FILE},
                            {ZHV_ORB_FILE}, {ZHV_TELDEF},   {ZHV_CREATOR}};
// A list of its own, as ORIGIN is left out entirely while it has no text.
const Written originKey[] = {{ZHV_ORIGIN}};
const Written coordinateKeys[] = {{ZHV_MTYPE1}, {ZHV_MFORM1}, {ZHV_MTYPE2},
                                  {ZHV_MFORM2}, {ZHV_MTYPE3}, {ZHV_MFORM3}};

struct ClassComment {
    std::string_view hduclas1, hduclas2;
    const char* comment;
};
// HDUCLAS2 means something else under each HDUCLAS1, so the comment is found by the pair: ALL is a
// list of photons under EVENTS, but unscreened intervals under GTI.
const ClassComment classComments[] = {
    {"TEMPORALDATA", "HKP", "housekeeping parameters"},
    {"TEMPORALDATA", "TSI", "temporal status indicators"},
    {"TEMPORALDATA", "ASPECT", "spacecraft aspect data"},
    {"TEMPORALDATA", "EPHEM", "spacecraft orbit information"},
    {"TEMPORALDATA", "EVRATE", "accepted, rejected event rates, etc."},
    {"EVENTS", "ALL", "photon event list, includes all photons"},
    {"EVENTS", "ACCEPTED", "only accepted photons included in table"},
    {"EVENTS", "REJECTED", "only rejected photons included in table"},
    {"GTI", "ALL", "Good Time Intervals, without screening"},
    {"GTI", "STANDARD", "Good Time Intervals, with std screening"},
};

void writeKey(fitsfile* file, const zhv_std_keys& keys, const Written& written, int* status) {
    const char* const key = keys.name[written.key];
    const char* const comment = keys.comment[written.key];
    const zhv_key_value& value = keys.value[written.key];
    switch (written.form) {
        case Form::text:
            // A null text becomes an empty one, so the keyword still gets its place in the header.
            fitscalls::writeText(file, key, value.text ? value.text : "", comment, status);
            break;
        case Form::whole:
            // The fits_write_key functions append a card without looking for an old one, so they
            // suit a new header; a second call would double the keyword.
            fits_write_key_lng(file, key, value.whole, comment, status);
            break;
        case Form::logical:
            fits_write_key_log(file, key, value.whole, comment, status);
            break;
        case Form::fixed:
            fits_write_key_fixdbl(file, key, value.real, written.decimals, comment, status);
            break;
        case Form::exponential:
            fits_write_key_dbl(file, key, value.real, written.decimals, comment, status);
            break;
        case Form::undefined:
            fits_write_key_null(file, key, comment, status);
    }
}

template <std::size_t count>
int writeKeys(fitsfile* file, const zhv_std_keys& keys, const Written (&list)[count]) {
    int status = 0;
    for (const Written& written : list) {
        // Housekeeping is the default and goes unsaid; another mode is written. The text of
        // DATAMODE mustn't be null here, as the comparison reads it.
        if (written.key == ZHV_DATAMODE &&
            std::string_view(keys.value[ZHV_DATAMODE].text) == "HOUSEKEEPING")
            continue;
        writeKey(file, keys, written, &status);
        if (status == 0) continue;
        std::fprintf(stderr, "%s: fits_write_key('%s') failed (%d)\n", name, keys.name[written.key],
                     status);
        // The first failure ends the list, and the cards written before it stay in the header.
        break;
    }
    return status;
}

void chooseClassComment(zhv_std_keys& keys) {
    // Changes the caller's keys, not a copy. A pair that isn't in the list leaves the comment as
    // it was, which may be that of an earlier pair.
    for (const ClassComment& known : classComments)
        if (known.hduclas1 == keys.value[ZHV_HDUCLAS1].text &&
            known.hduclas2 == keys.value[ZHV_HDUCLAS2].text)
            keys.comment[ZHV_HDUCLAS2] = known.comment;
}

int missingFile(const char* caller) {
    std::fprintf(stderr, "%s: fitsptr == NULL in %s()\n", name, caller);
    return -1;
}

struct Moment {
    std::string date, time, comment;
};

/// label says whether it is the start or the stop.
Moment momentOf(double missionTime, const char* label) {
    constexpr double microseconds = 1e6;
    AtTimeD calendar{};
    norv2attimeD(missionTime, &calendar);
    const std::string date =
        formatted("%04d-%02d-%02d", calendar.year, calendar.month, calendar.day);
    const std::string time =
        formatted("%02d:%02d:%02d", calendar.hour, calendar.minute, calendar.second);
    // Cut off, not rounded, so a fraction below 1 can't become 1000000 and need a seventh digit. A
    // start of 86400.25 gives "time start: 2000-01-02T00:00:00.250000 (UT)", while date and time
    // themselves hold whole seconds.
    const int fraction = static_cast<int>(calendar.fraction * microseconds);
    return {date, time,
            formatted("%s%sT%s.%06d (UT)", label, date.c_str(), time.c_str(), fraction)};
}

/// Appends as much as fits.
void append(char* text, int size, std::string_view addition) {
    // The joined text is built apart because snprintf mustn't read from the buffer that it writes
    // to. The size includes the terminator.
    const std::string whole = std::string(text) + std::string(addition);
    std::snprintf(text, size, "%s", whole.c_str());
}

/// What the pointer in the bank leads to; null for a key that nobody has put.
const char* textAt(const char* key) {
    const char* text = nullptr;
    int used = 0;
    // BnkIsDef() gives 0 for a key that is defined. A key that is defined but was never put leaves
    // used at 0; only a full pointer is accepted.
    if (BnkIsDef(key) == 0) BnkGet(key, sizeof text, &used, &text);
    return used == sizeof text ? text : nullptr;
}

}  // namespace

int zhvWriteStdKeys(fitsfile* file, zhv_std_keys* keys) {
    constexpr int spareKeys = 80;
    if (!file) return missingFile("zhvWriteStdKeys");
    int status = writeKeys(file, *keys, leadingKeys);
    // The class keywords stand or fall with HDUCLAS1. Their comment has to be chosen before they
    // are written.
    if (status == 0 && keys->value[ZHV_HDUCLAS1].text) {
        chooseClassComment(*keys);
        status = writeKeys(file, *keys, classKeys);
    }
    if (status == 0) status = writeKeys(file, *keys, fileKeys);
    if (status == 0 && keys->value[ZHV_ORIGIN].text) status = writeKeys(file, *keys, originKey);
    // Leaves room for 80 more cards, so that keywords added later needn't push the data behind the
    // header along.
    if (status == 0 && fits_set_hdrsize(file, spareKeys, &status) != 0)
        std::fprintf(stderr, "%s: fits_set_hdrsize(morekeys=%d) failed (%d)\n", name, spareKeys,
                     status);
    return status;
}

int zhvWriteDMcoorKeys(fitsfile* file, const zhv_std_keys* keys) {
    // Kept apart from the other standard keywords, as these describe coordinate columns; the
    // caller decides whether the table has them.
    return file ? writeKeys(file, *keys, coordinateKeys) : missingFile("zhvWriteDMcoorKeys");
}

int zhvCopyStdKeys(fitsfile* input, fitsfile* output, const zhv_std_keys* keys) {
    const char* const function = "zhvCopyStdKeys";
    const fitscalls::Quiet quiet;
    // Only the names are taken from the keys. The values come from the input's header, even where
    // the keys hold others.
    for (const char* key : keys->name) {
        if (!key) continue;
        // Starts anew for each keyword, since CFITSIO does nothing when called with an error; one
        // missing keyword would otherwise stop all that follow.
        int status = 0;
        if (fitscalls::copyKey(input, key, output, key, &status) == KEY_NO_EXIST) {
            std::fprintf(stderr, "%s: WARNING: fits_read_card('%s') failed (%d), ignored\n",
                         function, key, status);
        } else if (status != 0) {
            std::fprintf(stderr, "%s: fits_update_card('%s') failed (%d)\n", function, key, status);
            return status;
        }
    }
    return 0;
}

int zhvUpdateStdTimeKeys(fitsfile* file, zhv_std_keys* keys) {
    constexpr int decimals = 8;
    if (!file) return missingFile("zhvUpdateStdTimeKeys");
    zhv_key_value* const value = keys->value;
    // Both times must be in the keys by now. The dates, TELAPSE and perhaps ONTIME are derived
    // from them, and values that the caller had for the dates aren't used.
    const double start = value[ZHV_TSTART].real, stop = value[ZHV_TSTOP].real;
    const Moment first = momentOf(start, "time start: "), last = momentOf(stop, "time stop:  ");
    value[ZHV_TELAPSE].real = stop - start;
    // An ONTIME of 0 counts as not set and becomes the whole span. A caller with gaps between its
    // intervals has to put their sum there first.
    if (value[ZHV_ONTIME].real == 0) value[ZHV_ONTIME].real = stop - start;

    int status = 0;
    const auto report = [&](zhv_keyword key) {
        if (status != 0)
            std::fprintf(stderr, "%s: fits_update_key('%s') failed (%d)\n", name, keys->name[key],
                         status);
        return status == 0;
    };
    const auto updateText = [&](zhv_keyword key, const std::string& text) {
        // A null comment lets CFITSIO keep the one that is already in the header. Updating
        // replaces a keyword or adds it if there is none, so this works on a header without
        // standard keywords too.
        fits_update_key_str(file, keys->name[key], text.c_str(), nullptr, &status);
        return report(key);
    };
    const auto updateTime = [&](zhv_keyword key, const char* comment) {
        fits_update_key_fixdbl(file, keys->name[key], value[key].real, decimals, comment, &status);
        return report(key);
    };
    // Each step gives false on failure, so the chain stops there with the failure in status and
    // one message printed.
    updateText(ZHV_DATE_OBS, first.date) && updateText(ZHV_TIME_OBS, first.time) &&
        updateText(ZHV_DATE_END, last.date) && updateText(ZHV_TIME_END, last.time) &&
        updateTime(ZHV_TSTART, first.comment.c_str()) &&
        updateTime(ZHV_TSTOP, last.comment.c_str()) && updateTime(ZHV_TELAPSE, nullptr) &&
        updateTime(ZHV_ONTIME, nullptr);
    return status;
}

int zhvFinalizeStdKeys(fitsfile* file, zhv_std_keys* keys, long rows, const char* module) {
    int status = 0;
    const auto report = [&](const char* format) {
        // Each format takes the module's name and then the status, in that order.
        if (status != 0) std::fprintf(stderr, format, module, status);
        return status;
    };
    // Sets the number of rows that count: a table of two rows completed with 1 reads as having
    // one. The "&" keeps the comment of the keyword.
    fits_modify_key_lng(file, "NAXIS2", rows, "&", &status);
    if (report("%s: fits_modify_key('NAXIS2') failed (%d)\n")) return status;
    status = zhvUpdateStdTimeKeys(file, keys);
    if (report("%s: Error in zhvUpdateStdTimeKeys() (status=%d)\n")) return status;
    fits_write_date(file, &status);
    if (report("%s: fits_write_date() failed (%d)\n")) return status;
    status = zjfits_write_module_history(file, module);
    if (status != 0) return status;
    fits_write_chksum(file, &status);  // behind all other changes
    return report("%s: fits_write_chksum() failed (%d)\n");
}

void zhvGetFFFname(zhv_std_keys* keys, char* buffer, int size, const char* suffix) {
    constexpr std::string_view ending = ".rpt";
    constexpr std::size_t usualLength = 17, datedLength = 12;  // as in 20050101_1234.rpt
    std::string stem = "zj";
    if (const char* const telemetry = textAt("NORV:RPT:IFILE_NAME:PTR")) {
        // The name without its folder also becomes TLM_FILE. The pointer is kept in the keys, so
        // the text behind it has to last as long as they do.
        stem = keys->value[ZHV_TLM_FILE].text = zjfits_basename(telemetry);
        // Only the length is tested. From 20050101_1234.rpt the first 12 characters stay and a 0
        // replaces the last digit of the minute, so files from the same ten minutes share a name:
        // 20050101_1230. Other lengths merely lose their ending.
        if (stem.size() == usualLength)
            stem = stem.substr(0, datedLength) + "0";
        else if (stem.ends_with(ending))
            stem.resize(stem.size() - ending.size());
    }
    // append() reads what the buffer holds, so it needs an empty text to begin with.
    buffer[0] = '\0';
    append(buffer, size, stem + "_zhv" + suffix);
    const char* const clock = textAt("NORV:TIM_FILE:PTR");
    // Set here as well, whether or not there is a telemetry name; without a file for the times it
    // says "none".
    keys->value[ZHV_TIM_FILE].text = clock ? zjfits_basename(clock) : "none";
}

void zhvGetFFForigin(zhv_std_keys* keys) {
    // Static because the keys keep a pointer to it after the return. All calls share it, so a
    // later call changes the text for keys filled earlier.
    static char origin[80];
    const char* const key = "NORV:FFF_ORIGIN";
    int used = 0;
    // One byte less than there is, so that the terminator below has a place even for a text of
    // full length.
    if (BnkIsDef(key) == 0) BnkGet(key, sizeof origin - 1, &used, origin);
    // The text from the bank needn't end with a null, so it is closed behind the bytes used, at
    // place 79 at the latest.
    if (used > 0) origin[std::min<int>(used, sizeof origin - 1)] = '\0';
    // Nothing in the bank and an empty text are treated alike; in both cases ORIGIN gets the fixed
    // name, so after this call it is written.
    keys->value[ZHV_ORIGIN].text = used > 0 && *origin ? origin : "JPN-VRKQ";
}
