/*
 * Draws a page of event counts, with a unit box for each pixel in use and a summary of their sum.
 * The boxes' lines come first, then the texts of the pixels, whose counts are added up on the way,
 * and at last the summary. Text size and colour are state of the plot package that passes from one
 * step to the next.
 */
#include "countpage.h"

#include <cpgplot.h>

#include <vector>

#include "drawing.h"
#include "messages.h"

using quicklook::BoxPlace;
using quicklook::GradeCounts;
using quicklook::written;

namespace {

// An empty whole gives 0 instead of a division by zero.
double percentOf(int part, int whole) { return whole > 0 ? 100.0 * part / whole : 0; }

void writeCount(float x, float y, const char* label, float valueX, const char* format, int count,
                int total) {
    cpgtext(x, y, label);
    cpgtext(valueX, y, written(format, {count, " (", percentOf(count, total), "%)"}).c_str());
}

// Offsets are in box units from the lower left corner, so pixel 0, at (5, 3), has its total at
// height 3.84. Size 0.5 and the foreground colour stay set at the end, and the summary is written
// with them.
void drawPixel(int pixel, const GradeCounts& counts) {
    const char* const format = "(i7,a,f5.1,a)";
    const auto [boxX, boxY] = quicklook::boxPlaces()[pixel];
    const float x = boxX + 0.02F, valueX = boxX + 0.26F, y = boxY;
    cpgsch(0.8F);
    cpgsci(2);
    cpgtext(x, y + 0.02F, written("(a,i2)", {"Pixel ", pixel}).c_str());
    cpgsci(4);
    cpgtext(x, y + 0.84F, "Total:");
    cpgtext(valueX, y + 0.84F, written("(i8)", {counts.total}).c_str());
    cpgsch(0.5F);
    cpgsci(quicklook::foreground);
    const int total = counts.total;
    writeCount(x, y + 0.7F, "H-res:", valueX, format, counts.high(), total);
    // Primaries are what remains without the secondaries: of 10 medium events with 3 secondary
    // ones, 7 are shown here.
    writeCount(x, y + 0.57F, "M-pri:", valueX, format, counts.medium - counts.mediumSecondary,
               total);
    writeCount(x, y + 0.44F, "M-sec:", valueX, format, counts.mediumSecondary, total);
    writeCount(x, y + 0.31F, "L-pri:", valueX, format, counts.low - counts.lowSecondary, total);
    writeCount(x, y + 0.18F, "L-sec:", valueX, format, counts.lowSecondary, total);
}

void drawSummary(const GradeCounts& all) {
    const char* const format = "(i9,a,f5.1,a)";
    // The summary stands in the gap that the outline leaves at x from 4 to 6 and y from 4 to 5,
    // where no pixel has its box.
    const float x = 4.2F, valueX = x + 0.75F;
    cpgtext(x, 4.8F, "Total events:");
    cpgtext(valueX, 4.8F, written("(i9)", {all.total}).c_str());
    writeCount(x, 4.67F, "High-res events:", valueX, format, all.high(), all.total);
    writeCount(x, 4.54F, "Mid-primary:", valueX, format, all.medium - all.mediumSecondary,
               all.total);
    writeCount(x, 4.41F, "Mid-secondary: ", valueX, format, all.mediumSecondary, all.total);
    writeCount(x, 4.28F, "Low-primary:", valueX, format, all.low - all.lowSecondary, all.total);
    writeCount(x, 4.15F, "Low-secondary:", valueX, format, all.lowSecondary, all.total);
}

void drawSegment(const BoxPlace& from, const BoxPlace& to) {
    quicklook::drawPath({from.x, to.x}, {from.y, to.y});
}

}  // namespace

const std::array<BoxPlace, quicklook::pixels>& quicklook::boxPlaces() {
    // The pixel's number is the index, so the order matters; the empty entries keep later pixels
    // in step.
    static const std::array<BoxPlace, pixels> places{
        {{5, 3}, {4, 3}, {},     {},     {4, 5}, {3, 4}, {3, 5}, {3, 3}, {2, 3}, {0, 3}, {1, 3},
         {0, 4}, {1, 4}, {1, 5}, {2, 4}, {2, 5}, {0, 2}, {1, 2}, {0, 1}, {1, 1}, {1, 0}, {2, 1},
         {2, 0}, {2, 2}, {3, 2}, {5, 2}, {4, 2}, {5, 1}, {4, 1}, {4, 0}, {3, 1}, {3, 0}}};
    return places;
}

void quicklook::drawBoxes() {
    // The path is left open: its last stretch, from (1, 1) to (0, 1), is part of the first line
    // below.
    const std::vector<BoxPlace> outline{{0, 1}, {0, 5}, {1, 5}, {1, 6}, {5, 6}, {5, 5}, {4, 5},
                                        {4, 4}, {6, 4}, {6, 1}, {5, 1}, {5, 0}, {1, 0}, {1, 1}};
    for (std::size_t i = 1; i < outline.size(); ++i) drawSegment(outline[i - 1], outline[i]);
    const struct {
        BoxPlace from, to;
    } lines[] = {{{0, 1}, {5, 1}}, {{0, 2}, {6, 2}}, {{0, 3}, {6, 3}}, {{0, 4}, {6, 4}},
                 {{1, 1}, {1, 5}}, {{2, 0}, {2, 6}}, {{3, 0}, {3, 6}}, {{1, 5}, {4, 5}},
                 {{4, 0}, {4, 6}}, {{5, 1}, {5, 4}}};
    for (const auto& [from, to] : lines) drawSegment(from, to);
}

void quicklook::drawCounts(const std::array<GradeCounts, pixels>& counts) {
    cpgpage();
    cpgsvp(0.1F, 0.89F, 0.05F, 0.92F);
    cpgswin(0, 6, 0, 6);
    drawBoxes();
    GradeCounts all;
    for (int pixel = 0; pixel < pixels; ++pixel) {
        // Without this, pixels that have no box would be written over each other at (0, 0) and
        // enter the sum.
        if (!isInUse(pixel)) continue;
        drawPixel(pixel, counts[pixel]);
        all += counts[pixel];
    }
    drawSummary(all);
    cpgsch(1);
}
