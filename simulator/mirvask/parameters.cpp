/*
 * Reads the parameters of a run, checks them and derives what the rest of the program needs from
 * them. getPars first collects reading problems, then joins the texts of the checks into one
 * message, so that the user sees the faults together. An empty text means no fault. Only values
 * that passed are used to fill the energy grid and to set the flux limit, whose arithmetic relies
 * on the checked ranges.
 */
#include "parameters.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numeric>

#include "libvuq_2.9/parameterqueries.h"
#include "populationfields.h"
#include "simulation/failure.h"
#include "simulation/startup.h"
#include "simulation/textlines.h"
#include "vuq.h"

using simulation::Failure;
using simulation::formatted;

namespace mirvask {
namespace {

// Searches from the start after each removal, so a part that forms when the ends join goes too:
// without ".fits", "a.fi.fitsts" becomes "a.fits" and then "a". The part must not be empty, or the
// loop would never end.
std::string without(std::string text, const std::string& part) {
    for (std::size_t at; (at = text.find(part)) != text.npos;) text.erase(at, part.size());
    return text;
}

s_files outputFiles(const std::string& root) {
    // Without a slash, rfind gives npos and adding 1 wraps to 0, so the whole root is the name.
    // For "out/sky" it is 4, which leads to "out/pscat_sky.txt".
    const std::size_t name = root.rfind('/') + 1;
    const auto path = [&](const char* prefix, const char* end) {
        return root.substr(0, name) + prefix + root.substr(name) + end;
    };
    s_files files;
    // Only this name drops ".fits" from the root, so that it doesn't end in it twice; "sky.fits"
    // gives "difspec_sky.fits" here and "pscat_sky.fits.txt" below.
    files.difspec_fitsfile =
        root.substr(0, name) + "difspec_" + without(root.substr(name), ".fits") + ".fits";
    files.difspec_datfile = path("difspec_", ".dat");
    files.psource_txtfile = path("pscat_", ".txt");
    files.difsource_txtfile = path("difcat_", ".txt");
    files.zsource_txtfile = path("pszcat_", ".txt");
    return files;
}

std::string fractionFaults(const char* kind, const char* name, std::span<const double> fractions) {
    constexpr double tolerance = 1e-6;  // most decimal fractions have no exact sum
    const double total = std::accumulate(fractions.begin(), fractions.end(), 0.);
    // A total that isn't a number fails this comparison and is reported as well.
    if (std::abs(total - 1) <= tolerance) return "";
    std::string text = formatted("Error: %s fractions must total 1.0:\n", kind);
    for (std::size_t i = 0; i < fractions.size(); ++i)
        text += formatted("  %s%zu = %e\n", name, i, fractions[i]);
    return text + formatted("  TOTAL  = %e\n", total);
}

std::string modelFault(const std::string& name) {
    if (simulation::emissionNamed(name) != simulation::unknownEmission) return "";
    return formatted("ERROR: unrecognized spec_model string: %s\n", name.c_str());
}

// Conditions are written as the negation of what must hold, so NaN counts as a fault. The strict
// order of the fluxes also keeps later ratios and logarithms finite and the integrals over the
// whole range above zero.
std::string populationFaults(const s_logNS& logNS) {
    std::string text;
    if (!(logNS.bandpasslo < logNS.bandpasshi))
        text += formatted("Error: bandpasslo=%e must be less than bandpasshi=%e\n",
                          logNS.bandpasslo, logNS.bandpasshi);
    if (!(logNS.nhmod1 >= 0)) text += formatted("Error: nhmod1 must be >= 0: %e\n", logNS.nhmod1);
    if (!(logNS.nhmod2 >= 0)) text += formatted("Error: nhmod2 must be >= 0: %e\n", logNS.nhmod2);
    if (!(logNS.norm1 >= 0 && logNS.norm2 >= 0))
        text +=
            formatted("Error: norm1 and norm2 must be >= 0: %e, %e\n", logNS.norm1, logNS.norm2);
    if (!(logNS.fluxmin < logNS.fluxbreak && logNS.fluxbreak < logNS.fluxmax))
        text += formatted("Error: need (fluxmin <= fluxbreak <= fluxmax): %e, %e, %e\n",
                          logNS.fluxmin, logNS.fluxbreak, logNS.fluxmax);
    if (!(logNS.fluxmin > 0)) text += formatted("Error: fluxmin must be > 0: %e\n", logNS.fluxmin);
    // The bounds are the first and last enumerators of SpectralMix; a mix added after throughTorus
    // must be admitted here.
    if (logNS.spectype1 < oneModel || logNS.spectype1 > throughTorus)
        text += formatted("Error: need (0 <= spectype1 <= 2): %d\n", logNS.spectype1);
    // A model name is checked only where it is used: specmod1 if one model serves the whole first
    // population, specmod2 if the second doesn't share the first one's spectra.
    if (logNS.spectype1 == oneModel) text += modelFault(logNS.specmod1);
    if (!logNS.samespec) text += modelFault(logNS.specmod2);
    return text + fractionFaults("Absorption", "fabs", logNS.fabs) +
           fractionFaults("Parameter", "fpar", logNS.fpar);
}

constexpr double mostBins = 1e6;  // far beyond any detector's resolution

std::string faults(const Params& par) {
    const s_engrid& grid = par.engrid;
    std::string text;
    if (!(grid.emin < grid.emax))
        text += formatted("Error: emin=%e must be less than emax=%e.\n", grid.emin, grid.emax);
    // The division below is reached only with de above zero. The limit on bins also turns away an
    // infinite emax, and keeps the count in fillGrid well within its integer type.
    if (!(grid.emin >= 0 && grid.de > 0))
        text += formatted("Error: need emin >= 0 and de > 0: %e, %e\n", grid.emin, grid.de);
    else if (!((grid.emax - grid.emin) / grid.de < mostBins))
        text += formatted("Error: de=%e asks for more than %g energy bins.\n", grid.de, mostBins);
    if (!(par.obs.ra >= 0 && par.obs.ra <= 360))
        text += formatted("Error: ra out of bounds (0 <= ra <= 360): %e\n", par.obs.ra);
    if (!(par.obs.dec >= -90 && par.obs.dec <= 90))
        text += formatted("Error: dec out of bounds (-90 <= dec <= 90): %e\n", par.obs.dec);
    if (!(par.obs.radius > 0 && par.obs.exposure > 0))
        text += formatted("Error: radius and exposure must be > 0: %e, %e\n", par.obs.radius,
                          par.obs.exposure);
    // Without the flag these fields keep their zeros, which would fail the checks.
    if (par.flags.flaglogns) text += populationFaults(par.logNS);
    if (!(par.flux.swcxOVII >= 0 && par.flux.swcxcont >= 0))
        text += formatted("Error: swcxOVII and swcxcont must be >= 0: %e, %e\n", par.flux.swcxOVII,
                          par.flux.swcxcont);
    return text;
}

// The source lists name the spectrum. Their reader drops blanks, ends a name at a comma, and takes
// lines of limited length.
std::string rootFault(const std::string& root, const s_files& files) {
    // Room for the other fields of diffuseSourceList's line, such as the coordinates and the
    // extmod term.
    constexpr std::size_t restOfLine = 120;
    if (root.empty() || root.ends_with('/') || root.find_first_of(" \t,") != root.npos)
        return "Error: outfileroot must be a name without blanks and commas: \"" + root + "\"\n";
    if (files.difspec_datfile.size() + restOfLine > simulation::mostCharacters)
        return "Error: outfileroot is too long: " + root + "\n";
    return "";
}

// Appends, so the grid must come with empty vectors. From 0.5 to 1.0 with de 0.2 the quotient is
// 2.5, giving 3 bins that start at 0.5, 0.7 and 0.9 and end at 1.1. If de divides the range
// exactly, one more bin starts at emax: 0 to 1 in steps of 0.25 gives 5 bins.
void fillGrid(s_engrid& grid) {
    const auto count = static_cast<std::size_t>(1 + std::floor((grid.emax - grid.emin) / grid.de));
    for (std::size_t bin = 0; bin < count; ++bin) {
        // Multiplied rather than summed up, so rounding errors don't grow along the grid.
        const double low = grid.emin + static_cast<double>(bin) * grid.de;
        grid.ebin_edges.push_back(low);
        grid.ebin_mid.push_back((low + (low + grid.de)) / 2);
    }
    // The upper edge of the last bin; there is one edge more than there are centres.
    grid.ebin_edges.push_back(grid.ebin_edges.back() + grid.de);
}

// A fluxsens other than zero is taken as it is. Otherwise the square of sigtonoise is the number
// of counts needed, which exposure and ctstoflux turn into a flux: 4, 1e5 s and 1e-11 give
// 1.6e-15. std::clamp needs fluxmin <= fluxmax, which populationFaults has made sure of. At
// fluxmax no source is resolved.
double faintestResolved(const s_logNS& logNS, double exposure) {
    const double sensitivity =
        logNS.fluxsens != 0 ? logNS.fluxsens
                            : logNS.sigtonoise * logNS.sigtonoise / exposure * logNS.ctstoflux;
    return std::clamp(sensitivity, logNS.fluxmin, logNS.fluxmax);
}

}  // namespace

double s_obs::area() const {
    constexpr double pi = 3.141592741012573;
    return pi * radius * radius;
}

// The flags must be read before the parameters that depend on them. obs.nhgal isn't asked for and
// is still 0 on return.
Params getPars(int argc, char** argv) {
    if (vuq_trad_init(argc, argv)) {
        std::fputs("mirvask: vuq_trad_init failed\nmirvask: check PFILES paths for mirvask.par\n",
                   stderr);
        // The text is empty because the message has just gone to stderr.
        throw Failure(-1, "");
    }
    Params par;
    std::string root;
    vuq::ParameterQueries queries(simulation::mostCharacters);
    queries.read("outfileroot", root);
    queries.read("exposure", par.obs.exposure);
    queries.read("ra", par.obs.ra);
    queries.read("dec", par.obs.dec);
    queries.read("radius", par.obs.radius);
    queries.read("emin", par.engrid.emin);
    queries.read("emax", par.engrid.emax);
    queries.read("de", par.engrid.de);
    queries.read("flaglogns", par.flags.flaglogns);
    queries.read("flaggal", par.flags.flaggal);
    queries.read("flagswcx", par.flags.flagswcx);
    queries.read("flagdgrb", par.flags.flagdgrb);
    queries.read("flaggrxe", par.flags.flaggrxe);
    // Each field is either read or skipped, so the number of calls on queries is the same with and
    // without point sources.
    forEachField(par.logNS, [&](const std::string& name, auto& value) {
        par.flags.flaglogns ? queries.read(name, value) : queries.skip();
    });
    if (par.flags.flagswcx) {
        queries.read("swcxOVII", par.flux.swcxOVII);
        queries.read("swcxcont", par.flux.swcxcont);
    } else {
        queries.skip();
        queries.skip();
    }
    queries.read("seed", par.seed);
    queries.read("clobber", par.clobber);
    queries.read("debug", par.debug);
    queries.read("mode", par.mode);

    for (const auto& [place, name] : queries.failures())
        std::fprintf(stderr, "problem with entry number %d: %s\n", place, name.c_str());
    // Stops before the checks, which would otherwise complain about defaults that were left in
    // place of unread values.
    if (!queries.failures().empty()) throw Failure(-1, "");
    par.files = outputFiles(root);
    const std::string text = rootFault(root, par.files) + faults(par);
    if (!text.empty()) throw Failure(-1, text);
    if (!par.flags.any())
        std::puts("WARNING: All flags set to 0, sky background will have NO source contributions.");
    fillGrid(par.engrid);
    if (par.flags.flaglogns) par.logNS.fluxlim = faintestResolved(par.logNS, par.obs.exposure);
    return par;
}

}  // namespace mirvask
