#pragma once

#include <optional>
#include <span>
#include <string>

#include "eventkeywords.h"
#include "libzwutils_2.7/outputfile.h"
#include "pileup.h"

namespace tarnelc {

/// The simulated event list: a table EVENTS, and GTI for the whole exposure. Throws Failures.
class EventFile {
public:
    /// A name without ".fits" gets it. Where an old file may not be replaced, or none can be
    /// created there, the list becomes sim_output.fits or sim_output01.fits and so on.
    EventFile(const std::string& outfile, bool clobber, const EventKeywords& keywords,
              const s_mdb& mdb, const ChannelLimits& channels, bool debug);

    const std::string& name() const { return file_->name(); }
    /// In the order of time.
    void append(std::span<const Event> events);
    /// Completes the file, for its place at the end of the run.
    void finish();

private:
    void create(const std::string& outfile, bool clobber);
    bool createAt(const std::string& name, bool mayReplace);
    void appendBlock(std::span<const Event> events);
    void write_gti();
    void write_checksums();
    void check(const char* step);

    const EventKeywords keywords_;
    std::optional<zwutils::OutputFile> file_;
    int status_ = 0;
    long rows_ = 0;
};

/// The name that the list gets; empty for a blank one.
std::string eventFileName(const std::string& outfile);

}  // namespace tarnelc
