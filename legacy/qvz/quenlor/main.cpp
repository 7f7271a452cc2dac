/// Merges concurrent science arrays, each of a band of channels, into one with the sums of their
/// counts.

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <string>

#include "descriptor.h"
#include "fitscalls/times.h"
#include "libqvz_6.19/events.h"
#include "libzwutils_2.7/zwutils.h"
#include "mergedfile.h"
#include "parameters.h"

using namespace quenlor;

namespace {

using Arrays = std::vector<std::unique_ptr<ScienceArray>>;

// The merge adds the inputs' counts element by element into one list, so their lengths must agree.
// As floats, 0.1 and 0.100000001490116 are equal.
void requireSameBins(const Arrays& arrays) {
    // Some headers have TIMEDEL with the digits of a float.
    const auto stepOf = [](const auto& array) { return static_cast<float>(array->timeStep); };
    for (const auto& array : arrays)
        if (array->elementCount != arrays[0]->elementCount || stepOf(array) != stepOf(arrays[0]))
            throw Failure("The arrays of " + arrays[0]->name + " and " + array->name +
                          " differ in their length or TIMEDEL");
}

// Rows are matched by their bare times, so equal numbers must mean the same moment.
void requireSameEpoch(const Arrays& arrays) {
    for (const auto& array : arrays)
        if (!fitscalls::isSameEpoch(fitscalls::readEpoch(arrays[0]->file()),
                                    fitscalls::readEpoch(array->file())))
            throw Failure("The times of " + arrays[0]->name + " and " + array->name +
                          " count from different dates (MJDREF, TIMEZERO)");
}

std::string joinedModes(const std::vector<const ScienceArray*>& arrays) {
    constexpr std::size_t longest = 254;
    std::string modes;
    for (const ScienceArray* array : arrays) modes += (modes.empty() ? "" : ",") + array->dataMode;
    if (modes.size() > longest)
        throw Failure("The DATAMODE of all inputs together has more than 254 characters");
    return modes;
}

std::string joinedDescriptor(const std::vector<const ScienceArray*>& arrays) {
    const ScienceArray& last = *arrays.back();
    std::vector<std::string> descriptors;
    for (const ScienceArray* array : arrays) descriptors.push_back(array->descriptor);
    // mergedDescriptor then throws for want of channels in the second, so at least two inputs are
    // needed.
    if (arrays.size() == 1) descriptors.emplace_back();  // which the one can't be merged with
    return mergedDescriptor(
        descriptors, static_cast<float>(last.timeStep) / static_cast<float>(last.elementCount),
        last.elementCount);
}

// The result points into arrays, which must outlive it.
Merged describe(const Arrays& arrays) {
    Merged merged;
    for (const auto& array : arrays) merged.arrays.push_back(array.get());
    // Taken before the sort, since it means the order in which the inputs were given.
    merged.lastGiven = merged.arrays.back();
    merged.startsLast = *std::ranges::max_element(merged.arrays, {}, &ScienceArray::startTime);
    merged.stopsFirst = *std::ranges::min_element(merged.arrays, {}, &ScienceArray::stopTime);
    // This comes before the two joined texts, which follow the new order, as do the counts for
    // each input in the output. Inputs of the same mode keep their given order.
    std::ranges::stable_sort(merged.arrays, {}, &ScienceArray::dataMode);
    merged.dataMode = joinedModes(merged.arrays);
    merged.descriptor = joinedDescriptor(merged.arrays);
    return merged;
}

/// Finds the rows that count. Stops at two of an input that share a step, and tells of them.
std::optional<std::string> takeRows(const Arrays& arrays, const Window& common,
                                    const Steps& steps) {
    for (const auto& array : arrays) {
        // An early return leaves the rows of later inputs as they were, so findRows has to try
        // other steps or give up.
        array->rows = rowsInside(array->times(), common, steps);
        if (const auto twins = findTwins(array->times(), array->rows, steps))
            return array->name + ": " + *twins;
    }
    return std::nullopt;
}

/// Rows belong together that are of the same second or, where an input has several in one, of the
/// same TIMEDEL.
Steps findRows(const Arrays& arrays, const Window& common) {
    constexpr double latest = 1e12, shortest = 1e-6;
    // The negation also refuses NaN.
    if (!(std::abs(common.first) < latest && std::abs(common.last) < latest))
        throw Failure("The inputs have no usable TSTART and TSTOP");
    Steps steps;
    auto twins = takeRows(arrays, common, steps);
    const double timeStep = arrays.back()->timeStep;
    // Steps of one second are too long for a TIMEDEL of 0.5: times 100.0 and 100.5 both give step
    // 100. With steps of 0.5 they give 200 and 201. The lower bound keeps 0 and negative lengths
    // out of the division in Steps::at.
    if (twins && timeStep > shortest && timeStep < steps.length) {
        steps.length = timeStep;
        twins = takeRows(arrays, common, steps);
    }
    if (twins) throw Failure(*twins);
    // The output has the times of the input with the fewest rows, so one without rows would leave
    // it empty.
    for (const auto& array : arrays)
        if (array->rows.empty())
            throw Failure(array->name + " has no rows in the time that all inputs cover");
    return steps;
}

void merge_arrays() {
    Arrays arrays;
    for (const std::string& name : read_infile(read_num_file()))
        arrays.push_back(std::make_unique<ScienceArray>(name));
    requireSameBins(arrays);
    requireSameEpoch(arrays);
    Merged merged = describe(arrays);
    // Needs the window from describe, and fills the rows of the inputs, which writeMerged goes by.
    merged.steps = findRows(arrays, merged.common());
    // The output is only created in writeMerged, so inputs that don't fit together end the program
    // before that.
    const std::string output = read_outfile();
    zovtaq_clobpar = read_clobber();
    writeMerged(output, merged);
}

}  // namespace

int main(int argc, char** argv) {
    QVZ_Fcecho("quenlor v2.0");
    return taskrun::run(argc, argv, "quenlor", 0, merge_arrays);
}
