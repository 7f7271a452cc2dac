/*
 * Draws the input's intervals above those of the output by writing gnuplot commands as text. Both
 * tables are read back from their FITS files, so the output must be finished before the call. Only
 * then do the old plot files go and the new script gets written, its time axis taken from the
 * input alone.
 */
#include "plotscript.h"

#include <cmath>
#include <cstdio>
#include <memory>
#include <vector>

#include "fitscalls/times.h"
#include "gtitable.h"
#include "libzwutils_2.7/inputfile.h"

namespace {

struct Table {
    std::vector<intervals::Interval> rows;
    double first = 0, last = 0;  // the keywords TSTART and TSTOP, s
};

/// An empty extension is the one that the name selects, or that of good times.
Table readTable(const std::string& name, const std::string& extension) {
    zwutils::InputFile file(name);
    if (extension.empty())
        fitscalls::selectGoodTimes(file.handle, &file.status);
    else
        fitscalls::moveToTable(file.handle, extension, &file.status);
    // A table that can't be reached counts as empty with both times 0, so the script is still
    // written, just without its arrows.
    if (file.status) return {};
    // The factor turns the header's own unit into seconds: with days, a TSTART of 0.5 becomes
    // 43200.
    const auto readTime = [&](const char* keyword) {
        return fitscalls::readKey<double>(file.handle, keyword).value_or(0) *
               flormek::keywordUnit(file.handle);
    };
    return {fitscalls::readIntervals(file.handle, &file.status), readTime("TSTART"),
            readTime("TSTOP")};
}

// printf would write NaN as a word where the script needs a number.
double orZero(double time) { return std::isnan(time) ? 0 : time; }

void drawArrows(std::FILE* script, const Table& table, int height, const char* colour) {
    std::fputc('\n', script);
    for (const auto& [start, stop] : table.rows)
        std::fprintf(script, "set arrow from %f,%d to %f,%d as 1 lt rgb \"%s\"\n", orZero(start),
                     height, orZero(stop), height, colour);
}

}  // namespace

void flormek::writePlotScript(const InversionParams& par) {
    const Table input = readTable(par.infile, ""), output = readTable(par.outfile, par.outext);
    std::remove("vis.gnu");
    std::remove("vis.ps");
    // Mode x refuses a file that exists, which is why the old script is removed first. If that
    // didn't work, the open fails and the old file stays as it is.
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> script(std::fopen("vis.gnu", "wx"),
                                                                 &std::fclose);
    if (!script) {
        std::puts("The visualization script vis.gnu could not be written.");
        return;
    }
    std::fputs("set output \"vis.ps\"\n", script.get());
    std::fprintf(script.get(), "set xrange[%f:%f]\n", input.first, input.last);
    std::fputs(
        "set yrange[-10:10]\n"
        "set xlabel 'Time (s)'\n"
        "set style arrow 1 nohead\n"
        "set terminal postscript landscape\n"
        "set title 'GTI Inversion'\n"
        "set label \"Red: Input GTI\" at graph 0.2, graph 0.7 tc rgb \"red\"\n"
        "set label \"Blue: GTI Inversion\" at graph 0.2, graph 0.4 tc rgb \"blue\"\n",
        script.get());
    drawArrows(script.get(), input, 2, "red");
    drawArrows(script.get(), output, 1, "blue");
    // gnuplot shows arrows and labels only once something is plotted, and NaN plots no points.
    std::fputs("\nplot NaN notitle\n", script.get());
    std::puts("\nVisualization script written to vis.gnu.");
    std::puts("Execute \"gnuplot vis.gnu\" to create a plot file of the GTI inversion, vis.ps");
}
