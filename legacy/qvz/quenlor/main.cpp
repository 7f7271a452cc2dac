/// Merges concurrent science arrays, each of a band of channels, into one with the sums of their
/// counts.

#include <algorithm>
#include <cmath>
#include <memory>

#include "descriptor.h"
#include "fitscalls/fitscalls.h"
#include "libqvz_6.19/events.h"
#include "libzwutils_2.7/zwutils.h"
#include "mergedfile.h"
#include "parameters.h"

using namespace quenlor;

namespace {

using Arrays = std::vector<std::unique_ptr<ScienceArray>>;

void requireSameBins(const Arrays& arrays) {
    for (const auto& array : arrays)
        if (array->elementCount != arrays[0]->elementCount ||
            array->timeStep != arrays[0]->timeStep)
            throw Failure("The arrays of " + arrays[0]->name + " and " + array->name +
                          " differ in their length or TIMEDEL");
}

void requireSameEpoch(const Arrays& arrays) {
    for (const auto& array : arrays)
        if (!fitscalls::haveSameEpoch(arrays[0]->file(), array->file()))
            throw Failure("The times of " + arrays[0]->name + " and " + array->name +
                          " count from different dates (MJDREF, TIMEZERO)");
}

/// What all arrays cover.
Window findWindow(const Arrays& arrays) {
    double first = -HUGE_VAL, last = HUGE_VAL;
    for (const auto& array : arrays) {
        first = std::max(first, array->startTime);
        last = std::min(last, array->stopTime);
    }
    constexpr double latest = 1e15;
    if (!(std::abs(first) < latest && std::abs(last) < latest))
        throw Failure("The inputs have no usable TSTART and TSTOP");
    return {static_cast<long long>(first), static_cast<long long>(last)};
}

std::string joinedModes(const std::vector<const ScienceArray*>& arrays) {
    constexpr std::size_t longest = 254;
    std::string modes;
    for (const ScienceArray* array : arrays) modes += (modes.empty() ? "" : ",") + array->dataMode;
    if (modes.size() > longest)
        throw Failure("The DATAMODE of all inputs together has more than 254 characters");
    return modes;
}

Merged describe(const Arrays& arrays) {
    Merged merged{{}, arrays.front().get(), arrays.back().get(), "", ""};
    for (const auto& array : arrays) merged.arrays.push_back(array.get());
    std::ranges::stable_sort(merged.arrays, {}, &ScienceArray::dataMode);
    merged.dataMode = joinedModes(merged.arrays);
    const ScienceArray &lowest = *merged.arrays.front(), &highest = *merged.arrays.back();
    merged.descriptor = mergedDescriptor(
        lowest.descriptor, arrays.size() > 1 ? highest.descriptor : "",
        highest.timeStep / static_cast<float>(highest.elementCount), highest.elementCount);
    return merged;
}

void merge_arrays() {
    Arrays arrays;
    for (const std::string& name : read_infile(read_num_file()))
        arrays.push_back(std::make_unique<ScienceArray>(name));
    requireSameBins(arrays);
    requireSameEpoch(arrays);
    const Merged merged = describe(arrays);
    const Window window = findWindow(arrays);
    for (const auto& array : arrays) {
        array->findRows(window);
        if (array->rows().empty())
            throw Failure(array->name + " has no rows in the time that all inputs cover");
    }
    const std::string output = read_outfile();
    zovtaq_clobpar = read_clobber();
    writeMerged(output, merged);
}

}  // namespace

int main(int argc, char** argv) {
    QVZ_Fcecho("quenlor v2.0");
    return taskrun::run(argc, argv, "quenlor", 0, merge_arrays);
}
