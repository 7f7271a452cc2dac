/*
 * Sorts the good events of each pixel into groups in a single pass over time. A primary closes the
 * open group of its pixel and starts the next; a secondary joins the open group or becomes an
 * orphan. The rows of a group are written only when it closes, since each carries the sequence of
 * the whole group, so finish() has to come after the last add().
 */
#include "groupfinder.h"

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace {

// Nine digits of at most 5 still fit an int; ten might not.
constexpr size_t mostDigits = 9;
constexpr int manyMembers = 999;

}  // namespace

void qmvsecid::GroupFinder::add(long long row, double time, int pixel, int grade) {
    if (grade == qorqmv::midSecondary || grade == qorqmv::lowSecondary)
        addSecondary(row, time, grade, pixels_[pixel]);
    else
        addPrimary(row, time, grade, pixels_[pixel]);
}

void qmvsecid::GroupFinder::addPrimary(long long row, double time, int grade, Pixel& pixel) {
    ++primaries_;
    if (!pixel.members.empty() && time - pixel.lastTime < primaryTime_)
        logInfo(2) << " *** Primary event within dtprimary of previous event; row: " << row << '\n';
    close(pixel);
    // Orphans at rows 4 and 7 before a first primary at row 9 were written with group 0, and now
    // both get -4.
    if (!pixel.early.empty()) pixel.latestGroup = pixel.early.front();
    for (const long long early : pixel.early) write_(early, -pixel.latestGroup, 0);
    pixel.early.clear();
    if (grade == qorqmv::highPrimary) {
        pixel.latestGroup = row;
        // Leaves no group open, so a secondary right behind this event becomes an orphan with the
        // group -row.
        write_(row, row, 1);
    } else {
        pixel.members = {row};
        pixel.sequence = grade + 1;
        pixel.lastTime = time;
    }
}

void qmvsecid::GroupFinder::addSecondary(long long row, double time, int grade, Pixel& pixel) {
    // The window runs from the latest member, not from the primary.
    if (!pixel.members.empty() && time - pixel.lastTime < window_) {
        ++assigned_;
        pixel.members.push_back(row);
        const bool fits = pixel.members.size() <= mostDigits;
        // A primary of grade 1 with two secondaries of grade 2 goes from 2 to 23 to 233.
        pixel.sequence = fits ? pixel.sequence * 10 + grade + 1 : manyMembers;
        pixel.lastTime = time;
        return;
    }
    ++orphans_;
    // An orphan ends the open group, so nothing later can join it.
    close(pixel);
    // Written at once even before the first group: a pixel without primaries would otherwise be
    // written at the end, all through the file.
    write_(row, -pixel.latestGroup, 0);
    if (pixel.latestGroup == 0) pixel.early.push_back(row);
}

void qmvsecid::GroupFinder::close(Pixel& pixel) {
    if (pixel.members.empty()) return;
    pixel.latestGroup = pixel.members.front();
    for (const long long row : pixel.members) write_(row, pixel.latestGroup, pixel.sequence);
    pixel.members.clear();
}

void qmvsecid::GroupFinder::finish() {
    for (Pixel& pixel : pixels_) close(pixel);
}

void qmvsecid::GroupFinder::logCounts() const {
    const auto line = [](const char* label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    line("  Number of primaries:                         ", primaries_);
    line("  Number of secondaries:                       ", assigned_ + orphans_);
    line("  Number of assigned secondaries:              ", assigned_);
    line("  Number of orphan secondaries:                ", orphans_);
}
