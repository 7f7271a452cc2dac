/*
 * Works out which share of the photons gets through to each detector pixel at the energies of a
 * query. Pixels are sorted into groups: an image gives each pixel's group, and transmission holds
 * a row for each energy with a value for each group. Quantum efficiency and contamination are kept
 * as two such sets. For the calorimeter, filters are multiplied into the quantum efficiency, and
 * images tell how much of each pixel is left free. All rows follow the order of query.energies, on
 * which the multiplication by index depends.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "fitscalls/unittexts.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"
#include "qorgen.h"
#include "tables.h"
#include "text/text.h"

using qorlog::fail;

namespace merzoq {
namespace {

/// One group that lets everything through.
PixelGroups unhindered(const EfficiencyQuery& query) {
    // Value-initialised images put every pixel into group 0, whose transmission is 1 at each
    // energy.
    return {.count = 1,
            .group = Image<int>(query.numdetx, std::vector<int>(query.numdety)),
            .transmission = {query.energies.size(), {1.0}}};
}

Image<int> readGroups(const std::string& file, const EfficiencyQuery& query, long count) {
    const Image<double> pixels = readPixels(file, "GROUP", query.numdetx, query.numdety);
    Image<int> groups(query.numdetx);
    for (long x = 0; x < query.numdetx; ++x)
        for (const double group : pixels[x]) {
            // Accepts -1 to count - 1. A NaN passes, because both comparisons are false for it,
            // and becomes -1 below, the mark of a pixel without a group.
            if (group < -1 || group >= count)
                fail(file + ", GROUP: a pixel's group is none of the " + std::to_string(count));
            groups[x].push_back(std::isnan(group) ? -1 : static_cast<int>(group));
        }
    return groups;
}

PixelGroups quantumEfficiency(const EfficiencyQuery& query) {
    if (text::isNone(query.qefile)) return unhindered(query);
    const Curves curves = readSpectra(query.qefile, "QE");
    checkShares(curves, query.qefile, "QE");
    // The number of values at the first energy sets the number of groups, against which the
    // pixels' groups are then checked.
    PixelGroups qe{.count = static_cast<long>(curves.values.front().size())};
    qe.group = readGroups(query.qefile, query, qe.count);
    for (const double energy : query.energies) qe.transmission.push_back(curves.at(energy));
    return qe;
}

/// The user's list, or the value for each where he gave none.
std::vector<double> listOr(const std::vector<double>& list, const std::vector<double>& otherwise,
                           const std::string& parameter, const std::string& file,
                           double highest = std::numeric_limits<double>::max()) {
    if (list.empty()) return otherwise;
    // The fallback list also tells how many values the file needs, so it must have the right
    // length even when the user's list replaces it.
    if (list.size() != otherwise.size())
        fail("parameter " + parameter + " has " + std::to_string(list.size()) + " values, but " +
             file + " needs " + std::to_string(otherwise.size()));
    // The condition is negated so that a NaN is refused as well. A value of 1.2 is refused where
    // highest is 1, but passes under the default limit.
    for (const double value : list)
        if (!(value >= 0 && value <= highest))
            fail("parameter " + parameter + " can't have the value " + std::to_string(value));
    return list;
}

std::vector<double> densitiesAt(double time, const std::string& file) {
    const qorfits::OpenFile table(file, "COLUMN");
    // The query's time is in seconds, so the grid has to be as well before the curves are looked
    // up.
    qorfits::convertColumns(table, {"TIME"}, "s");
    const Curves densities = readCurves(table, "TIME", "DENSITY");
    checkGrid(densities.grid, file + ", COLUMN", "TIME");
    return densities.at(time);
}

std::string unitOf(qorfits::FilePtr table, const std::string& column) {
    return std::string(fitscalls::withoutRemarks(qorfits::columnUnits(table, column)));
}

/// What cross-sections are multiplied by to go with the densities. Many files tell no units.
double crossSectionFactor(const std::string& file) {
    // The file is opened twice because the two units stand in different tables and each handle has
    // its own position.
    const qorfits::OpenFile spectra(file), densities(file, "COLUMN");
    qorfits::selectTable(spectra);
    const std::string sigma = unitOf(spectra, "SIGMA"), density = unitOf(densities, "DENSITY");
    // A missing unit on either side can't be compared, so the numbers are used as they are,
    // without a warning.
    if (sigma.empty() || density.empty()) return 1;
    // The exponent of the absorption must have no unit, so the density is compared with the
    // inverse of the cross-section. With cm**-2 and cm**2 they cancel and the factor is 1.
    const auto [isReadable, factor] = fitscalls::compareUnits(density, "(" + sigma + ")**-1");
    if (!isReadable || !factor)
        vuq::warnOnce(file + ": DENSITY is in " + density + " and SIGMA in " + sigma +
                      ", which don't cancel; their numbers are taken as they are");
    return factor.value_or(1);
}

/// Puts the pixels without a group into one that lets everything through.
void addCleanGroup(PixelGroups& contamination) {
    // The new group gets the old count as its number: with groups 0 to 2 it becomes 3, and the
    // count 4. The count is therefore raised last. Afterwards no pixel here is left at -1, whereas
    // in the quantum efficiency -1 stays and marks a pixel that detects nothing.
    for (std::vector<int>& column : contamination.group)
        std::ranges::replace(column, -1, static_cast<int>(contamination.count));
    for (std::vector<double>& transmission : contamination.transmission) transmission.push_back(1);
    ++contamination.count;
}

PixelGroups contaminationOf(const EfficiencyQuery& query) {
    const std::string& file = query.contamifile;
    if (text::isNone(file)) return unhindered(query);
    const Curves crossSections = readSpectra(file, "SIGMA");
    // One abundance for each element that SIGMA lists, 1 where the user gives none.
    const std::vector<double> ones(crossSections.values.front().size(), 1);
    const std::vector<double> abundances = listOr(query.abund, ones, "abund", file);
    // The densities are read from the file even when the user gives his own, since their number is
    // needed to check his list.
    const std::vector<double> densities =
        listOr(query.cols, densitiesAt(query.time, file), "cols", file);
    // Covering factors are shares of a pixel's area, so they may not exceed 1.
    const std::vector<double> covered =
        listOr(query.covfac, std::vector<double>(densities.size(), 1), "covfac", file, 1);

    const double factor = crossSectionFactor(file);
    PixelGroups contamination{.count = static_cast<long>(densities.size())};
    contamination.group = readGroups(file, query, contamination.count);
    for (const double energy : query.energies) {
        const std::vector<double> sigma = crossSections.at(energy);
        // Sums over the elements what a unit of density absorbs at this energy. It is the same for
        // all groups, which differ only in density and covering.
        double absorption = 0;
        for (std::size_t i = 0; i < sigma.size(); ++i)
            absorption += abundances[i] * sigma[i] * factor;
        std::vector<double>& transmission = contamination.transmission.emplace_back();
        // The uncovered part lets everything through, the covered part follows the exponential
        // law. If half is covered and density times absorption is 0.693, this gives 0.5 + 0.5 *
        // 0.5 = 0.75. A covering of 0 gives 1 at any density.
        for (std::size_t group = 0; group < densities.size(); ++group)
            transmission.push_back(1 - covered[group] +
                                   covered[group] * std::exp(-densities[group] * absorption));
    }
    addCleanGroup(contamination);
    return contamination;
}

// Multiplies each group by the filter's transmission at the same energy, so 0.8 behind a filter of
// 0.5 becomes 0.4. Only the first value of the filter is used, hence all groups are dimmed alike.
// The energies must be those for which the detector's rows were made.
void putBefore(PixelGroups& detector, const std::string& filterFile,
               const std::vector<double>& energies) {
    const Curves filter = readSpectra(filterFile, "TRANSMISSION");
    checkShares(filter, filterFile, "TRANSMISSION");
    for (std::size_t i = 0; i < energies.size(); ++i)
        for (double& transmission : detector.transmission[i])
            transmission *= filter.at(energies[i]).front();
}

/// 1 for every pixel where the file has no such image. Pixels that detect nothing need no share.
Image<double> readFreeShares(const std::string& file, const EfficiencyQuery& query,
                             const Image<int>& group) {
    if (!qorfits::HDUExists(qorfits::OpenFile(file), "OPEN"))
        return Image<double>(query.numdetx, std::vector<double>(query.numdety, 1));
    // A pixel with group -1 may keep its NaN in the returned image, so users of the shares have to
    // go by the group first.
    Image<double> shares = readPixels(file, "OPEN", query.numdetx, query.numdety);
    for (long x = 0; x < query.numdetx; ++x)
        for (long y = 0; y < query.numdety; ++y)
            if (std::isnan(shares[x][y]) && group[x][y] >= 0)
                fail(file + ", OPEN: a pixel has no value");
    return shares;
}

}  // namespace

Efficiencies zrpefficiencies(const EfficiencyQuery& query) {
    return {.qe = quantumEfficiency(query), .contamination = contaminationOf(query)};
}

Efficiencies qmvefficiencies(const EfficiencyQuery& query, const CalorimeterFilters& filters) {
    // Starts from the quantum efficiency and the contamination that both detectors share. Filters
    // are then put before the former, which leaves its groups unchanged.
    Efficiencies result = zrpefficiencies(query);
    const Image<double> free(query.numdetx, std::vector<double>(query.numdety, 1));
    // Pixels count as fully free until a filter or the gate valve is found to be in use.
    result.gatevalvepixeltrans = result.filterpixeltrans = free;
    if (!text::isNone(filters.obffile)) putBefore(result.qe, filters.obffile, query.energies);
    // A filter whose name starts with OPEN, in upper or lower case, takes nothing away, so its
    // file isn't read and the height and radius aren't set from it.
    if (!qorgen::strtoupper(filters.filter).starts_with("OPEN") && !text::isNone(filters.fwfile)) {
        putBefore(result.qe, filters.fwfile, query.energies);
        // HEIGHT and RADIUS are keywords of the table that holds the transmission, so that table
        // has to be selected before they are read.
        const qorfits::OpenFile table(filters.fwfile);
        qorfits::selectTable(table);
        result.filterheight = qorfits::getKeyValDbl(table, "HEIGHT");
        result.filterradius = qorfits::getKeyValDbl(table, "RADIUS");
        // The groups passed are those of the quantum efficiency. In those of the contamination the
        // mark -1 has been replaced, and the pixels that detect nothing couldn't be told.
        result.filterpixeltrans = readFreeShares(filters.fwfile, query, result.qe.group);
    }
    // The valve counts only when it is closed and has a file. It is multiplied on top of the
    // filters already applied, while its free shares are kept in an image of their own.
    if (filters.gatevalveclosed && !text::isNone(filters.gatevalvefile)) {
        putBefore(result.qe, filters.gatevalvefile, query.energies);
        result.gatevalvepixeltrans = readFreeShares(filters.gatevalvefile, query, result.qe.group);
    }
    return result;
}

}  // namespace merzoq
