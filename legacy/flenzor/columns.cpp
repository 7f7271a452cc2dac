/*
 * Checks the columns named by the parameters against the event table and settles the range of
 * values for each. findColumns goes through time, pixels, channel and grade in turn and throws at
 * the first problem. Ranged columns pass through findRangedColumn, get_min_max and findLimit,
 * where the user's limits meet the table's TLMIN and TLMAX keywords. A column set to none keeps
 * its default entry, which the rest of the search reads as unused.
 */
#include "columns.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "qorlog.h"
#include "text/text.h"

namespace flenzor {
namespace {

// The text is only referred to, so the parameters must outlive this.
struct LimitParameter {
    const char* name;
    const std::string& text;
};

int parseLimit(const LimitParameter& parameter, const char* keyword) {
    const std::string_view text = text::trimmed(parameter.text);
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // The whole trimmed text has to be a number: an empty one, "12a", "+5" and a value too large
    // for an int all throw.
    if (error != std::errc() || end != text.data() + text.size())
        throw std::runtime_error(std::string("Parameter ") + parameter.name +
                                 " must be a whole number or " + keyword + ", not \"" +
                                 parameter.text + "\"");
    return value;
}

int readLimitKeyword(qorfits::FilePtr events, const std::string& key) {
    const long long value = qorfits::getKeyValLLong(events, key);
    // A value that changes when narrowed doesn't fit; 3000000000 is refused here rather than
    // wrapped.
    if (value != static_cast<int>(value))
        throw std::runtime_error("The value of " + key + " is out of range");
    return static_cast<int>(value);
}

/// One end of a column's range: the keyword's value, or the parameter's unless the keyword's is
/// stricter.
int findLimit(qorfits::FilePtr events, const LimitParameter& parameter, const char* keyword,
              const RangedColumn& column, const int& (*stricter)(const int&, const int&)) {
    // FITS numbers these keywords by column: column 3 has TLMIN3 and TLMAX3.
    const std::string key = keyword + std::to_string(column.number);
    const bool isThere = qorfits::keywordExists(events, key);
    // The parameter may name the keyword itself, in upper or lower case, to ask for its value.
    // Then the keyword must exist.
    if (text::isEqualNoCase(parameter.text, keyword)) {
        if (!isThere)
            throw std::runtime_error("  " + key + " keyword not found for column " + column.name);
        const int value = readLimitKeyword(events, key);
        qorlog_info(3, "get_min_max", "  Using %s keyword (value = %d) for %s\n", key.c_str(),
                    value, parameter.name);
        return value;
    }
    const int value = parseLimit(parameter, keyword);
    // With a number given, a missing keyword is only reported, and the number stands as it is.
    if (!isThere) {
        qorlog_out("get_min_max", "*** %s keyword not found for column %s. Standard FITS format?\n",
                   key.c_str(), column.name.c_str());
        return value;
    }
    const int legal = readLimitKeyword(events, key);
    // Equal values are worth a message, but the result is the same either way.
    if (legal == value)
        qorlog_out("get_min_max", "*** Make sure %s value doesn't match %s\n", parameter.name,
                   key.c_str());
    // The user can narrow the legal range but not widen it. With a TLMIN of 1, a lowest value of 0
    // becomes 1 and one of 5 stays 5.
    return stricter(value, legal);
}

void get_min_max(qorfits::FilePtr events, const LimitParameter& lowest,
                 const LimitParameter& highest, RangedColumn& column) {
    // The stricter lower limit is the larger one, the stricter upper limit the smaller one.
    column.minimum = findLimit(events, lowest, "TLMIN", column, std::max<int>);
    column.maximum = findLimit(events, highest, "TLMAX", column, std::min<int>);
    const std::string range =
        "min=" + std::to_string(column.minimum) + ",max=" + std::to_string(column.maximum);
    // A range of a single value is refused too. Limits that are each valid can still fail here,
    // once the keywords have narrowed them.
    if (column.minimum >= column.maximum)
        throw std::runtime_error("  min >= max for " + column.name + " (" + range + ")");
    qorlog_debug("get_min_max", __FILE__, __LINE__, "  %s: minimum: %i maximum: %i\n",
                 column.name.c_str(), column.minimum, column.maximum);
}

// The parameter's name serves only the log.
void requireColumn(qorfits::FilePtr events, const std::string& name, const char* parameter) {
    if (!qorfits::haveColumn(events, name)) throw std::runtime_error(name + " column not found");
    qorlog_info(3, "initialize", "%s = %s found\n", parameter, name.c_str());
}

RangedColumn findRangedColumn(qorfits::FilePtr events, const std::string& name,
                              const char* parameter, const LimitParameter& lowest,
                              const LimitParameter& highest) {
    // The check comes first so that a missing column is reported by name before its number is
    // looked up.
    requireColumn(events, name, parameter);
    RangedColumn column{name, qorfits::name2Num(events, name)};
    get_min_max(events, lowest, highest, column);
    return column;
}

// An empty name means that times aren't used, which is allowed only while no duration is asked
// for.
std::string findTimeColumn(qorfits::FilePtr events, const FlickParams& par) {
    if (text::isNone(par.timecol)) {
        if (par.duration) throw std::runtime_error("Time column is required when duration=yes.");
        return "";
    }
    if (!qorfits::haveColumn(events, par.timecol))
        throw std::runtime_error("TIME column not found");
    return par.timecol;
}

// The chip column is optional; without it the entry keeps the range 0 to 0 and thus a size of 1.
// Both coordinates are required.
void findPixelColumns(qorfits::FilePtr events, const FlickParams& par, ColumnInfo& columns) {
    if (!text::isNone(par.chipcol)) {
        columns.chip = findRangedColumn(events, par.chipcol, "CHIPCOL",
                                        {"firstchip", par.firstchip}, {"lastchip", par.lastchip});
        qorlog_info(2, "initialize", "Number of chips: %lli\n", columns.chip.size());
    }
    if (text::isNone(par.xcol)) throw std::runtime_error("X-coordinate column must be set");
    columns.x = findRangedColumn(events, par.xcol, "XCOL", {"xmin", par.xmin}, {"xmax", par.xmax});
    qorlog_info(2, "initialize", "Size of x-axis: %lli\n", columns.x.size());
    if (text::isNone(par.ycol)) throw std::runtime_error("Y-coordinate column must be set");
    columns.y = findRangedColumn(events, par.ycol, "YCOL", {"ymin", par.ymin}, {"ymax", par.ymax});
    qorlog_info(2, "initialize", "Size of y-axis: %lli\n", columns.y.size());
}

// The name may carry an index into a vector column: PHA[2] means element 2, counted from 0.
// Without brackets, element 0 is used.
void findChannelColumn(qorfits::FilePtr events, const FlickParams& par, ColumnInfo& columns) {
    if (text::isNone(par.chancol)) return;
    const std::size_t bracket = par.chancol.find('[');
    // Without a bracket the position is npos, and the whole text becomes the name.
    const std::string name = par.chancol.substr(0, bracket);
    if (bracket != std::string::npos) {
        const char* const end = par.chancol.data() + par.chancol.size();
        // After the number exactly "]" must remain, so "[]", "[2", "[2]x" and "[-1]" all throw.
        const auto [behind, error] =
            std::from_chars(par.chancol.data() + bracket + 1, end, columns.channelElement);
        if (error != std::errc() || std::string_view(behind, end) != "]" ||
            columns.channelElement < 0)
            throw std::runtime_error("Invalid index for " + name + " column");
    }
    columns.channel = findRangedColumn(events, name, "CHANCOL", {"chanmin", par.chanmin},
                                       {"chanmax", par.chanmax});
    // The index must be below the number of elements: a column with 3 of them takes 0 to 2. This
    // can be checked only now that the column is known to exist.
    if (qorfits::columnRepeat(events, name) <= columns.channelElement)
        throw std::runtime_error("Invalid index for " + name + " column");
    qorlog_info(2, "initialize", "Number of channels: %lli\n", columns.channel.size());
}

// Without a grade column the name stays empty, and isSelected then accepts whatever the grade is.
void findGradeColumn(qorfits::FilePtr events, const FlickParams& par, ColumnInfo& columns) {
    if (text::isNone(par.gradecol)) return;
    requireColumn(events, par.gradecol, "GRADECOL");
    columns.grade = par.gradecol;
    columns.grades = parseGrades(par.grade);
    for (std::size_t grade = 0; grade < columns.grades.size(); ++grade)
        qorlog_info(3, "initialize", "  Grade %i = %i\n", static_cast<int>(grade),
                    columns.grades[grade]);
}

double readTimeKeyword(qorfits::FilePtr events, const std::string& key) {
    if (!qorfits::keywordExists(events, key)) throw std::runtime_error(key + " keyword not found.");
    return qorfits::getKeyValDbl(events, key);
}

}  // namespace

ColumnInfo findColumns(qorfits::FilePtr events, const FlickParams& par) {
    ColumnInfo columns;
    columns.time = findTimeColumn(events, par);
    findPixelColumns(events, par, columns);
    findChannelColumn(events, par, columns);
    findGradeColumn(events, par, columns);
    columns.tstart = readTimeKeyword(events, "TSTART");
    columns.tstop = readTimeKeyword(events, "TSTOP");
    qorlog_info(3, "initialize", "Reading TSTART and TSTOP keywords\n");
    qorlog_info(3, "initialize", "  TSTART = %f found\n", columns.tstart);
    qorlog_info(3, "initialize", "  TSTOP  = %f found\n", columns.tstop);
    // Written as a negation so that a NaN in either keyword is refused as well. Equal times pass.
    if (!(columns.tstart <= columns.tstop))
        throw std::runtime_error("  TSTART is greater than TSTOP");
    return columns;
}

}  // namespace flenzor
