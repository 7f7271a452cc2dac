/*
 * Looks up a calibration file for a period of observation. Start and stop are split into date and
 * time and checked, then ZWgtcalf searches with buffers made by Texts. Finding nothing ends in a
 * thrown Failure, while several matches only cause a warning and the first name is used.
 */
#include "calibrationlookup.h"

#include <algorithm>
#include <cstring>

#include "reports/reports.h"
#include "zwutils.h"

using reports::Failure;
using reports::tell;
using vmqmisc::CalibrationQuery;

namespace {

constexpr int nameSize = 2000, onlineSize = 20, details = 4;

struct Moment {
    std::string date, time;
};

Moment split(const char* date, const char* time) {
    const std::string text = date;
    const std::size_t mark = text.find('T');
    // "2000-01-02T03:04:05" supplies both parts, and the separate time is then ignored. Without a
    // T, a null time becomes empty text, which check refuses.
    if (mark != text.npos) return {text.substr(0, mark), text.substr(mark + 1)};
    return {text, time ? time : ""};
}

/// Date and time have three parts each, whatever these are.
void check(const Moment& moment, const char* dateKeyword, const char* timeKeyword,
           const char* article) {
    // Only the pair is exempt; "now" for just one of the two is refused for lack of separators.
    if (moment.date == "now" && moment.time == "now") return;
    const char* format = "CalGetFileName: The format '%s' is illegal for %s%s keyword.\n";
    if (std::ranges::count(moment.date, '-') < 2)
        throw Failure().line(format, moment.date.c_str(), "", dateKeyword);
    if (std::ranges::count(moment.time, ':') < 2)
        throw Failure().line(format, moment.time.c_str(), article, timeKeyword);
}

/// Buffers for count texts of that size, and pointers to them.
class Texts {
public:
    Texts(int count, int size) : letters_(std::size_t(count) * size), starts_(count) {
        // The pointers lead into letters_, which therefore must not be resized afterwards. With a
        // count of 0 the loop touches nothing.
        for (int i = 0; i < count; ++i) starts_[i] = &letters_[std::size_t(i) * size];
    }
    char** data() { return starts_.data(); }

private:
    std::vector<char> letters_;
    std::vector<char*> starts_;
};

void reportNone(const CalibrationQuery& query, int found) {
    Failure failure;
    failure.line("CalGetFileName: Unable to locate %s QUIRN file.\n", query.dataSet);
    // The criteria are listed only if nothing matched, not if the search failed in spite of
    // matches.
    if (found == 0) {
        failure.line(
            "CalGetFileName: There are not files that satisfied the selection criteria.\n");
        failure.at(details).line("CalGetFileName: Selection criteria used are:\n");
        for (const std::string& line : query.errorLines)
            failure.line("CalGetFileName: %s\n", line.c_str());
    }
    throw failure;
}

void warnOfSeveral(const CalibrationQuery& query, int found) {
    tell(2, "Warning: CalGetFileName: There are %d files which match selection criteria.\n", found);
    tell(details, "Warning: CalGetFileName: Selection criteria are:\n");
    for (const std::string& line : query.warningLines)
        tell(details, "Warning: CalGetFileName: %s\n", line.c_str());
}

}  // namespace

int vmqmisc::findCalibrationFile(const CalibrationQuery& query, char* fileName, long* extensions) {
    return reports::statusOf("CalGetFileName", [&] {
        const Moment start = split(query.startDate, query.startTime);
        const Moment stop = split(query.stopDate, query.stopTime);
        check(start, "DATE-OBS", "TIME-OBS", "the ");
        check(stop, "DATE-END", "TIME-END", "");
        // A negative number would become a huge buffer size in Texts.
        const int most = std::max(query.most, 0);
        Texts names(most, nameSize), online(most, onlineSize);
        int returned = 0, found = 0, status = 0;
        ZWgtcalf(query.telescope, query.instrument, query.detector, "-", query.dataSet,
                 start.date.c_str(), start.time.c_str(), stop.date.c_str(), stop.time.c_str(),
                 query.expression, most, nameSize, names.data(), extensions, online.data(),
                 &returned, &found, &status);
        // reportNone always throws, so the code below has at least one name. This also covers a
        // query for 0 names, where there is no first pointer to follow.
        if (status != 0 || returned == 0) reportNone(query, found);
        if (found > 1) warnOfSeveral(query, found);
        // Only the first name is handed out. The caller's buffer must hold it with its final zero,
        // and names may fill up to nameSize bytes.
        std::strcpy(fileName, *names.data());
        tell(details, "Info: CalGetFileName: Found %s file\n", fileName);
        tell(details, "Info: CalGetFileName: in Calibration database.\n");
    });
}
