/*
 * Reads the tool's parameters into a Par and refuses bad values before a file is opened. getPar
 * asks just for what the chosen outputs need, so the other members keep their defaults.
 * parseGrades and readMethod turn text into forms that later code can use without further checks.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "parametervalues/numberlist.h"
#include "qorapp.h"
#include "qorgen.h"

using qorapp::getParBool;
using qorapp::getParDouble;
using qorapp::getParInt;
using qorapp::getParString;
using qorlog::fail;
using qorlog::logDebug;

namespace {

// Returns one bit per grade: 0,2 sets bits 0 and 2, and a repeated grade changes nothing.
std::bitset<8> parseGrades(const std::string& text) {
    int status = 0;
    const std::vector<std::string> items = zwutils::itemsOf(text, ',', status);
    if (status != 0) {
        logDebug() << "expand_item_list failed with status " << status << std::endl;
        fail("Could not parse scalegrade parameter; should be comma-delimited list of integers");
    }
    std::bitset<8> grades;
    for (const std::string& item : items) {
        if (!qorgen::isNumber(item)) fail("Invalid grade: " + item + "; expecting an integer");
        const int grade = parametervalues::wholeNumberOf("scalegrade", item);
        // Must come before set, which throws an exception of its own for a position beyond the 8
        // bits.
        if (grade < 0 || grade > 7)
            fail("Invalid grade: " + std::to_string(grade) + "; expecting number in range 0 to 7");
        grades.set(grade);
    }
    return grades;
}

// Upper case lets the user type fit or Average, while loadTempData compares with FIT exactly and
// takes anything else as the average.
std::string readMethod() {
    const std::string method = qorgen::strtoupper(getParString("method"));
    if (method != "FIT" && method != "AVERAGE")
        fail("invalid value of method parameter (" + method + "); must be FIT or AVERAGE");
    return method;
}

}  // namespace

qorqmv::Par qorqmv::getPar() {
    // The user is asked in this order.
    Par par;
    // Holds the text until all questions are asked; it is parsed at the end, and just when
    // scaleepi is on.
    std::string scaledGrades;
    par.infile = getParString("infile");
    par.outfile = getParString("outfile");
    par.calcupi = getParBool("calcupi");
    par.calcpi = getParBool("calcpi");
    par.scaleepi = getParBool("scaleepi");
    // The drift table serves EPI and PI alone, so a run for UPI isn't asked for one.
    if (par.calcpi) par.driftfile = getParString("driftfile");
    par.gainfile = getParString("gainfile");
    par.tempidx = getParInt("tempidx");
    par.pxphaoffset = getParDouble("pxphaoffset");
    if (par.calcpi) {
        par.secphacol = getParString("secphacol");
        par.addepicol = getParString("addepicol");
        if (par.addepicol.empty()) fail("addepicol parameter is empty; expecting a column name");
        par.method = readMethod();
    }
    par.itypecol = getParString("itypecol");
    par.extended = getParBool("extended");
    if (par.calcpi) {
        par.binwidth = getParDouble("binwidth");
        par.offset = getParDouble("offset");
        par.tlmax = getParInt("tlmax");
        par.gapdt = getParDouble("gapdt");
        par.ntemp = getParInt("ntemp");
        par.writetemp = getParBool("writetemp");
        par.extrap = getParBool("extrap");
    }
    if (par.scaleepi) {
        par.scalefile = getParString("scalefile");
        scaledGrades = getParString("scalegrade");
    }
    par.randomize = getParBool("randomize");
    par.seed = getParInt("seed");
    if (!par.calcupi && !par.calcpi) fail("calcupi and calcpi both false; nothing to do!");
    if (par.scaleepi) par.scaledGrades = parseGrades(scaledGrades);
    return par;
}
