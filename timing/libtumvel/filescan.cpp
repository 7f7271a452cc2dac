/*
 * Opens the input files of each series in turn and notes what their headers and tables tell: where
 * the data are, of which kind, and their columns, times and corrections. The extensions have to be
 * found first, since the later steps go by data_kind and gti_ext. Many steps read the current HDU
 * of the open file, so the moves between HDUs are part of the order. Once the files of a series
 * are read, their spans are joined into that of the series, and this into the span of all series.
 */
#include <algorithm>
#include <span>

#include "fitscalls/times.h"
#include "fitscalls/unittexts.h"
#include "keywords.h"
#include "libzwutils_2.7/inputnames.h"
#include "options.h"
#include "raise.h"
#include "text/text.h"
#include "tumvel.h"
#include "zwio.h"

using namespace tumvel;

namespace {

bool isOneOf(const std::string& value, std::initializer_list<const char*> names) {
    return std::ranges::any_of(names,
                               [&](const char* name) { return text::isEqualNoCase(value, name); });
}

// Compares five letters, so that both EVENT and EVENTS pass.
bool isOfEvents(const std::string& value) {
    return text::isEqualNoCase(value.substr(0, 5), "EVENT");
}

/// The value by which the current HDU shows that it holds the data; empty when it doesn't.
std::string signOfData(fitsfile* fits) {
    const struct {
        const char* keyword;
        std::initializer_list<const char*> values;
    } signs[] = {{"HDUCLAS1", {"EVENT", "EVENTS", "LIGHTCURVE"}},
                 {"HDUCLAS2", {"TOTAL", "NET", "BKG"}},
                 {"HDUCLAS3", {"COUNTS", "COUNT", "RATE", "FLUX"}},
                 {"EXTNAME", {"EVENT", "EVENTS", "COUNTS", "COUNT", "RATE"}}};
    // The first keyword with a listed value decides, and findData tells the kind of data from that
    // value. A table with "LIGHT CURVE" in HDUCLAS1, as qywroutf writes it with a blank, isn't
    // recognised by that keyword but by TOTAL in HDUCLAS2.
    for (const auto& [keyword, values] : signs)
        if (const std::string value = keywordText(fits, keyword); isOneOf(value, values))
            return value;
    return "";
}

/// Moves to an extension, which must be a binary table.
bool moveToTable(fitsfile* fits, int extension) {
    int type = 0, status = 0;
    // Extensions are counted from 0 for the primary HDU, but CFITSIO counts HDUs from 1. The
    // status is a local one, so a failed move leaves that of the caller alone, who then raises an
    // error naming the extension.
    fits_movabs_hdu(fits, extension + 1, &type, &status);
    return status == 0 && type == BINARY_TBL;
}

/// To the first extension that shows that it holds data, unless one is chosen.
int findData(fitsfile* fits, timing_file& file, int* status) {
    // A data_ext of 0 means that none is chosen yet. So the loop is skipped for a file with a
    // chosen extension, and otherwise ends at the first hit.
    for (int extension = 1; !file.data_ext && fitscalls::moveTo(fits, extension + 1, status);
         ++extension) {
        const std::string sign = signOfData(fits);
        if (sign.empty()) continue;
        file.data_ext = extension;
        file.data_kind = isOfEvents(sign) ? timing_events : timing_binned;
    }
    return *status;
}

/// The extension; 0 without any.
int findGoodTimes(fitsfile* fits, int* status) {
    if (*status) return 0;
    // A file without good times is no error here: the status is cleared and 0 returned. Other
    // failures stay in the status, which qyftgext checks afterwards.
    if (fitscalls::moveToGoodTimes(fits, status) == BAD_HDU_NUM) return *status = 0;
    int hdu = 0;
    return fits_get_hdu_num(fits, &hdu) - 1;
}

/// The option's column, or the first that fits the template.
int chooseColumn(fitsfile* fits, const timing_file& file, options::Place option, const char* name) {
    const timing_option& chosen = file.options[option];
    // A number given by the option replaces the search, even if it is 0.
    return chosen.is_set ? chosen.whole : fitscalls::findColumn(fits, name);
}

std::string columnKeyword(fitsfile* fits, const char* root, int column) {
    return keywordText(fits, root + std::to_string(column));
}

/// The first column of rates, or else of counts. That of their errors may stand before it.
int findRates(fitsfile* fits) {
    int count = 0, status = 0;
    fits_get_num_cols(fits, &count, &status);
    // The names are the outer loop, so a RATE column wins over an earlier one of counts. With the
    // columns TIME, COUNTS, RATE_ERR and RATE the result is 4, since RATE_ERR begins rightly but
    // contains ERR.
    for (const char* start : {"RATE", "COUNT"})
        for (int column = 1; column <= count; ++column) {
            const std::string name = columnKeyword(fits, "TTYPE", column);
            if (text::findNoCase(name, start) == 0 && text::findNoCase(name, "ERR") == name.npos)
                return column;
        }
    return 0;
}

/// Whether a unit is per second, however its power is written: count/s, ct s-1, count s**(-1).
bool isRate(std::string unit) {
    // Without these characters the various spellings become alike: "count s**(-1)" turns into
    // "counts-1", in which "s-1" is found.
    std::erase_if(unit,
                  [](char c) { return std::string_view(" ()*^").find(c) != std::string::npos; });
    return unit.find('/') != unit.npos || text::findNoCase(unit, "s-1") != unit.npos ||
           isOneOf(unit, {"cps", "Hz"});
}

/// Whether a column of a binned table holds counts per bin, not rates.
bool holdsCounts(fitsfile* fits, int column) {
    // The name alone doesn't decide, since a column COUNTS with the unit count/s holds rates.
    return text::findNoCase(columnKeyword(fits, "TTYPE", column), "COUNT") == 0 &&
           !isRate(columnKeyword(fits, "TUNIT", column));
}

char* firstText(fitsfile* fits, std::initializer_list<const char*> keywords) {
    for (const char* keyword : keywords)
        if (const std::string value = keywordText(fits, keyword); !value.empty())
            return stralloc(value.c_str());
    // The caller gets an empty text rather than null when none of the keywords has a value.
    return stralloc("");
}

bool keywordFlag(fitsfile* fits, const char* keyword) {
    return fitscalls::readKey<bool>(fits, keyword).value_or(false);
}

/// The share that is still to be corrected for. Headers also give its reciprocal.
double restOf(fitsfile* fits, const char* keyword, bool isApplied) {
    const double factor = fitscalls::readKey<double>(fits, keyword).value_or(1);
    // Once a correction is applied, nothing is left to do, whatever the factor says. Otherwise
    // both 0.8 and its reciprocal 1.25 give 0.8, and a missing keyword gives 1.
    if (isApplied) return 1;
    return factor > 1 ? 1 / factor : factor;
}

int readFile(fitsfile* fits, timing_file& file, int* status) {
    constexpr const char* here = "par/qyskimfiles";
    if (qyftgext(fits, &file, status)) return *status;
    // qyftgext may have left the file at the good times, so this returns to the data, which the
    // steps up to qyftgtcor read.
    fits_movabs_hdu(fits, file.data_ext + 1, nullptr, status);
    file.nrows = fitscalls::countRows(fits, status);
    if (*status == END_OF_FILE)
        return raise(status, *status, here, "The data in extension %d of %s are cut short",
                     file.data_ext, file.name);
    if (*status)
        return raise(status, *status, here, "There is no table in extension %d of %s",
                     file.data_ext, file.name);
    if (file.nrows == 0)
        return raise(status, 102, here, "No data in extension %d of %s", file.data_ext, file.name);
    qyftgcol(fits, &file, status);
    if (*status == 0 && file.data_kind == timing_binned && file.rate_col == 0)
        return raise(status, COL_NOT_FOUND, here, "No rate or count column in extension %d of %s",
                     file.data_ext, file.name);
    if (*status == 0 && qyftgtky(fits, &file, status))
        return raise(status, *status, here, "Trouble reading header timing information");
    // These two read keywords of the current HDU, so they have to come before the move to the good
    // times.
    qyftgdes(fits, &file, status);
    qyftgtcor(fits, &file, status);
    if (file.gti_ext) {
        fits_movabs_hdu(fits, file.gti_ext + 1, nullptr, status);
        qyftgtgti(fits, &file, status);
    }
    return qysummfile(&file, status);
}

/// Files without a good moment have no place in the order, unless all are such.
int placeFiles(timing_input_series& series, int* status) {
    const auto hasRows = [](const timing_file* file) { return file->first_row <= file->last_row; };
    const std::span<timing_file*> files(series.files, series.nfiles);
    // When no file has rows, the first alone gives the series its kind and span. There is a first
    // one, because qystorefilenames rejects empty lists.
    if (std::ranges::none_of(files, hasRows)) return qyupdtser(files[0], &series, status);
    for (const timing_file* file : files)
        if (hasRows(file)) qyupdtser(file, &series, status);
    return *status;
}

int skimFile(timing_file& file, const timing_input_series& series, int* status) {
    zovtaq_chat(2, " Series %d file %d: %s\n", series.number, file.number, file.name);
    fitsfile* fits = nullptr;
    int closing = 0;
    if (zwutils::openInput(file.name, &fits, status))
        return raise(status, *status, "par/qyskimfiles", "Couldn't open file: %s", file.name);
    // The name may select a table, or rows of one.
    int selected = 0;
    // A file opened at HDU 3 gets extension 2, and findData then doesn't search. One opened at the
    // primary HDU gets 0, which leaves the choice open.
    file.data_ext = fits_get_hdu_num(fits, &selected) - 1;
    readFile(fits, file, status);
    if (series.nfiles > 1 && file.gti_ext) keepToGoodTimes(fits, file, status);
    // Reached after a failed readFile too. Closing has its own status, so that trouble with it
    // doesn't count against the file.
    fits_close_file(fits, &closing);
    return *status;
}

/// Without any the exposure of events is unknown, and so are all rates.
int requireGoodTimes(const timing_input_series& series, int* status) {
    const auto hasGoodTimes = [](const timing_file* file) { return file->gti_ext != 0; };
    // One file with good times is enough for the whole series. The kind of the series is set in
    // placeFiles, which therefore has to run before.
    if (series.data_kind != timing_events ||
        std::any_of(series.files, series.files + series.nfiles, hasGoodTimes))
        return *status;
    return raise(status, BAD_HDU_NUM, "par/qyskimfiles",
                 "The events of %s have no good times: a table GTI is missing",
                 series.files[0]->name);
}

}  // namespace

int qyftgext(fitsfile* fits, timing_file* file, int* status) {
    if (*status) return *status;
    const timing_option& data = file->options[options::dataExtension];
    const timing_option& intervals = file->options[options::deadTimeOrIntervals];
    // Holds until a keyword shows events, and so also for the default extension below.
    file->data_kind = timing_binned;
    if (data.is_set) {
        if (data.whole < 1 || !moveToTable(fits, data.whole))
            return raise(status, invalidValue, "fits/qyftgext",
                         "Error in specified FITS extension %d", data.whole);
        file->data_ext = data.whole;
    }
    if (file->data_ext) {
        // findData passes over a file whose extension is chosen, so the kind of its data is found
        // here.
        fits_movabs_hdu(fits, file->data_ext + 1, nullptr, status);
        if (isOfEvents(keywordText(fits, "HDUCLAS1")) || isOfEvents(keywordText(fits, "EXTNAME")))
            file->data_kind = timing_events;
    }
    if (findData(fits, *file, status) == 0 && !file->data_ext) {
        zovtaq_chat(1, " Defaulting to first FITS extension\n");
        file->data_ext = 1;
    }
    if (file->data_kind == timing_binned) {
        // For binned data the option read into intervals means a column instead, which qyftgcol
        // takes up. For events it is the extension of the good times: 0 does without any, and a
        // negative number leads to the search, as if the option weren't given.
        file->gti_ext = 0;
    } else if (intervals.is_set && intervals.whole >= 0) {
        if (intervals.whole > 0 && !moveToTable(fits, intervals.whole))
            return raise(status, invalidValue, "fits/qyftgext",
                         "Error in specified GTI extension %d", intervals.whole);
        file->gti_ext = intervals.whole;
    } else {
        file->gti_ext = findGoodTimes(fits, status);
    }
    if (*status)
        return raise(status, *status, "fits/qyftgext", "Can't read all HDUs of %s", file->name);
    if (file->gti_ext) {
        fits_movabs_hdu(fits, file->gti_ext + 1, nullptr, status);
        file->gti_extname = stralloc(keywordText(fits, "EXTNAME").c_str());
    }
    return *status;
}

int qyftgcol(fitsfile* fits, timing_file* file, int* status) {
    if (*status) return *status;
    file->time_col = chooseColumn(fits, *file, options::timeColumn, "TIME");
    // For events these stay 0; only binned data have such columns looked up.
    file->rate_col = file->error_col = file->dead_col = 0;
    if (file->data_kind == timing_binned) {
        const timing_option& rates = file->options[options::rateColumn];
        file->rate_col = rates.is_set ? rates.whole : findRates(fits);
        file->error_col = chooseColumn(fits, *file, options::errorColumn, "*ERR*");
        file->dead_col = chooseColumn(fits, *file, options::deadTimeOrIntervals, "DEADC*");
        file->holds_counts = file->rate_col && holdsCounts(fits, file->rate_col);
    }
    file->timedel_col = fitscalls::findColumn(fits, "TIMEDEL*");
    file->fracexp_col = fitscalls::findColumn(fits, "FRACEXP*");
    if (file->fracexp_col) {
        // A FRACEXP column takes the place of a dead time column. It is itself given up if it has
        // a unit, as a fraction has none.
        file->dead_col = 0;
        if (fitscalls::tellsUnit(columnKeyword(fits, "TUNIT", file->fracexp_col)))
            file->fracexp_col = 0;
    }
    file->channel_col = chooseColumn(fits, *file, options::channelColumn, "PHA*");
    // The template PHA* fits PHAS as well. A table with a PHAS column gets no channel column, not
    // even one chosen by the option.
    if (file->channel_col && fitscalls::findColumn(fits, "PHAS")) file->channel_col = 0;
    return *status;
}

int qyftgtcor(fitsfile* fits, timing_file* file, int* status) {
    if (*status) return *status;
    // Event files keep these factors of 1, as their headers aren't asked for corrections.
    file->vignet = file->deadc = file->deaderr = file->backv = 1;
    if (file->data_kind != timing_binned) return *status;
    file->clockapp = keywordFlag(fits, "CLOCKAPP");
    file->vignapp = keywordFlag(fits, "VIGNAPP");
    file->deadapp = keywordFlag(fits, "DEADAPP");
    file->backapp = keywordFlag(fits, "BACKAPP");
    file->vignet = restOf(fits, "VIGNET", file->vignapp);
    file->deadc = restOf(fits, "DEADC", file->deadapp);
    file->deaderr = fitscalls::readKey<double>(fits, "DEADERR").value_or(1);
    // Unlike VIGNET and DEADC, this factor is taken as it stands, without turning values above 1
    // round.
    file->backv = file->backapp ? 1 : fitscalls::readKey<double>(fits, "BACKV").value_or(1);
    return *status;
}

int qyftgdes(fitsfile* fits, timing_file* file, int* status) {
    if (*status) return *status;
    file->object = firstText(fits, {"OBJECT"});
    file->extname = firstText(fits, {"EXTNAME"});
    // The order is one of preference: RA_NOM counts only if the three before it are missing or
    // empty.
    file->ra = firstText(fits, {"RA", "RA_OBJ", "RA_SRC", "RA_NOM"});
    file->dec = firstText(fits, {"DEC", "DEC_OBJ", "DEC_SRC", "DEC_NOM"});
    file->telescop = firstText(fits, {"TELESCOP"});
    file->instrume = firstText(fits, {"INSTRUME"});
    file->detname = firstText(fits, {"DETNAME"});
    file->filter = firstText(fits, {"FILTER"});
    return *status;
}

int qyupdtser(const timing_file* file, timing_input_series* series, int* status) {
    if (*status) return *status;
    constexpr int mixedKinds = 1022, notOrdered = 1021;
    constexpr const char* here = "par/qyupdtser";
    // A kind of 0 means that no file has been added yet. The first one sets it, and the others
    // have to agree.
    if (series->data_kind == 0) series->data_kind = file->data_kind;
    if (series->data_kind != file->data_kind)
        return raise(status, mixedKinds, here,
                     "Cannot mix binned data and event arrival time files");
    const double start = file->gti_ext ? file->gti_start : file->start;
    const double stop = file->gti_ext ? file->gti_stop : file->stop;
    // As long as the series has no span, it takes over that of the file. Later files are measured
    // against it: with a series from 10 to 20, a file from 20 to 30 extends it, one from 15 to 18
    // brings a warning and leaves the stop at 20, and one from 5 to 8 is an error.
    if (!(series->span > 0)) {
        series->start = start;
        series->stop = stop;
    } else {
        if (start < series->start)
            return raise(status, notOrdered, here, "Error: infiles are not time-ordered");
        if (start < series->stop) {
            zovtaq_chat(1, " Warning: files for series %d overlap in time\n", series->number);
            zovtaq_chat(1, " Having > 1 intv or using time winss. might cause data loss!\n");
        }
        series->stop = std::max(series->stop, stop);
    }
    series->span = series->stop - series->start;
    // The bin time of a new series is 0, so its first file brings no warning. After files with 1
    // and 4 the series keeps 4, the longest.
    if (series->bin_time > 0 && series->bin_time != file->timedel) {
        zovtaq_chat(2, " Warning: Different binning times in different infiles!\n");
        zovtaq_chat(2, " New Bin integ. time must be multiple of all bin times!\n");
    }
    series->bin_time = std::max(series->bin_time, file->timedel);
    return *status;
}

int qyskimfiles(const timing_task*, timing_params* params, int* status) {
    for (int i = 0; i < params->nser && *status == 0; ++i) {
        timing_input_series& series = *params->series[i];
        for (int j = 0; j < series.nfiles && *status == 0; ++j)
            skimFile(*series.files[j], series, status);
        // The order matters: placeFiles needs the spans of all files of the series, and
        // requireGoodTimes the kind that placeFiles sets.
        if (*status || placeFiles(series, status) || requireGoodTimes(series, status)) break;
        // Without a span so far, start and stop hold no bounds yet, and min and max would mix
        // their old values in.
        const bool isFirst = !(params->total_span > 0);
        params->start = isFirst ? series.start : std::min(params->start, series.start);
        params->stop = isFirst ? series.stop : std::max(params->stop, series.stop);
        params->total_span = params->stop - params->start;
        params->min_newbin = std::max(params->min_newbin, series.bin_time);
    }
    return *status;
}
