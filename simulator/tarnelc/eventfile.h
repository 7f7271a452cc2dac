#pragma once

#include <fitsio.h>

#include <memory>
#include <span>
#include <string>

#include "libzwutils_2.7/outputs.h"
#include "parameters.h"
#include "pileup.h"

namespace tarnelc {

struct ChannelLimits {
    long first, last;
};

/// The simulated event list: a table EVENTS, and GTI from the first event to the last. Throws
/// Failures.
class EventFile {
public:
    /// A name without ".fits" gets it. Where an old file may not be replaced, or none can be
    /// created there, the list becomes sim_output.fits or sim_output01.fits and so on.
    EventFile(const std::string& outfile, bool clobber, const std::string& version,
              const s_obs& observation, const s_mdb& mdb, const ChannelLimits& channels,
              bool debug);
    ~EventFile();
    EventFile(const EventFile&) = delete;
    EventFile& operator=(const EventFile&) = delete;

    const std::string& name() const { return name_; }
    /// In the order of time.
    void append(std::span<const Event> events);
    /// Completes the file and gives it its place.
    void finish();

private:
    void create(const std::string& outfile, bool clobber);
    bool createAt(const std::string& name);
    void writePrimary();
    void insertEvents(const s_mdb& mdb, const ChannelLimits& channels);
    void write_gti();
    void write_checksums();
    void check(const char* step);

    struct Dates {
        std::string start, end;
        long mjdDay;
        float mjdFraction;
    };

    const s_obs observation_;
    const std::string origin_;
    const Dates dates_;
    std::string name_;
    std::unique_ptr<zwutils::OutputDraft> draft_;
    fitsfile* file_ = nullptr;
    int status_ = 0;
    long rows_ = 0;
    double firstTime_ = 0, lastTime_ = 0;

    static Dates datesOf(double exposure);
};

/// The name that the list gets; empty for a blank one.
std::string eventFileName(const std::string& outfile);

}  // namespace tarnelc
