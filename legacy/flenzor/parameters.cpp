/*
 * Reads the parameters of the program and turns some of them into what the search can use. getPar
 * asks for all of them and fails only at the end, so that one run shows the user each name that is
 * wrong. checkSearchParameters then rules out cell sizes and thresholds that don't fit together,
 * and parseGrades turns the text for the grades into one flag per grade.
 */
#include "parameters.h"

#include <fitsio.h>

#include <stdexcept>

#include "libvuq_2.9/parameterqueries.h"
#include "qorlog.h"
#include "text/text.h"

namespace flenzor {
namespace {

constexpr std::size_t longestFileName = 1024, longestText = 74;

/// Reports each that couldn't be read.
void requireAll(const vuq::ParameterQueries& files, const vuq::ParameterQueries& others) {
    // Both lists are complete before anything is thrown. A failure among the files is worded
    // differently from one among the other parameters.
    const std::vector<std::string> failedFiles = files.failedNames(),
                                   failedOthers = others.failedNames();
    for (const std::string& name : failedFiles)
        qorlog_err("getPar", "Failed to get %s\n", name.c_str());
    for (const std::string& name : failedOthers)
        qorlog_err("getPar", "Failed to get parameter %s\n", name.c_str());
    if (!failedFiles.empty() || !failedOthers.empty())
        throw std::runtime_error("One or more parameters can't be read.");
}

}  // namespace

FlickParams getPar() {
    // Two groups because file names may be much longer than the other texts.
    vuq::ParameterQueries files(longestFileName), ask(longestText);
    FlickParams par;
    par.infile = files.text("infile");
    par.outfile = files.text("outfile");
    par.timecol = ask.text("timecol");
    par.chipcol = ask.text("chipcol");
    par.xcol = ask.text("xcol");
    par.ycol = ask.text("ycol");
    par.chancol = ask.text("chancol");
    par.gradecol = ask.text("gradecol");
    par.grade = ask.text("grade");
    par.n_division = ask.whole("n_division");
    par.cleanimg = ask.flag("cleanimg");
    par.cellsize = ask.whole("cellsize");
    par.impfac = ask.whole("impfac");
    par.logprob1 = ask.number("logprob1");
    par.logprob2 = ask.number("logprob2");
    par.iterate = ask.flag("iterate");
    par.flagedge = ask.flag("flagedge");
    par.bthresh = ask.whole("bthresh");
    par.duration = ask.flag("duration");
    par.sigma = ask.number("sigma");
    par.firstchip = ask.text("firstchip");
    par.lastchip = ask.text("lastchip");
    par.xmin = ask.text("xmin");
    par.xmax = ask.text("xmax");
    par.ymin = ask.text("ymin");
    par.ymax = ask.text("ymax");
    par.chanmin = ask.text("chanmin");
    par.chanmax = ask.text("chanmax");
    requireAll(files, ask);
    return par;
}

void checkSearchParameters(const FlickParams& par) {
    qorlog_info(3, "initialize", "Checking for sensible arguments\n");
    // A cellsize of 0 stands for the simple cutoff, which needs a threshold of at least 1.
    // Otherwise the size must be odd, so that a cell has a middle pixel: 3 and 5 pass, 1 and 4
    // don't, and bthresh isn't looked at.
    const bool isGood =
        par.cellsize == 0 ? par.bthresh >= 1 : par.cellsize >= 3 && par.cellsize % 2 == 1;
    if (!isGood) throw std::runtime_error("Bad clean parameter input value(s)");
    qorlog_info(3, "initialize", "...Passed.\n");
}

GradeSelection parseGrades(const std::string& text) {
    GradeSelection selected{};
    if (text::isEqualNoCase(text, "ALL")) {
        qorlog_info(qorlog_get_chatter(), "initialize", "Including all grades\n");
        selected.fill(true);
        return selected;
    }
    // CFITSIO's lists count from 1, so that grade 0 is taken off the front.
    std::string list = text;
    // A leading '-' is a range open at the front, which takes in grade 0 too. This must be set
    // before the 0 is cut off below.
    selected[0] = list.starts_with('-') || list.starts_with('0');
    if (list == "0") return selected;
    // "0,2-4" becomes "2-4", and "0-3" becomes "-3", which CFITSIO reads as 1 to 3.
    if (list.starts_with('0')) list.erase(0, list.starts_with("0,") ? 2 : 1);

    // Used both as the end of an open range and as the room in the arrays.
    constexpr int mostRanges = 26;
    long first[mostRanges], last[mostRanges];
    int ranges = 0, status = 0;
    if (fits_parse_range(list.data(), mostRanges, mostRanges, &ranges, first, last, &status))
        throw std::runtime_error("Invalid range in grades");
    // "6-" runs to 26, one past the last flag, so the test keeps the write inside the array;
    // higher grades are dropped.
    for (int range = 0; range < ranges; ++range)
        for (long grade = first[range]; grade <= last[range]; ++grade)
            if (grade < static_cast<long>(selected.size())) selected[grade] = true;
    return selected;
}

}  // namespace flenzor
