/*
 * Keeps the earliest and latest time seen and writes them to a header, each as seconds and as a
 * date. A range starts empty and grows through include. Its two ends are written independently, so
 * one pair of keywords may be set while the other is left out.
 */
#include "timekeywords.h"

#include <algorithm>

#include "clockfiles/precise.h"
#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace qortimelib {
namespace {

struct KeywordPair {
    const char *time, *timeComment, *date, *dateComment;
    const char* separator;
};

constexpr KeywordPair startKeywords{"TSTART", "Start time", "DATE-OBS", "Start Date", " = "};
constexpr KeywordPair stopKeywords{"TSTOP", "Stop time", "DATE-END", "Stop Date", " =  "};

void write(qorfits::FilePtr file, Header header, const KeywordPair& keys,
           std::optional<double> time, const qortime::QorDateTime& utcEpoch,
           qortime::leapsec::LeapSecTable& leapSeconds) {
    const bool isPrimary = header == Header::primary;
    // A time before the epoch, such as -1, counts as missing. Keywords that the header already has
    // then stay as they are.
    if (!time || *time < 0) {
        logInfo(2) << "No valid TIMEs computed; " << keys.time << " & " << keys.date
                   << " keywords not set" << (isPrimary ? " in Primary header" : "") << std::endl;
        return;
    }
    // Computed before anything is written, so that an exception here leaves both keywords
    // untouched.
    const std::string date = qortime::calcDateObs(*time, utcEpoch, leapSeconds);
    qorfits::writeKeyValDbl(file, keys.time, *time, keys.timeComment);
    qorfits::writeKeyValStr(file, keys.date, date, keys.dateComment);
    logInfo(2) << (isPrimary ? "Primary " : "") << keys.time << ", " << keys.date << keys.separator
               << clockfiles::Precise{*time} << ", " << date << std::endl;
}

}  // namespace

void TimeRange::include(const TimeRange& other) {
    // An empty range takes over the other's end instead of comparing it with a default: nothing
    // joined with 5 to 9 gives 5 to 9, not 0 to 9.
    if (other.first) first = std::min(*other.first, first.value_or(*other.first));
    if (other.last) last = std::max(*other.last, last.value_or(*other.last));
}

void writeTimeKeywords(qorfits::FilePtr file, Header header, const TimeRange& range,
                       const qortime::QorDateTime& utcEpoch,
                       qortime::leapsec::LeapSecTable& leapSeconds) {
    write(file, header, startKeywords, range.first, utcEpoch, leapSeconds);
    write(file, header, stopKeywords, range.last, utcEpoch, leapSeconds);
}

}  // namespace qortimelib
