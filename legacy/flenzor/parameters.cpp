#include "parameters.h"

#include <fitsio.h>

#include <stdexcept>

#include "libvuq_2.9/parameterqueries.h"
#include "qorlog.h"
#include "text/text.h"

namespace flenzor {
namespace {

constexpr std::size_t longestFileName = 1024, longestText = 74;

void requireAll(const vuq::ParameterQueries& ask) {
    const std::vector<std::string> failed = ask.failedNames();
    for (const std::string& name : failed) {
        const bool isFile = name == "infile" || name == "outfile";
        qorlog_err("getPar", "Failed to get %s%s\n", isFile ? "" : "parameter ", name.c_str());
    }
    if (!failed.empty()) throw std::runtime_error("One or more parameters can't be read.");
}

/// Reads texts, and refuses those that are too long.
class TextQueries {
public:
    explicit TextQueries(vuq::ParameterQueries& ask) : ask_(ask) {}
    std::string operator()(const std::string& name, std::size_t longest = longestText) {
        std::string value = ask_.text(name);
        if (value.size() > longest)
            tooLong_ += "\nParameter " + name + " has more than " + std::to_string(longest) +
                        " characters.";
        return value;
    }
    void requireAll() const {
        if (!tooLong_.empty()) throw std::runtime_error(tooLong_.substr(1));
    }

private:
    vuq::ParameterQueries& ask_;
    std::string tooLong_;
};

}  // namespace

FlickParams getPar() {
    vuq::ParameterQueries ask;
    TextQueries text(ask);
    FlickParams par;
    par.infile = text("infile", longestFileName);
    par.outfile = text("outfile", longestFileName);
    par.timecol = text("timecol");
    par.chipcol = text("chipcol");
    par.xcol = text("xcol");
    par.ycol = text("ycol");
    par.chancol = text("chancol");
    par.gradecol = text("gradecol");
    par.grade = text("grade");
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
    par.firstchip = text("firstchip");
    par.lastchip = text("lastchip");
    par.xmin = text("xmin");
    par.xmax = text("xmax");
    par.ymin = text("ymin");
    par.ymax = text("ymax");
    par.chanmin = text("chanmin");
    par.chanmax = text("chanmax");
    requireAll(ask);
    text.requireAll();
    return par;
}

void checkSearchParameters(const FlickParams& par) {
    qorlog_info(3, "initialize", "Checking for sensible arguments\n");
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
    selected[0] = list.starts_with('-') || list.starts_with('0');
    if (list == "0") return selected;
    if (list.starts_with('0')) list.erase(0, list.starts_with("0,") ? 2 : 1);

    constexpr int mostRanges = 26;
    long first[mostRanges], last[mostRanges];
    int ranges = 0, status = 0;
    if (fits_parse_range(list.data(), mostRanges, mostRanges, &ranges, first, last, &status))
        throw std::runtime_error("Invalid range in grades");
    for (int range = 0; range < ranges; ++range)
        for (long grade = first[range]; grade <= last[range]; ++grade)
            if (grade < static_cast<long>(selected.size())) selected[grade] = true;
    return selected;
}

}  // namespace flenzor
