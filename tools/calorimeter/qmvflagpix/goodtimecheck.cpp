/*
 * Sorts the tables of a good-time file into one general list and one list per pixel, then flags
 * the events that lie outside them. checkGoodTimes loads all lists before the first event is
 * looked at. After that, flag looks an event up in its pixel's list and in the general one,
 * independently, so one event can get both flags. Events have to arrive in time order, and the
 * counts gathered on the way are what logCounts reports.
 */
#include "goodtimecheck.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <optional>

#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "missiontimes/goodtimes.h"
#include "qorgen.h"

using missiontimes::GoodTimes;
using qorlog::fail;
using qorlog::logInfo;

namespace qmvflagpix {
namespace {

struct GoodTimeLists {
    std::optional<GoodTimes> general;
    std::array<std::optional<GoodTimes>, qorqmv::pixelCount> pixels;

    /// Null for a pixel without a list.
    GoodTimes* listOf(int pixel) {
        // The range is tested first, so a number outside the array doesn't index it.
        const bool known = pixel >= 0 && pixel < qorqmv::pixelCount && pixels[pixel];
        return known ? &*pixels[pixel] : nullptr;
    }
};

/// The list that a table belongs to; null when it is for none of ours.
std::optional<GoodTimes>* findList(qorfits::FilePtr table, const std::string& file,
                                   GoodTimeLists& lists) {
    const std::string detector = qorfits::getKeyValStr(table, "DETNAM");
    if (detector == "PIXEL") return &lists.general;
    // On fewer than three characters substr(3, 2) would throw std::out_of_range; this failure
    // names the table instead.
    if (detector.size() < 3)
        fail("DETNAM of " + file + "[" + qorfits::getKeyValStr(table, "EXTNAME") +
             "] is too short for a detector: " + detector);
    // PIX07 gives 07, read with base 10 as pixel 7. ANTICO gives IC, which is no number, so that
    // table is passed over.
    const std::string number = detector.substr(3, 2);
    if (!qorgen::isNumber(number)) return nullptr;
    const long pixel = std::strtol(number.c_str(), nullptr, 10);
    return pixel >= 0 && pixel < qorqmv::pixelCount ? &lists.pixels[pixel] : nullptr;
}

GoodTimeLists loadLists(const std::string& name) {
    GoodTimeLists lists;
    const qorfits::OpenFile file(name);
    for (bool found = qorfits::firstHDU(file, qorfits::binaryTable); found;
         found = qorfits::nextHDU(file, qorfits::binaryTable)) {
        std::optional<GoodTimes>* list = findList(file, name, lists);
        // The first table fills the optional and later ones for the same owner aren't read. An
        // empty table fills it too, and then all events of that owner are outside.
        if (list && !*list) list->emplace(missiontimes::readIntervals(file));
    }
    if (!lists.general && std::ranges::none_of(lists.pixels, &std::optional<GoodTimes>::has_value))
        fail("GTI file, " + name + ", has no valid GTI extension");
    return lists;
}

class GoodTimeCheck : public EventCheck {
public:
    explicit GoodTimeCheck(GoodTimeLists lists) : lists_(std::move(lists)) {}

    void flag(EventRow& event) override {
        // Events that leave here aren't counted and keep both flags as they are.
        if (!event.isUsable() || event.markMissingPixel()) return;
        ++checked_;
        // Equal times pass; only a step back fails.
        if (event.time < previousTime_) fail("Event TIMEs are not sorted.");
        previousTime_ = event.time;
        // Without a list for the pixel its flag stays untouched rather than being cleared.
        if (GoodTimes* list = lists_.listOf(event.pixel)) {
            const bool outside = !list->locate(event.time).inside;
            qorqmv::set_status_pixel_gti(outside, event.status);
            outsidePixel_ += outside;
        }
        if (lists_.general) {
            const bool outside = !lists_.general->locate(event.time).inside;
            qorqmv::set_status_general_gti(outside, event.status);
            outsideGeneral_ += outside;
        }
    }

    void logCounts() const override {
        logInfo(2) << std::endl;
        logInfo(2) << "Flag gti statistics" << std::endl;
        logInfo(2) << "Number of events:               " << checked_ << std::endl;
        logInfo(2) << "Number of events outside general good time intervals:       "
                   << outsideGeneral_ << std::endl;
        logInfo(2) << "Number of event outside pixel good time intervals:          "
                   << outsidePixel_ << std::endl;
        logInfo(2) << std::endl;
    }

private:
    GoodTimeLists lists_;
    // Lets the first event pass whatever its time. min() would be the smallest positive double and
    // would reject a first event at or below 0.
    double previousTime_ = std::numeric_limits<double>::lowest();
    long long checked_ = 0, outsideGeneral_ = 0, outsidePixel_ = 0;
};

}  // namespace

std::unique_ptr<EventCheck> checkGoodTimes(const std::string& gtifile) {
    logInfo(2) << "Processing GTI" << std::endl;
    return std::make_unique<GoodTimeCheck>(loadLists(gtifile));
}

}  // namespace qmvflagpix
