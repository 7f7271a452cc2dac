/// What a file tells of time: from when its times count, what they span, and its good times. Calls
/// with a status do nothing when it isn't 0, and return it.
#pragma once

#include <fitsio.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "arithmetic/intervals.h"

namespace fitscalls {

// --- Keywords of the current HDU ---

/// The sum of the two parts, such as MJDREFI and MJDREFF, where both are there, else as
/// readSplitKey: a number beside them may be rounded.
std::optional<double> readTimeKey(fitsfile* file, const std::string& name);

/// From when the times of a table count.
struct Epoch {
    std::optional<double> date, shift;  ///< MJDREF, days; TIMEZERO, seconds
    std::string system;                 ///< TIMESYS

    bool tellsDate() const { return date || shift; }
};
Epoch readEpoch(fitsfile* table);
/// How many seconds after the times of one table those of another begin to count. 0 where one of
/// them doesn't tell, which is trusted, or where they differ by less than a second, as dates may be
/// rounded. Where one has only TIMEZERO, that is compared.
double secondsBetween(const Epoch& one, const Epoch& later);
/// False when there are seconds between them, or when just one counts in UTC.
bool isSameEpoch(const Epoch& one, const Epoch& other);

/// Copies the keywords that say what times mean: their system, unit and zero point.
int copyTimeKeywords(fitsfile* from, fitsfile* to, int* status);

/// How many seconds the unit has in which the header tells times.
double timeUnit(fitsfile* file);
/// From TSTART to TSTOP, in seconds; nothing when one of them is missing.
std::optional<intervals::Interval> readSpan(fitsfile* file);
/// Writes both in the unit of the header's times, also in place of TSTARTI, TSTARTF and the like.
int updateSpan(fitsfile* file, const intervals::Interval& span, int* status);

/// Live seconds for a keyword: LIVETIME, EXPOSURE or DEADC.
using LiveTime = std::function<double(const std::string& name)>;
/// Makes those of ONTIME, LIVETIME, EXPOSURE, DEADC and TELAPSE that are there fit good times of
/// that length, in seconds, and TSTART and TSTOP. Whoever has changed good times calls it for each
/// header that tells of them.
int updateTotals(fitsfile* file, double goodTime, const LiveTime& liveTime, int* status);
/// The live share of the good times by LIVETIME, EXPOSURE or DEADC, or if that is missing by
/// another of them: they differ where EXPOSURE still has the dead time. Without ONTIME, goodTime is
/// the length of the good times that the header tells of.
std::optional<double> readLiveShare(fitsfile* file, const std::string& name, double goodTime);

// --- Good times ---

/// To the table of the file's good times: that called GTI, else STDGTI, else ALLGTI, which has the
/// times before screening. Digits may follow a name, which then comes after the same without them.
/// Without one, HDUCLAS1 tells in the same way; and without that, in a file that has no events
/// either, it is the first table with START and STOP. BAD_HDU_NUM, and no move, when there is none.
int moveToGoodTimes(fitsfile* file, int* status);
/// The same, but a table that the file's name has selected counts first.
int selectGoodTimes(fitsfile* file, int* status);
/// Whether the current HDU's name or HDUCLAS1 says so.
bool isGoodTimes(fitsfile* file);
/// Warns of rows that lack an end, or stop before they start: no reader takes them for good times.
/// A row without both is an empty one.
void warnOfBrokenRows(fitsfile* table, const std::vector<intervals::Interval>& list);
/// START and STOP of the current table in its order, in seconds; NaN where undefined. Warns as
/// warnOfBrokenRows, and throws as requireUnpacked and requireFactor do.
std::vector<intervals::Interval> readIntervals(fitsfile* table, int* status);
/// Puts these intervals, in seconds, in place of the current table's. Columns other than START and
/// STOP go: nobody knows what they would be for the new ones. These two become doubles in the same
/// unit.
int writeIntervals(fitsfile* table, const std::vector<intervals::Interval>& list, int* status);

}  // namespace fitscalls
