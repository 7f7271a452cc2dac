/*
 * Chooses an attitude file for each step of a route that needs one, and opens it. The files named
 * by the parameters become candidates, each with the number of the system that it leads to; a step
 * i takes the first candidate that leads to system i + 1. Steps without attitudes, or with the
 * identity, keep an empty source. A step that needs a file and finds none ends the run. What the
 * file for the last step says of aberration is kept for the caller.
 */
#include "attitudechoice.h"

#include <algorithm>
#include <span>

#include "coordchain/definitionfile.h"
#include "fitscalls/fitscalls.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logWarning;

namespace tavrend {
namespace {

// The use points into the Params that findCandidates was given, so these must outlive the
// candidate.
struct Candidate {
    std::string name;
    const AttitudeUse* use;
    int destination;  ///< the number of the system that it leads to
};

/// The name of the destination, by default the highest system.
std::string readDestination(const std::string& name, const std::string& extension,
                            const std::string& highest) {
    const qorfits::OpenFile file(name);
    // No system is expected to have this name, so the candidate fits no step, and the search goes
    // on with the others.
    if (!qorfits::HDUExists(file, extension)) return "NONE";
    qorfits::move(file, extension);
    return qorfits::keywordExists(file, "DESTSYS") ? qorfits::getKeyValStr(file, "DESTSYS")
                                                   : highest;
}

// The order matters, as the first fitting candidate is used: attfile, if it is taken at all, comes
// before the files of dattfile, and these keep the order of the list.
std::vector<Candidate> findCandidates(const Params& par, const TELDEF2& teldef,
                                      const Route& route) {
    std::vector<Candidate> candidates;
    const auto add = [&](const std::string& name, const AttitudeUse& use) {
        const std::string system = readDestination(name, par.attext, teldef.systems.back().name);
        candidates.push_back({name, &use, getCoordSystemNumberFromName(&teldef, system.c_str())});
    };
    const bool stopsBelowHighest = route.highest() == std::ssize(teldef.systems) - 2;
    if (!par.attfile.empty() && !par.attitudeIsIdentity() && !stopsBelowHighest)
        add(par.attfile, par.attitudeUse);
    if (!par.hasDelta() || par.deltaIsIdentity()) return candidates;
    int status = 0;
    for (const std::string& name : zwutils::itemsOf(par.dattfile, ',', status))
        add(name, par.deltaUse);
    // The status is set while the list is split, so it can be looked at only after the call.
    if (status != 0) fail("Can't split the list of delta attitude files " + par.dattfile);
    return candidates;
}

/// Who gives two files for a step may want both, each for its own times.
void warnOfOthers(std::span<const Candidate> others, const Candidate& used,
                  const std::string& step) {
    // Only later candidates are passed in, since earlier ones that fit would have been used
    // instead.
    for (const Candidate& other : others)
        if (other.destination == used.destination)
            logWarning(1) << other.name << " isn't used, as " << used.name
                          << " is for the transformation " << step << ", too" << std::endl;
}

AttitudePtr open(const Candidate& candidate, const Params& par) {
    const AttitudeUse& use = *candidate.use;
    AttitudePtr file(openGenAttFile(candidate.name.c_str(), par.attext.c_str(), par.attcol.c_str(),
                                    par.attitudesAreEuler, use.interpolates, use.checksGaps,
                                    use.margin, use.margin),
                     &closeGenAttFile);
    if (!file) fail("Cannot initialize the attitude file " + candidate.name + " .");
    return file;
}

// A different mission is only logged and doesn't stop the run.
void compareTelescopes(const std::string& events, const GENATTFILE& attitude,
                       const std::string& name) {
    if (text::isEqualNoCase(events, attitude.file->mission)) return;
    logInfo(2) << "Keyword TELESCOP = " << events << " in event file" << std::endl;
    logInfo(2) << "but TELESCOP = " << attitude.file->mission << " in attitude file " << name
               << std::endl;
}

// A missing keyword counts as false, so files that say nothing of a correction are taken as
// uncorrected.
bool readLogical(fitsfile* file, const char* key, const std::string& name) {
    int status = 0;
    const auto value = fitscalls::readKey<bool>(file, key, &status);
    if (status == KEY_NO_EXIST)
        logInfo(3) << key << " is not present in attitude file " << name << std::endl;
    return value.value_or(false);
}

// Tells which parts of the aberration were already dealt with when the attitudes were made, and
// whether each was inverted.
EarlierCorrection readEarlierCorrection(const GENATTFILE& attitude, const std::string& name) {
    const auto read = [&](const char* key) { return readLogical(attitude.file->fits, key, name); };
    EarlierCorrection earlier;
    earlier.annual = {read("ABERRAT"), read("INVABERR")};
    earlier.orbital = {read("ABERORB"), read("INVOABER")};
    // An annual correction implies following the Sun, even where FOLOWSUN is absent or false.
    earlier.followsun = read("FOLOWSUN") || earlier.annual.isWanted;
    if (earlier.annual.isWanted || earlier.orbital.isWanted)
        logInfo(2) << "The aberration correction has already been done on the attitude and will "
                      "not be done again in tavrend"
                   << std::endl;
    return earlier;
}

}  // namespace

AttitudeChoice chooseAttitudes(const Params& par, const TELDEF2& teldef, const Route& route,
                               const std::string& telescope) {
    AttitudeChoice choice;
    const int steps = static_cast<int>(teldef.steps.size());
    // One source for each step of the definition, not only of the route, so that the number of a
    // step is its index.
    choice.sources.resize(steps);
    // The route's steps are lowest to highest - 1, as step i ends at system i + 1: a route from 1
    // to 4 has the steps 1, 2 and 3.
    for (int i = route.lowest(); i < route.highest(); ++i)
        choice.isNeeded |= teldef.trtypes[i] == trSkyAtt;
    // Returns before a file is opened, so a route without such a step can't fail for a bad attfile
    // or dattfile.
    if (!choice.isNeeded) return choice;

    const std::vector<Candidate> candidates = findCandidates(par, teldef, route);
    for (int i = route.lowest(); i < route.highest(); ++i) {
        const std::string step = stepName(teldef, route, i);
        const bool isLast = i == steps - 1;
        if (teldef.trtypes[i] != trSkyAtt) {
            logInfo(3) << "No attitude file needed for transformation " << step << "." << std::endl;
            continue;
        }
        // The last step, to the sky, goes by attfile, and the others by dattfile. The source stays
        // empty for the identity.
        if (isLast ? par.attitudeIsIdentity() : par.deltaIsIdentity()) {
            logInfo(2) << "IDENTITY quaternion will be used for transformation " << step << "."
                       << std::endl;
            continue;
        }
        // For step 3, for example, a file whose destination is system 4.
        const auto fits = [i](const Candidate& file) { return file.destination == i + 1; };
        const auto found = std::find_if(candidates.begin(), candidates.end(), fits);
        if (found == candidates.end())
            fail("No compatible attitude file found for transformation " + step + ".");
        // Only with attfile the run asks for the sky's centre.
        if (isLast && par.attfile.empty())
            fail("The attitudes for the transformation " + step + ", in " + found->name +
                 ", must be given as attfile, not as dattfile.");
        logInfo(2) << "Using attitude file " << found->name << " for the transformation " << step
                   << "." << std::endl;
        // Two files of dattfile for one step are worth a warning; found + 1 is at most the end,
        // which gives an empty span.
        if (found->use == &par.deltaUse) warnOfOthers({found + 1, candidates.end()}, *found, step);
        AttitudeSource& source = choice.sources[i];
        source = {found->name, open(*found, par)};
        if (qorlog::get_debug()) printGenAttFile(source.file.get(), stdout);
        compareTelescopes(telescope, *source.file, source.name);
        // Only the step to the sky can carry an aberration correction that matters here, so the
        // delta files aren't asked.
        if (isLast) choice.earlier = readEarlierCorrection(*source.file, source.name);
    }
    return choice;
}

}  // namespace tavrend
