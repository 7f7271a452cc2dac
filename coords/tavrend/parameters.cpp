/*
 * Gathers the run's parameters into one Params, asking for some of them only when earlier answers
 * make them matter. getPar reads the file names first, because the presence of an attitude, delta
 * attitude or orbit file decides what is asked or accepted later. One ParameterQueries object goes
 * through all the helpers and remembers the names whose queries failed, which are reported
 * together at the end. A value that breaks a rule checked here, such as a blank float column
 * suffix, stops the run at once through fail.
 */
#include "parameters.h"

#include "coordchain/definitionfile.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameterqueries.h"
#include "parametervalues/choice.h"
#include "text/text.h"

using parametervalues::choiceOf;
using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;
using vuq::ParameterQueries;

namespace tavrend {
namespace {

// With "" as the one sign for a missing file, later code can test with empty() and needn't know
// the spellings that isNone accepts.
std::string fileOrNone(const std::string& value) { return text::isNone(value) ? "" : value; }

// The words are checked before the translation so that the message can name both the parameter and
// the value that was given.
satellitevelocity::Aberration parseAberration(const char* parameter, const std::string& value) {
    if (!parametervalues::findChoice(value, {"YES", "NO", "INVERT"}))
        fail(std::string("Invalid input value of ") + parameter + ":  " + value);
    return satellitevelocity::findAberration(parameter, value);
}

// The three strings are names of parameters, not their values, so the same code serves the
// attitude group and the delta attitude group.
AttitudeUse readAttitudeUse(ParameterQueries& ask, const std::string& interpolation,
                            const std::string& margin, const std::string& gaps) {
    AttitudeUse use;
    use.interpolates = choiceOf(interpolation, ask.text(interpolation), {"LINEAR", "CONSTANT"},
                                "LINEAR") == "LINEAR";
    use.margin = ask.number(margin);
    use.checksGaps = ask.flag(gaps);
    return use;
}

/// Only a run with an attitude file has a pointing and an aberration.
void readPointing(ParameterQueries& ask, const std::string& orbitColumns,
                  const std::string& orbitForm, Params& par) {
    par.annual = parseAberration("annaber", ask.text("annaber"));
    par.followsun = ask.flag("followsun");
    par.orbital = parseAberration("orbaber", ask.text("orbaber"));
    // The orbit file and its columns are required only for the orbital correction. Without it an
    // empty orbfile is accepted and orbitColumns keeps its default.
    if (par.orbital.isWanted) {
        if (par.orbfile.empty())
            fail("Orbital aberration correction requested but no orbit file specified.");
        par.orbitColumns = satellitevelocity::parseOrbitColumns(orbitForm, orbitColumns);
    }
    par.ra = ask.angle("ra");
    par.dec = ask.angle("dec");
    par.roll = ask.angle("roll");
    par.attitudeUse = readAttitudeUse(ask, "attinterp", "attdt", "chkattgap");
}

void readColumnChoices(ParameterQueries& ask, Params& par) {
    // The values are matched to the members of NullValues by position. All are long, so the
    // compiler wouldn't notice two that were swapped: the order here has to follow the struct.
    par.nulls = {ask.large("btnull"), ask.large("itnull"),  ask.large("jtnull"),
                 ask.large("ktnull"), ask.large("sbtnull"), ask.large("uitnull"),
                 ask.large("ujtnull")};
    par.blankcol = ask.flag("blankcol");
    par.inclfloatcol = ask.flag("inclfloatcol");
    par.inclfloatskycol = ask.flag("inclfloatskycol");
    // startwithfloat stays false unless inclfloatcol is set; inclfloatskycol alone doesn't bring
    // the question up.
    if (par.inclfloatcol) par.startwithfloat = ask.flag("startwithfloat");
    if (!par.inclfloatcol && !par.inclfloatskycol) return;
    par.floatcolsuffix = ask.text("floatcolsuffix");
    // The suffix is all that tells a float column's name from that of the integer column beside
    // it.
    if (par.floatcolsuffix.empty()) fail("Parameter floatcolsuffix cannot be blank.");
}

void readRandomization(ParameterQueries& ask, Params& par) {
    par.randomize = choiceOf("randomize", ask.text("randomize"), {"YES", "NO", "TELDEF"}, "YES");
    // For NO the seed stays 0 and both system names stay empty. findRandomization returns before
    // it looks at them.
    if (par.randomize == "NO") return;
    par.seed = ask.whole("seed");
    par.randsys = ask.text("randsys");
    par.randscalesys = ask.text("randscalesys");
}

void checkQueries(const ParameterQueries& ask) {
    const std::vector<std::string> failed = ask.failedNames();
    if (failed.empty()) return;
    // All failed names are logged before the stop, so that one run shows everything that has to be
    // corrected.
    for (const std::string& name : failed)
        logError() << "Bad parameter retrieval status for parameter " << name << "." << std::endl;
    fail("Not all parameters could be read.");
}

void logIdentities(const Params& par) {
    if (par.attitudeIsIdentity())
        logInfo(2) << "Identity quaternion used for final transformation to SKY, if any."
                   << std::endl;
    if (par.deltaIsIdentity())
        logInfo(2) << "Identity quaternion used for any transformations requiring delta attitude."
                   << std::endl;
}

}  // namespace

// IDENTITY stands in the place of a file name and isn't empty. The tests for an empty attfile or
// dattfile therefore treat it like a file, and its pointing is still read.
bool Params::attitudeIsIdentity() const { return text::isEqualNoCase(attfile, "IDENTITY"); }
bool Params::deltaIsIdentity() const { return text::isEqualNoCase(dattfile, "IDENTITY"); }
bool Params::hasDelta() const { return !dattfile.empty(); }

Params getPar() {
    ParameterQueries ask;
    Params par;
    par.infile = ask.text("infile");
    par.outfile = ask.text("outfile");
    par.teldeffile = ask.text("teldeffile");
    par.attfile = fileOrNone(ask.text("attfile"));
    par.dattfile = fileOrNone(ask.text("dattfile"));
    par.orbfile = fileOrNone(ask.text("orbfile"));
    par.startsys = ask.text("startsys");
    par.stopsys = ask.text("stopsys");
    par.infileext = ask.text("infileext");
    par.timecol = ask.text("timecol");
    par.attext = ask.text("attext");
    par.attcol = ask.text("attcol");
    par.attitudesAreEuler =
        choiceOf("attform", ask.text("attform"), {"QUAT", "EULER"}, "QUAT") == "EULER";
    par.orbext = ask.text("orbext");
    const std::string orbitColumns = ask.text("orbcol"), orbitForm = ask.text("orbform");
    readColumnChoices(ask, par);
    logIdentities(par);
    if (!par.attfile.empty()) readPointing(ask, orbitColumns, orbitForm, par);
    // An attitude file alone is enough for this group to be asked, even when dattfile is "".
    if (!par.attfile.empty() || par.hasDelta())
        par.deltaUse = readAttitudeUse(ask, "dattinterp", "dattdt", "chkdattgap");
    readRandomization(ask, par);
    par.buffer = ask.large("buffer");
    // Has to follow the last query, as it sees only the failures gathered so far.
    checkQueries(ask);
    return par;
}

}  // namespace tavrend
