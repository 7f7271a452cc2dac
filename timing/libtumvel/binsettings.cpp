/*
 * Asks for the settings of the bins, checks them and puts them into timing_params. The order
 * matters: qygetbinmode comes first because the others branch on the mode, qygettime then sets the
 * width and a default for nbint, and qygettimebreak starts each break from the settings so far.
 * qygetnbin needs the width to divide the data into intervals and frames. Bins of counts and
 * Bayesian blocks have no fixed width and skip both the width and the intervals. Each of the four
 * does nothing if status is already set, and reports its failures there.
 */
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <sstream>
#include <string>

#include "arithmetic/day.h"
#include "binning.h"
#include "qmb.h"
#include "raise.h"
#include "text/text.h"
#include "tumvel.h"
#include "zwio.h"
#include "zwutils.h"

using namespace tumvel;

namespace {

/// In seconds. Times resolve no less.
double shortestBin(const timing_params& params) {
    return std::max(1e-6, accuracyOf(params) * day::seconds);
}

constexpr int highestPower = 30;  // of two in an int

/// The next one, for at most 2 to the power of highestPower.
int powerOfTwo(int count) {
    // 5 becomes 8 and 8 stays; zero or less becomes 1, since a negative number would turn into a
    // huge unsigned one.
    return static_cast<int>(std::bit_ceil(static_cast<unsigned>(std::max(count, 1))));
}

double spanInSeconds(const timing_params& params) { return params.total_span * day::seconds; }

/// How many bins of that width the data take with their gaps. Whole multiples stay some, whichever
/// way the times are rounded.
int countBins(const timing_params& params, double width) {
    // Below 2 to the power of 30, so powerOfTwo can round such a count up within an int.
    constexpr double most = 1e9;
    // Taking off the accuracy keeps 100.0000001 s in bins of 10 s at 10 instead of 11.
    const double span = spanInSeconds(params) - accuracyOf(params) * day::seconds;
    return static_cast<int>(std::clamp(std::ceil(span / width), 1., most));
}

/// What the settings of a time break lack for their mode, or null.
const char* faultOf(const timing_break& point, const timing_params& params) {
    if (point.binmode == timing_bayes) return "BAYES is no mode for a time break";
    // Counts go first because dtnb may be 0 in that mode and would fail the check of the length.
    if (point.binmode == timing_counts)
        return point.cntbin > 0 ? nullptr : "COUNTS needs a positive CNTBIN";
    if (!(point.dtnb >= shortestBin(params)))
        return "the newbin time is too short for times in days";
    return point.binmode == timing_log && point.logbase < 1 ? "LOG needs a LOGBASE of at least 1"
                                                            : nullptr;
}

void readLogSettings(timing_params& params, int* status) {
    constexpr const char* here = "par/qygetbinmode";
    if (QMBGetInt("logbase", &params.logbase))
        raise(status, invalidValue, here, "Error getting 'logbase' parameter");
    else if (params.logbase < 1)
        raise(status, invalidValue, here, "Invalid Logarithmic Base: %d", params.logbase);
}

void readCountSettings(timing_params& params, int* status) {
    constexpr const char* here = "par/qygetbinmode";
    if (const int failed = QMBGetReal("cntbin", &params.cntbin)) {
        raise(status, failed, here, "Error reading the 'cntbin' parameter");
    } else if (const int missing = qygindefdbl("gapintv", &params.gapintv, -1)) {
        raise(status, missing, here, "Error reading the 'gapintv' parameter");
    } else if (!(params.cntbin >= 1)) {
        raise(status, invalidValue, here, "Invalid counts per bin: %g", params.cntbin);
    }
    // No gap ends a bin then, as with the -1 given as the default; endBeforeGap tests for this
    // very value.
    if (params.gapintv < 0) params.gapintv = TIMING_UNDEFINED;
}

// evtcell is the number of counts that fills a first cell, binblock the number of equal bins a
// block is cut into, and logncp what the partition takes off for every block, so a larger one
// favours fewer blocks.
void readBlockSettings(timing_params& params, int* status) {
    constexpr const char* here = "par/qygetbinmode";
    if (QMBGetInt("evtcell", &params.evtcell))
        raise(status, invalidValue, here, "Error getting 'evtcell' parameter");
    else if (params.evtcell < 1)
        raise(status, invalidValue, here, "Invalid events per cell: %d", params.evtcell);
    else if (QMBGetInt("binblock", &params.binblock))
        raise(status, invalidValue, here, "Error getting 'binblock' parameter");
    else if (params.binblock < 1)
        raise(status, invalidValue, here, "Invalid bins per block: %d", params.binblock);
    else if (const int failed = QMBGetReal("logncp", &params.logncp))
        raise(status, failed, here, "Error reading the 'logncp' parameter");
}

struct Default {
    double width;  // s
    int count;
};

// Chooses the width that fits the span into max_newbins, but none below the smallest newbin. For
// 1000 s and at most 100 newbins it is 1000 / 99.4 = 10.06 s. If it must be a multiple of 4 s it
// becomes 12 s, which gives 84 newbins, or 128 as a power of two.
Default defaultNewbins(const timing_task& task, const timing_params& params) {
    constexpr double spare = 0.6;  // of a bin, so that rounding makes no further one
    const double span = spanInSeconds(params), smallest = params.min_newbin;
    double width = span / (task.max_newbins - spare);
    if (smallest > 0 && task.newbin_multiple)
        width = width > smallest ? smallest * std::ceil(width / smallest) : smallest;
    else if (width <= smallest)
        width = smallest;
    const int count = std::min(task.max_newbins, countBins(params, width));
    return {width, task.power_of_two ? powerOfTwo(count) : count};
}

void announceDefault(const timing_task& task, const timing_params& params, const Default& newbins) {
    const double smallest = params.min_newbin;
    if (smallest > 0) {
        if (task.newbin_multiple)
            zovtaq_chat(2,
                        " Note: Newbin Time must be an integer multiple of Minimum Newbin Time\n");
        zovtaq_chat(1, " Minimum Newbin Time %17.8g (s)\n", smallest);
        zovtaq_chat(1, " for Maximum Newbin No.. %d\n", countBins(params, smallest));
    } else {
        zovtaq_chat(1, "\n Arrival Time Input File(s)\n");
    }
    zovtaq_chat(1, "\n");
    zovtaq_chat(1, " Default Newbin Time is: %16.8g (s) (to have 1 Intv. of %d Newbins)\n",
                newbins.width, newbins.count);
    zovtaq_chat(1, " Type INDEF to accept the default value\n\n");
}

/// A negative newbin time asks for so many times the smallest one.
int checkNewbinTime(timing_params& params, int* status) {
    constexpr int tooShort = 1002, noSmallest = 1041, tooLong = 1023;
    constexpr double rounding = 1e-8;
    const double given = params.dtnb, smallest = params.min_newbin;
    int fault = 0;
    if (given < 0) {
        // Rounds to the nearest: -3.2 asks for 3 times the smallest, while -0.3 gives 0 and is
        // refused.
        const double multiple = std::floor(-given + 0.5);
        if (multiple == 0)
            fault = tooShort;
        else if (smallest > 0)
            params.dtnb = multiple * smallest;
        else
            fault = noSmallest;
    } else if (!(given >= shortestBin(params)) || smallest - given > rounding) {
        // NaN ends here too. A width up to 1e-8 s under the smallest passes as rounding.
        fault = tooShort;
    }
    if (fault) return raise(status, fault, "par/qygettime", "Invalid Newbin Time: %17.8g", given);
    // Compares the width after a multiple has been worked out, so that a large negative answer is
    // caught as well.
    if (params.dtnb >= spanInSeconds(params))
        return raise(status, tooLong, "par/qygettime",
                     "Newbin duration is longer than total duration.");
    return *status;
}

// Rounds down: 25 s with a smallest of 10 s becomes 20 s. Up to one step nothing changes, or the
// width would fall to zero, and what lies within 1e-6 of a whole step stays as given. Without a
// smallest newbin the quotient means nothing, and the first test returns before it is looked at.
void roundToMultiple(timing_params& params) {
    constexpr double rounding = 1e-6;
    const double smallest = params.min_newbin, steps = params.dtnb / smallest;
    if (!(smallest > 0) || steps <= 1 || std::abs(steps - std::round(steps)) < rounding) return;
    params.dtnb = smallest * std::floor(steps);
    zovtaq_chat(1, " Warning: Newbin Time reset to %15.8g s\n\n", params.dtnb);
}

/// False for a text that is more or less than a number.
template <typename T>
bool readNumber(const std::string& text, T& number) {
    // "12" passes; "12s", an empty text and "12 " with its trailing blank fail.
    std::istringstream stream(text);
    return stream >> number && stream.peek() == EOF;
}

// Sets one property from KEY=VALUE, split at the first equals sign; the key may be in either case.
int setBreakProperty(timing_break& point, const std::string& token, int* status) {
    constexpr const char* here = "par/qygettimebreak";
    const std::size_t equals = token.find('=');
    if (equals == token.npos)
        return raise(status, invalidValue, here, "Incorrect timebreak format");
    const std::string key = token.substr(0, equals);
    // A copy that can be written to, since qyparsebinmode turns its text into capitals in place.
    std::string value = token.substr(equals + 1);
    bool isRead = true;
    if (text::isEqualNoCase(key, "BINMODE"))
        isRead = qyparsebinmode(value.data(), &point.binmode, status) == 0;
    else if (text::isEqualNoCase(key, "CNTBIN"))
        isRead = readNumber(value, point.cntbin);
    else if (text::isEqualNoCase(key, "GAPINTV"))
        isRead = readNumber(value, point.gapintv);
    else if (text::isEqualNoCase(key, "DTNB"))
        isRead = readNumber(value, point.dtnb);
    else if (text::isEqualNoCase(key, "LOGBASE"))
        isRead = readNumber(value, point.logbase);
    else
        return raise(status, invalidValue, here, "Unrecognized timebreak property: %s",
                     key.c_str());
    if (!isRead)
        return raise(status, invalidValue, here, "Invalid timebreak property: %s", token.c_str());
    return *status;
}

/// Behind those that are earlier.
void insertBreak(timing_params& params, timing_break* point) {
    // This points to the link itself, so the head of the list needs no case of its own. A break of
    // equal time goes behind, and as passBreaks applies both in turn, the one given later holds.
    timing_break** place = &params.breaks;
    while (*place && (*place)->time <= point->time) place = &(*place)->next;
    point->next = *place;
    *place = point;
}

/// "TIME KEY=VALUE ...".
int addBreak(timing_params& params, char* item, int* status) {
    constexpr const char* here = "par/qygettimebreak";
    // fits_split_names cuts the item in place and remembers where it is. Calls with null go on
    // from there, so no other text may be split in between.
    const char* token = fits_split_names(item);
    double time = 0;
    if (!token || !readNumber(token, time))
        return raise(status, invalidValue, here, "Invalid time of a timebreak: %s",
                     token ? token : "");
    timing_break* const point = qynewtimebreak(time, &params);
    if (!point)
        return raise(status, MEMORY_ALLOCATION, here, "Failed to allocate space for timebreak");
    // From here on the list holds the break, also if a property turns out wrong.
    insertBreak(params, point);
    while (*status == 0 && (token = fits_split_names(nullptr)))
        setBreakProperty(*point, token, status);
    if (*status) return *status;
    // Checked only now, as the mode and the values it needs may come in any order.
    if (const char* fault = faultOf(*point, params))
        return raise(status, invalidValue, here, "Invalid timebreak at %g: %s", point->time, fault);
    return *status;
}

const char* plural(int count, const char* word) { return count == 1 ? "" : word; }

int readNewbinsPerInterval(const timing_task& task, timing_params& params, int* status) {
    constexpr const char* here = "par/qygetnbin";
    if (const int failed = qygindefint("nbint", params.nbint, &params.nbint))
        return raise(status, failed, here, "Error getting 'nbint' parameter");
    const int given = params.nbint;
    // Above this, rounding up to a power of two would pass the range of int.
    const bool isTooMany = task.power_of_two && given > 1 << highestPower;
    if (given < -highestPower || (given > -1 && given < 2) || isTooMany)
        return raise(status, invalidValue, here, "Invalid Newbins/Interval: %d", given);
    // A negative answer is the power of two to use: -10 gives 1024. Zero and 1 were refused above.
    if (given < 0) params.nbint = 1 << -given;
    // Tasks that keep nbint take it as given, even if it is no power of two.
    if (task.keep_nbint) return *status;
    if (task.power_of_two && powerOfTwo(params.nbint) != params.nbint) {
        params.nbint = powerOfTwo(params.nbint);
        zovtaq_chat(1, " Warning: No. of Newbins/Intv. reset to %d\n", params.nbint);
    }
    zovtaq_chat(4, "(nbint = %d)\n", params.nbint);
    return *status;
}

int readFrames(const timing_task& task, timing_params& params, int* status) {
    // Stands for tasks that don't ask. The default offered below is nintv, which puts all
    // intervals into one frame.
    params.nintfm = 1;
    if (!task.read_nintfm || *status) return *status;
    constexpr const char* here = "par/qygetnbin";
    zovtaq_chat(1, "(Default intervals per frame are: %d\n", params.nintv);
    if (const int failed = qygindefint("nintfm", params.nintv, &params.nintfm))
        return raise(status, failed, here, "Error getting 'nintfm' parameter");
    if (params.nintfm < 1)
        return raise(status, invalidValue, here, "Invalid Number of Intervals/Frame: %d",
                     params.nintfm);
    zovtaq_chat(4, "( nintfm = %d )\n", params.nintfm);
    zovtaq_chat(1, " Results from up to %d Intvs. will be averaged in a Frame\n", params.nintfm);
    return *status;
}

// Above 1 it is a factor, below -1 a geometric step, and from -1 to 1 it draws no note. Nothing
// under -2 is accepted, nor NaN.
int readRebin(const timing_task& task, timing_params& params, int* status) {
    params.rebin = 1;
    if (!task.read_rebin || *status) return *status;
    constexpr const char* here = "par/qygetnbin";
    if (const int failed = QMBGetReal("rebin", &params.rebin))
        return raise(status, failed, here, "Error getting 'rebin' parameter");
    if (!(params.rebin >= -2))
        return raise(status, invalidValue, here, "Invalid Rebin: %9.2g\n", params.rebin);
    zovtaq_chat(4, "( rebin = %14.8g )\n", params.rebin);
    if (params.rebin > 1)
        zovtaq_chat(2, " Results will be rebinned by a factor of %7.2g\n", params.rebin);
    if (params.rebin < -1)
        zovtaq_chat(2, "%s %7.2g\n",
                    " Results will be rebinned geometrically with a series of step", params.rebin);
    return *status;
}

void writeNotes(const timing_params& params) {
    if (params.simultaneous && params.nser > 1)
        zovtaq_chat(1, " Note: Simultaneousness of the %d series will be forced\n", params.nser);
    if (params.rescale != 1)
        zovtaq_chat(1, " Note: All results and errors will be multiplied by %14.7g\n",
                    params.rescale);
    if (params.offset != 0)
        zovtaq_chat(1, " Note: All results and errors will be added with %14.7g\n", params.offset);
}

void announceIntervals(const timing_params& params, int newbins) {
    // An estimate from the default nbint: 1000 newbins at 256 give 1000 / 257 + 1 = 4 intervals.
    // qygetnbin works out the number to use after the answer.
    const int estimate = newbins / (params.nbint + 1) + 1;
    zovtaq_chat(2, " Newbin Time ...... %17.8g (s)\n", params.dtnb);
    zovtaq_chat(1, " Maximum Newbin No. %d\n\n", newbins);
    zovtaq_chat(1, " Default Newbins per Interval are: %d\n", params.nbint);
    zovtaq_chat(1, " (giving %d Interval%s of %d Newbins%s)\n", estimate, plural(estimate, "s"),
                params.nbint, plural(estimate, " each"));
    zovtaq_chat(2, " Type INDEF to accept the default value\n\n");
}

}  // namespace

// Takes a name in either case or its number, so "counts" and "3" both give 3. The number is the
// place in the list, whose order must therefore match timing_linear and the other modes. A failure
// sets status and leaves mode 0 without a message, which the callers add.
int qyparsebinmode(char* text, int* mode, int* status) {
    const std::string given = text::upperCase(text);
    // Changes the caller's text, which its messages then show in capitals. copy adds no null, so
    // the old one goes on ending the text.
    given.copy(text, given.size());
    const char* const names[] = {"LINEAR", "LOG", "COUNTS", "BAYES"};
    *mode = 0;
    for (int i = 0; i < 4; ++i)
        if (given == names[i] || given == std::to_string(i + 1)) *mode = i + 1;
    return *mode ? 0 : *status = invalidValue;
}

// A new break repeats the settings of params, so that it need name only what changes. It is in no
// list yet and is the caller's to link; null means there was no memory. The values below must
// stand in the order of the struct's fields.
timing_break* qynewtimebreak(double time, const timing_params* params) {
    auto* const point = static_cast<timing_break*>(std::malloc(sizeof(timing_break)));
    if (point)
        *point = {time,           params->binmode, params->dtnb, params->logbase,
                  params->cntbin, params->gapintv, nullptr};
    return point;
}

int qygetbinmode(const timing_task*, timing_params* params, int* status) {
    if (*status) return *status;
    char text[QMBMAXLINE];
    if (const int failed = QMBGetString("binmode", text))
        return raise(status, failed, "par/qygetbinmode", "Error reading the 'binmode' parameter");
    // This stays for the modes that don't read a gap.
    params->gapintv = TIMING_UNDEFINED;
    if (qyparsebinmode(text, &params->binmode, status))
        return raise(status, *status, "par/qygetbinmode", "Invalid bin mode: %s", text);
    if (params->binmode == timing_log) readLogSettings(*params, status);
    if (params->binmode == timing_counts) readCountSettings(*params, status);
    if (params->binmode == timing_bayes) readBlockSettings(*params, status);
    return *status;
}

int qygettime(const timing_task* task, timing_params* params, int* status) {
    if (*status) return *status;
    // Bins of counts and Bayesian blocks keep these zeros.
    params->dtnb = params->nbint = 0;
    if (params->binmode == timing_counts || params->binmode == timing_bayes) return *status;
    const Default newbins = defaultNewbins(*task, *params);
    announceDefault(*task, *params, newbins);
    if (const int failed = qygindefdbl("dtnb", &params->dtnb, newbins.width))
        return raise(status, failed, "par/qygettime", "Error reading the 'dtnb' parameter");
    if (checkNewbinTime(*params, status)) return *status;
    zovtaq_chat(4, "( dtnb (s) = %17.10g )\n", params->dtnb);
    if (task->newbin_multiple) roundToMultiple(*params);
    // A width above the default needs fewer newbins, while a shorter one still gets no more than
    // the default. The result may be no power of two, so it is rounded again.
    params->nbint = std::min(newbins.count, countBins(*params, params->dtnb));
    if (task->power_of_two) params->nbint = powerOfTwo(params->nbint);
    return *status;
}

int qygettimebreak(const timing_task*, timing_params* params, int* status) {
    if (*status) return *status;
    char text[QMBMAXLINE];
    if (const int failed = QMBGetString("timebreak", text))
        return raise(status, failed, "par/qygettimebreak",
                     "Error reading the 'timebreak' parameter");
    if (text::trimmed(text).empty()) return *status;
    int count = 0, failed = 0;
    // The pointer frees the array on every way out. addBreak keeps numbers and no part of the
    // text, so the breaks can outlive it.
    const std::unique_ptr<char*, decltype(&std::free)> items(
        expand_item_list(text, &count, ',', 1, 1, 1, &failed), &std::free);
    if (failed)
        return raise(status, failed, "par/qygettimebreak", "Failed to parse timebreak '%s'", text);
    for (int i = 0; i < count && *status == 0; ++i) addBreak(*params, items.get()[i], status);
    return *status;
}

int qygetnbin(const timing_task* task, timing_params* params, int* status) {
    if (*status) return *status;
    // These remain for bins of counts and Bayesian blocks, which have no fixed width to work out
    // intervals from.
    params->nintv = params->nintfm = params->nframes = 1;
    params->rebin = 1;
    if (params->binmode == timing_counts || params->binmode == timing_bayes) return *status;
    const int newbins = countBins(*params, params->dtnb);
    announceIntervals(*params, newbins);
    if (readNewbinsPerInterval(*task, *params, status)) return *status;
    // The last interval may be partly filled: 1000 newbins at 256 give 3.9 and so 4 intervals.
    params->nintv = static_cast<int>(
        std::ceil(static_cast<float>(newbins) / static_cast<float>(params->nbint)));
    if (params->nintv > mostIntervals)
        return raise(status, invalidValue, "par/qygetnbin",
                     "nbint=%d asks for %d intervals, more than %.0f", params->nbint, params->nintv,
                     mostIntervals);
    zovtaq_chat(4, " (giving %d Interval%s of %d Newbins %s)", params->nintv,
                plural(params->nintv, "s"), params->nbint, plural(params->nintv, "each"));
    zovtaq_chat(2, " Maximum of %d Intvs. with %d Newbins of %17.6g (s)\n", params->nintv,
                params->nbint, params->dtnb);
    // A failure here needs no check of its own, since readRebin hands it back.
    readFrames(*task, *params, status);
    if (readRebin(*task, *params, status)) return *status;
    writeNotes(*params);
    // Rounds up: 10 intervals at 4 per frame make 9 / 4 + 1 = 3 frames.
    params->nframes = (params->nintv - 1) / std::abs(params->nintfm) + 1;
    return *status;
}
