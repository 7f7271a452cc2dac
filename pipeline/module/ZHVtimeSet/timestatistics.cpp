/*
 * Keeps for each pixel its latest two times, a count of backward steps and a count per quality
 * code, and turns the counts into lines of text. addTime and addQuality are fed event by event;
 * the two table methods change nothing. Numbers index the arrays without a test, so callers must
 * pass pixels from 0 to 31 and codes from 0 to 9.
 */
#include "timestatistics.h"

#include "counttable/counttable.h"
#include "modulework/modulework.h"

using modulework::formatted;
using zhvtimes::TimeStatistics;

const double* TimeStatistics::addTime(int number, double time) {
    Pixel& pixel = pixels_[number];
    pixel.timeBefore = pixel.time;
    pixel.time = time;
    // The first event has no predecessor to compare with, so it only moves the count from -1 to 0.
    if (pixel.inversions < 0) {
        pixel.inversions = 0;
        return nullptr;
    }
    // Equal times are no inversion. After 5, a time of 3 counts as one and returns a pointer to
    // the 5.
    if (pixel.timeBefore <= time) return nullptr;
    ++pixel.inversions;
    return &pixel.timeBefore;
}

void TimeStatistics::addQuality(int pixel, int quality) { ++pixels_[pixel].qualities[quality]; }

std::vector<std::string> TimeStatistics::inversions() const {
    std::vector<counttable::Count> counts;
    // A pixel without events is handed on with its -1, which keeps it apart from one without
    // inversions.
    for (int pixel = 0; pixel < pixels; ++pixel)
        counts.push_back({pixel, pixels_[pixel].inversions});
    std::vector<std::string> lines = counttable::tableOf("PIXEL", counts);
    lines.insert(lines.begin(), "                     TIME IVERSION STATISTICS");
    return lines;
}

std::vector<std::string> TimeStatistics::qualities() const {
    constexpr int width = 69;
    std::vector<std::string> lines{
        "                     TIME QUALITY STATISTICS", counttable::rule('=', width),
        "   PIXEL      0      1      2      3      4      5    6    7    8    9",
        counttable::rule('-', width)};
    for (int pixel = 0; pixel < pixels; ++pixel) {
        const auto& count = pixels_[pixel].qualities;
        lines.push_back(formatted("   %3d%9d%7d%7d%7d%7d%7d%5d%5d%5d%5d", pixel, count[0], count[1],
                                  count[2], count[3], count[4], count[5], count[6], count[7],
                                  count[8], count[9]));
    }
    lines.push_back(counttable::rule('-', width));
    return lines;
}
