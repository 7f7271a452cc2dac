#pragma once

#include <concepts>
#include <limits>
#include <source_location>
#include <string>
#include <vector>

#include "fitscalls/times.h"
#include "qorfits.h"

namespace keywordcheck {

/// Returns the keyword's value. Throws in the caller's name unless it is one of the legal ones;
/// place is what the message calls the file.
std::string requireKeyword(qorfits::FilePtr file, const std::string& keyword,
                           const std::vector<std::string>& legal, const std::string& place,
                           std::source_location where = std::source_location::current());

/// From when the times of a table count. The functions below take the table itself for it, or what
/// was read while its file was open.
struct Epoch : fitscalls::Epoch {
    Epoch() = default;
    template <std::convertible_to<qorfits::FilePtr> Table>
    Epoch(const Table& table)
        : fitscalls::Epoch(fitscalls::readEpoch(qorfits::cfitsioForKeywords(table))) {}
};

/// Throws in the caller's name when the times of two tables can't be compared, because they count
/// from different dates (MJDREF and TIMEZERO) or just one in UTC. A table that tells no date is
/// trusted. The message names the file of the second one: the first may be the output, a copy of an
/// input.
void requireSameEpoch(const Epoch& table, qorfits::FilePtr joined,
                      std::source_location where = std::source_location::current());
/// The same where the second epoch was read before. The message gets the name of its file.
void requireSameEpoch(const Epoch& table, const Epoch& joined, const std::string& file,
                      std::source_location where = std::source_location::current());
/// The same for a table of a file, which is the first one unless the extension or the name tells.
void requireSameEpoch(const Epoch& table, const std::string& file,
                      const std::string& extension = "",
                      std::source_location where = std::source_location::current());

/// A time of one table as another counts it, which may begin at another date. This is for the
/// histories of calibration, whose rows hold for months: where one counts in UTC, it is a minute
/// off.
double convertTime(double time, const Epoch& from, const Epoch& to);
/// The same for a table of a file, which is the first one unless the name tells.
double convertTime(double time, const Epoch& from, const std::string& file,
                   const std::string& extension = "");

/// Whether TSTART to TSTOP of two tables meet. Where one lacks them, they may.
bool haveCommonTime(qorfits::FilePtr one, qorfits::FilePtr other);

/// Throws in the caller's name when the rows of a table have no time at all, as before qortime has
/// run. name is what the user calls the file.
void requireTimes(qorfits::FilePtr table, const std::string& name,
                  const std::string& column = "TIME",
                  std::source_location where = std::source_location::current());

/// The times of a table whose rows must come in their order.
class TimeOrder {
public:
    /// file begins the message, as in "Event file".
    explicit TimeOrder(std::string file, std::string column = "TIME")
        : file_(std::move(file)), column_(std::move(column)) {}
    /// Throws when a time is earlier than the one before. NaN isn't a time.
    void check(double time, const std::source_location& where = std::source_location::current()) {
        if (time < latest_) refuse(where);
        if (time > latest_) latest_ = time;
    }
    double latest() const { return latest_; }

private:
    [[noreturn]] void refuse(const std::source_location& where) const;

    std::string file_, column_;
    double latest_ = std::numeric_limits<double>::lowest();
};

/// As messages name them: "A", "A or B", "A, B, or C".
std::string alternatives(const std::vector<std::string>& names);

}  // namespace keywordcheck
