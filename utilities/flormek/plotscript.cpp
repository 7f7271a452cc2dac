#include "plotscript.h"

#include <cstdio>
#include <memory>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "gtitable.h"
#include "libzwutils_2.7/inputfile.h"

namespace {

struct Table {
    std::vector<double> starts, stops;
    double first = 0, last = 0;  // the keywords TSTART and TSTOP
};

/// An empty extension is the one that the name selects, or GTI.
Table readTable(const std::string& name, const std::string& extension) {
    zwutils::InputFile file(name);
    if (file.status) return {};
    if (extension.empty())
        flormek::moveToIntervals(file.handle, &file.status);
    else
        fits_movnam_hdu(file.handle, BINARY_TBL, const_cast<char*>(extension.c_str()), 0,
                        &file.status);
    return {fitscalls::readColumn<double>(file.handle, "START", 0, &file.status),
            fitscalls::readColumn<double>(file.handle, "STOP", 0, &file.status),
            fitscalls::readKey<double>(file.handle, "TSTART").value_or(0),
            fitscalls::readKey<double>(file.handle, "TSTOP").value_or(0)};
}

void drawArrows(std::FILE* script, const Table& table, int height, const char* colour) {
    std::fputc('\n', script);
    for (std::size_t i = 0; i < table.starts.size(); ++i)
        std::fprintf(script, "set arrow from %f,%d to %f,%d as 1 lt rgb \"%s\"\n", table.starts[i],
                     height, table.stops[i], height, colour);
}

}  // namespace

void flormek::writePlotScript(const InversionParams& par) {
    const Table input = readTable(par.infile, ""), output = readTable(par.outfile, par.outext);
    std::remove("vis.gnu");
    std::remove("vis.ps");
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> script(std::fopen("vis.gnu", "w"),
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
    std::fputs("\nplot NaN notitle\n", script.get());
    std::puts("\nVisualization script written to vis.gnu.");
    std::puts("Execute \"gnuplot vis.gnu\" to create a plot file of the GTI inversion, vis.ps");
}
