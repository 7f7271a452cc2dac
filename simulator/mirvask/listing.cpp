/*
 * Prints a run's parameters on standard output, grouped by the record that holds them. A small
 * printer is made for each record and formats a value by its type, so bools come out as 0 or 1.
 * Point source and charge exchange values are printed under the same flags that make getPars read
 * them.
 */
#include <cstdio>

#include "populationfields.h"

namespace mirvask {
namespace {

// One line each, such as "  s_obs->ra:                   1.500000e+02".
class Lines {
public:
    explicit Lines(const char* record) : record_(record) {}

    // A bool argument goes to the int overload by promotion. A long would be ambiguous between int
    // and double.
    void add(const std::string& name, double value) const {
        std::printf("  %-29s%e\n", label(name).c_str(), value);
    }
    void add(const std::string& name, int value) const {
        std::printf("  %-29s%d\n", label(name).c_str(), value);
    }
    void add(const std::string& name, const std::string& value) const {
        std::printf("  %-29s%s\n", label(name).c_str(), value.c_str());
    }

private:
    std::string label(const std::string& name) const { return record_ + "->" + name + ":"; }

    const std::string record_;
};

}  // namespace

void listParameters(const Params& par) {
    std::puts("\nParameters:");
    const Lines files("s_files"), obs("s_obs"), grid("s_engrid"), flags("s_flags");
    files.add("difspec_fitsfile", par.files.difspec_fitsfile);
    files.add("difspec_datfile", par.files.difspec_datfile);
    files.add("psource_txtfile", par.files.psource_txtfile);
    files.add("difsource_txtfile", par.files.difsource_txtfile);
    files.add("zsource_txtfile", par.files.zsource_txtfile);
    std::puts("");
    obs.add("exposure", par.obs.exposure);
    obs.add("ra", par.obs.ra);
    obs.add("dec", par.obs.dec);
    obs.add("radius", par.obs.radius);
    grid.add("emin", par.engrid.emin);
    grid.add("emax", par.engrid.emax);
    grid.add("de", par.engrid.de);
    flags.add("flaglogns", par.flags.flaglogns);
    flags.add("flaggal", par.flags.flaggal);
    flags.add("flagswcx", par.flags.flagswcx);
    flags.add("flagdgrb", par.flags.flagdgrb);
    flags.add("flaggrxe", par.flags.flaggrxe);
    if (par.flags.flaglogns)
        forEachField(par.logNS, [](const std::string& name, const auto& value) {
            // The generic lambda lets each field's own type choose the overload of add.
            Lines("s_logNS").add(name, value);
        });
    if (par.flags.flagswcx)
        std::printf("  s_flux->swcxOVII:        %e\n  s_flux->swcxcont:        %e\n",
                    par.flux.swcxOVII, par.flux.swcxcont);
    // The seed is printed as the user gave it: run() calls this before chooseSeed, so 0 here means
    // that the clock will supply the seed.
    std::printf(
        "\n  debug:         %d\n  clobber:       %d\n  mode:          %s\n"
        "  seed:          %ld\n\n",
        par.debug, par.clobber, par.mode.c_str(), par.seed);
}

}  // namespace mirvask
