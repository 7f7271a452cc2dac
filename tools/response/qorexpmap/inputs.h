/// The tables that tell when the instrument observed, and where it pointed.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "attitude.h"
#include "instruments.h"
#include "keywordvalues.h"
#include "parameters.h"
#include "pixels.h"
#include "qorfits.h"

namespace qorexpmap {

/// In order and without overlaps. For the calorimeter, par gets the filter in use too.
std::vector<Interval> readGoodTimes(Params& par, const Instrument& instrument,
                                    KeywordValues& values);

/// The housekeeping table, which stays open between the passes over it.
class AttitudeTable {
public:
    void open(const Params& par, const Instrument& instrument, KeywordValues& values);
    qorfits::FilePtr& file() { return file_; }

    /// Calls action(row) for every row without a null until it returns false. Returns whether it
    /// never did. Throws where times run backwards.
    template <typename Action>
    bool forEachRow(const Action& action) {
        qorfits::Router columns(file_);
        connect(columns);
        double previous = -std::numeric_limits<double>::infinity();
        for (qorfits::firstRow(file_); qorfits::readOK(file_); qorfits::nextRow(file_)) {
            qorfits::readRow(file_);
            if (!isComplete()) continue;
            if (row_.m_time < previous) failBackwards();
            previous = row_.m_time;
            if (!action(row_)) return false;
        }
        return true;
    }

private:
    void connect(qorfits::Router& columns);
    bool isComplete() const;
    [[noreturn]] void failBackwards() const;

    qorfits::FilePtr file_ = nullptr;
    const Instrument* instrument_ = nullptr;
    EHKrow row_;
};

/// The times when single pixels were off; rows without valid times are left out with a warning.
/// They must count from the epoch.
std::vector<PixelTime> readPixelTimes(const Params& par, const Instrument& instrument,
                                      const keywordcheck::Epoch& epoch);

/// Fails where the bad-pixel image, if there is one, isn't an image.
void checkBadPixelImage(const Params& par, const Instrument& instrument);

/// Opens the image that tells the pixels' states, and reads it. The file stays open.
FlagImage readFlags(const Params& par, const std::string& instmap_file,
                    const Instrument& instrument, qorfits::FilePtr& file);

}  // namespace qorexpmap
