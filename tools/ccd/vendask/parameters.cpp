/*
 * Collects the tool's parameters in a Params and checks those that need it. getPar first reads
 * them one after the other as they were given, and afterwards derives the values that depend on
 * them, so that a faulty list or number is reported only when all have been asked for.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "parametervalues/choice.h"
#include "parametervalues/numberlist.h"
#include "qorapp.h"
#include "text/text.h"

using parametervalues::choiceOf;
using qorlog::fail;

namespace vendasklib {
namespace {

// Keeps one character for each item: "a,bc,d" gives a, b and d.
std::vector<char> firstCharacters(const std::string& list) {
    int status = 0;
    const std::vector<std::string> items = zwutils::itemsOf(list, ',', status);
    if (status != 0)
        fail("Invalid value of the hkvideoid parameter: \"" + list +
             "\". A list of values separated by commas is expected");
    std::vector<char> characters;
    for (const std::string& item : items) characters.push_back(item[0]);
    return characters;
}

// Goes through text because choiceOf compares strings, then turns the digit back into a number:
// '2' - '0' is 2. This works only as long as each choice is a single digit.
int maskedPixelChoice(int given) {
    return choiceOf("badpixopt", std::to_string(given), {"1", "2", "3"}, "1")[0] - '0';
}

}  // namespace

Params getPar() {
    // The user is asked in this order.
    Params par;
    par.infile = qorapp::getParString("infile");
    par.outfile = qorapp::getParString("outfile");
    par.hkfile = qorapp::getParString("hkfile");
    par.hkext = qorapp::getParString("hkext");
    par.hkcolstem = qorapp::getParString("hkcolstem");
    par.hkvideoid = qorapp::getParString("hkvideoid");
    par.vtevnoddfile = qorapp::getParString("vtevnoddfile");
    par.chtrailfile = qorapp::getParString("chtrailfile");
    par.ctifile = qorapp::getParString("ctifile");
    par.spthfile = qorapp::getParString("spthfile");
    par.gainfile = qorapp::getParString("gainfile");
    par.patternfile = qorapp::getParString("patternfile");
    par.startcol = qorapp::getParString("startcol");
    par.evnoddcor = qorapp::getParBool("evnoddcor");
    par.chtrailcor = qorapp::getParBool("chtrailcor");
    par.cticor = qorapp::getParBool("cticor");
    par.gaincor = qorapp::getParBool("gaincor");
    par.ctigrade = qorapp::getParBool("ctigrade");
    par.copygrade = qorapp::getParBool("copygrade");
    par.phcut = qorapp::getParString("phcut");
    par.badpixopt = maskedPixelChoice(qorapp::getParInt("badpixopt"));
    par.spthiter = qorapp::getParBool("spthiter");
    par.spthquirn = qorapp::getParBool("spthquirn");
    par.spthoffset = qorapp::getParDouble("spthoffset");
    par.spthslope = qorapp::getParDouble("spthslope");
    par.evtthre = qorapp::getParString("evtthre");
    par.negativeph = qorapp::getParInt("negthre");
    par.deltatime = qorapp::getParInt("deltatime");
    par.debugcol = qorapp::getParBool("debugcol");
    par.randomize = qorapp::getParBool("randomize");
    par.seed = qorapp::getParInt("seed");

    par.hkvideoidlist = firstCharacters(par.hkvideoid);
    // Case and surrounding blanks don't matter, so " quirn " counts as QUIRN. phcutvalue is then
    // left as Params sets it up, which logStart takes as no value given.
    if (!text::isEqualNoCase(text::trimmed(par.phcut), "QUIRN"))
        par.phcutvalue = parametervalues::numberOf("phcut", par.phcut);
    // Starting at a later column than PHAS is possible only with debugcol on.
    if (par.startcol != "PHAS" && !par.debugcol)
        fail("Debug columns are turned off and starting column is not PHAS");
    return par;
}

}  // namespace vendasklib
