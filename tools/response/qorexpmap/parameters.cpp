/*
 * Fetches the tool's parameters into a Params. Three tables pair the names of text parameters with
 * members, and getPar reads them in turn with the numbers and the switch in between, so tables and
 * statements together fix the order of reading. The member m_fwtype_used has no parameter and
 * stays empty here.
 */
#include "parameters.h"

#include <algorithm>
#include <cmath>

#include "qorapp.h"

namespace qorexpmap {
namespace {

// The pointer to member lets one loop fill different fields; a further text parameter needs only
// an entry in a table.
struct TextParameter {
    const char* name;
    std::string Params::* value;
};

constexpr TextParameter beforeNumbers[] = {
    {"ehkfile", &Params::m_ehkfile},       {"gtifile", &Params::m_gtifile},
    {"instrume", &Params::m_instrume},     {"badimgfile", &Params::m_badimgfile},
    {"pixgtifile", &Params::m_pixgtifile}, {"outfile", &Params::m_outfile},
    {"outmaptype", &Params::m_outmaptype}};
constexpr TextParameter behindNumbers[] = {
    {"stopsys", &Params::m_stopsys}, {"instmap", &Params::m_instmap},
    {"qefile", &Params::m_qefile},   {"contamifile", &Params::m_contamifile},
    {"vigfile", &Params::m_vigfile}, {"obffile", &Params::m_obffile},
    {"fwfile", &Params::m_fwfile},   {"gvfile", &Params::m_gvfile}};
constexpr TextParameter behindMask[] = {
    {"fwtype", &Params::m_fwtype},     {"specmode", &Params::m_specmode},
    {"specform", &Params::m_specform}, {"specfile", &Params::m_specfile},
    {"energy", &Params::m_energy},     {"evperchan", &Params::m_evperchan},
    {"abund", &Params::m_abund},       {"cols", &Params::m_cols},
    {"covfac", &Params::m_covfac}};

/// Without the fraction; numbers that no count of sectors can be are brought near 0 or a limit.
long long wholePart(double number) {
    // Casting NaN or a number beyond long long is undefined, so both are caught first. Whole
    // numbers up to 1e15 are exact in a double.
    constexpr double limit = 1e15;
    return std::isnan(number) ? 0 : static_cast<long long>(std::clamp(number, -limit, limit));
}

}  // namespace

Params getPar() {
    Params par;
    const auto readTexts = [&par](const auto& parameters) {
        for (const auto& [name, value] : parameters) par.*value = qorapp::getParString(name);
    };
    readTexts(beforeNumbers);
    par.m_delta = qorapp::getParDouble("delta");
    // The fraction is cut, not rounded: 7.9 gives 7, and 0.5 gives 0.
    par.m_numphi = wholePart(qorapp::getParDouble("numphi"));
    readTexts(behindNumbers);
    par.m_maskcalsrc = qorapp::getParBool("maskcalsrc");
    readTexts(behindMask);
    return par;
}

}  // namespace qorexpmap
