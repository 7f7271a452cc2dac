/*
 * Turns the scattering densities of a file into cumulative sums for each energy and incident
 * angle. A first pass over the extensions reads column names and angle axes, and checkAgreement
 * compares them before the second pass reads the far larger probabilities. The open table has one
 * current extension, which the helpers share, so moveTo must come before whatever reads from it.
 * Column index 0 means column 2 of the file throughout, since the energies stand in the first.
 */
#include "scattering.h"

#include <algorithm>
#include <cmath>

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"
#include "mirrortools/fitscheck.h"
#include "mirrortools/inputtable.h"
#include "utilities.h"

using mirrortools::checkForFITSError, mirrortools::InputTable;
using qorlog::fail;

namespace model {
namespace {

const std::string energyColumnAction = "getting energy column number in";

/// Whose scattering a column describes.
enum surfaces_e { BACK_SIDES, BLADES, FRONT_SIDES };

/// The columns of an extension by what they describe, and the one that speaks for the others: the
/// first for back sides and blades, whose further ones count as front sides, and the last for
/// those.
struct Extension {
    // By column index, like the names and profiles of the same extension.
    std::vector<surfaces_e> surfaces;
    // Points into the extension's vector of profiles, which mustn't grow any more; null where
    // there is no such column.
    const ScatteringProfile* reference[3] = {};
};

// The answer depends on the columns classified before, so they must come in file order with
// reference updated after each. Of two columns with BACK in their names, the first is for back
// sides and the second for front sides, unless it also has PCOL.
surfaces_e classify(const std::string& column, const Extension& extension) {
    if (!extension.reference[BACK_SIDES] && containsNoCase(column, "BACK")) return BACK_SIDES;
    if (!extension.reference[BLADES] && containsNoCase(column, "PCOL")) return BLADES;
    return FRONT_SIDES;
}

std::string formatError(const InputTable& table) {
    return "The scattering file <" + table.name() + "> must be formatted correctly. ";
}

/// False behind the last extension.
bool moveTo(const InputTable& table, int extension) {
    int status = 0;
    // Index 0 is number 2 for CFITSIO, which counts the primary array as 1.
    const bool isThere = fitscalls::moveTo(table.file(), extension + 2, &status);
    checkForFITSError(status, "moving to extension in", table.name());
    return isThere;
}

std::string columnName(const InputTable& table, int column) {
    int status = 0;
    char name[FLEN_VALUE] = "", number[FLEN_VALUE] = "";
    std::snprintf(number, sizeof number, "%d", column);
    // CFITSIO searches by a name template, and a number in it selects the column at that place.
    // The call writes to column, which is a copy, so the caller's loop isn't disturbed.
    fits_get_colname(table.file(), CASEINSEN, number, name, &column, &status);
    checkForFITSError(status, "getting column name in", table.name());
    return name;
}

ScatteringProfile readAxes(const InputTable& table, int column) {
    int status = 0, numAxes = 0;
    // The first axis varies fastest in FITS, so the densities of one incident angle lie together:
    // sizes of 100 and 5 mean 5 runs of 100 scattering angles.
    long sizes[2] = {};
    fits_read_tdim(table.file(), column, 2, &numAxes, sizes, &status);
    checkForFITSError(status, "reading TDIMn keyword in", table.name());
    if (numAxes < 2 || sizes[0] < 1 || sizes[1] < 1)
        fail(formatError(table) + "Column " + toString(column) +
             " needs an axis of scattering angles and one of incident angles.");
    ScatteringProfile profile;
    // Builds the keywords from axis and column: for axis 1 of column 3 they are 1CRVL3 and 1CDLT3.
    const auto bins = [&](const std::string& axis, long count) {
        const std::string number = toString(column);
        const AngleBins angles{table.number(axis + "CRVL" + number),
                               table.number(axis + "CDLT" + number), count};
        // Written so that a NaN step fails as well; the sum is finite only if start and step are.
        if (!(angles.m_delta > 0 && std::isfinite(angles.m_first + angles.m_delta)))
            fail(formatError(table) + axis + "CDLT" + number + " must be positive.");
        return angles;
    };
    profile.m_scatteringAngles = bins("1", sizes[0]);
    profile.m_incidentAngles = bins("2", sizes[1]);
    return profile;
}

/// Finds out what the current extension holds, without its probabilities.
Extension readLayout(const InputTable& table, std::vector<std::string>& names,
                     std::vector<ScatteringProfile>& profiles) {
    int status = 0, columns = 0;
    fits_get_num_cols(table.file(), &columns, &status);
    checkForFITSError(status, "getting number of columns in", table.name());
    // The other functions find a column by adding 2 to its index, which holds only with the
    // energies in front.
    if (table.columnNumber("ENERGY", energyColumnAction) != 1)
        fail("'Energy' must be first column in scattering file");
    for (int column = 2; column <= columns; ++column) {
        names.push_back(columnName(table, column));
        profiles.push_back(readAxes(table, column));
    }
    Extension extension;
    // A loop of its own, because push_back above may move the profiles and would leave earlier
    // pointers dangling.
    for (size_t i = 0; i < names.size(); ++i) {
        const surfaces_e surfaces = classify(names[i], extension);
        extension.surfaces.push_back(surfaces);
        // Later front sides replace earlier ones here. For the other two this happens once, as
        // classify doesn't return them again when they are set.
        extension.reference[surfaces] = &profiles[i];
    }
    return extension;
}

/// What differs between two columns that must have the same angles, as a part of the message; empty
/// when nothing does.
std::string difference(const ScatteringProfile& a, const ScatteringProfile& b) {
    // Values are compared exactly, and the first difference found is the one reported.
    const AngleBins &scatteredA = a.m_scatteringAngles, &scatteredB = b.m_scatteringAngles;
    const AngleBins &incidentA = a.m_incidentAngles, &incidentB = b.m_incidentAngles;
    if (scatteredA.m_count != scatteredB.m_count) return "scattering angle dimensions";
    if (incidentA.m_count != incidentB.m_count) return "incident angle dimensions";
    if (scatteredA.m_first != scatteredB.m_first)
        return "scattering angle start values, in keyword 1CRVLnn,";
    if (scatteredA.m_delta != scatteredB.m_delta)
        return "scattering angle delta values, in keyword 1CDLTnn,";
    if (incidentA.m_first != incidentB.m_first)
        return "incident angle start values, in keyword 2CRVLnn,";
    if (incidentA.m_delta != incidentB.m_delta)
        return "incident angle delta values, in keyword 2CDLTnn,";
    return "";
}

/// Back sides and blades have the same angles in all extensions, front sides within each.
void checkAgreement(const InputTable& table, const std::vector<Extension>& extensions,
                    const std::vector<std::vector<ScatteringProfile>>& profiles) {
    // Besides refusing mixed files, this lets the comparison below use the first extension's
    // reference without a test for null.
    for (const surfaces_e surfaces : {BACK_SIDES, BLADES}) {
        const auto has = [surfaces](const Extension& e) {
            return e.reference[surfaces] != nullptr;
        };
        if (std::any_of(extensions.begin(), extensions.end(), has) &&
            !std::all_of(extensions.begin(), extensions.end(), has))
            fail(formatError(table) + "A column for the " +
                 (surfaces == BACK_SIDES ? "back of the foils" : "precollimator") +
                 " must be in each extension if it is in any extension.");
    }
    // In the order of surfaces_e, whose values are the indices.
    const char* const names[] = {"back-side", "precollimator", "front-side"};
    for (size_t i = 0; i < extensions.size(); ++i)
        for (const surfaces_e surfaces : {BACK_SIDES, BLADES, FRONT_SIDES})
            for (size_t column = 0; column < profiles[i].size(); ++column) {
                if (extensions[i].surfaces[column] != surfaces) continue;
                // Never null in use: a column of this kind exists in extension i, so for back
                // sides and blades the first extension has one too, and front sides are compared
                // within their own.
                const Extension& standard = extensions[surfaces == FRONT_SIDES ? i : 0];
                const std::string differing =
                    difference(profiles[i][column], *standard.reference[surfaces]);
                if (!differing.empty())
                    fail(formatError(table) + "All " + names[surfaces] + " " + differing +
                         " must match.");
            }
}

/// Where a run of densities stands in the file.
struct RunPlace {
    // Both count from 0, as does incidentBin; failPadding converts them to the numbers in the
    // file. Extension 0, column 1 and bin 4 are reported as 2, 3 and 5.
    int extension, column;
    long incidentBin;
};

[[noreturn]] void failPadding(const std::string& start, const RunPlace& place,
                              const std::string& values) {
    fail(start + "  Extension " + toString(place.extension + 2) + ", column " +
         toString(place.column + 2) + " does not have any " + values +
         " the angle bins for incident angle bin " + toString(place.incidentBin + 1));
}

// Both stay -1 for a run without any probability.
struct RunEnds {
    int first = -1, last = -1;  ///< bins with a probability
};

/// Sums up a run's densities; negative ones are padding.
RunEnds sumUp(const double* densities, const AngleBins& angles, const RunPlace& place,
              double* sums) {
    // Padding has to be negative; a run may hold two zeros at most, such as one on each side of
    // its probabilities.
    if (std::count(densities, densities + angles.m_count, 0.) > 2)
        fail("Incorrect scattering file format (too many zeros)");
    RunEnds ends;
    for (int bin = 0; bin < angles.m_count; ++bin) {
        // Skips zeros, padding and NaN alike.
        if (!(densities[bin] > 0)) continue;
        if (ends.first < 0) ends.first = bin;
        ends.last = bin;
    }
    // An empty run is allowed and needs no padding; its sums remain as the caller set them.
    if (ends.first < 0) return ends;
    if (ends.first == 0) failPadding("", place, "'-1' values to pad before");
    if (ends.last == angles.m_count - 1)
        failPadding("The scattering file is formatted incorrectly.", place,
                    "'0' then '-1' values to pad after");
    // Densities -1, 0, 2, 4, 0, -1 with a step of 0.1 have their ends at bins 2 and 3 and give the
    // sums 0, 0, 0.2, 0.6, 0, 0. Bins behind the last aren't written, so the total is at ends.last
    // and not at the end of the run. It isn't scaled to 1 here.
    double sum = 0;
    for (int bin = ends.first; bin <= ends.last; ++bin) {
        // A gap between probabilities adds nothing but still gets the sum so far, so the sums
        // don't fall between the two ends.
        if (densities[bin] > 0) sum += densities[bin] * angles.m_delta;
        sums[bin] = sum;
    }
    return ends;
}

/// Undefined densities are no probability. Infinite ones, which CFITSIO takes for undefined, would
/// send photons nowhere.
void refuseInfinite(const InputTable& table, int column, long row, vector1Ddbl densities) {
    int status = 0;
    // Without a null value CFITSIO doesn't replace anything, so infinities arrive as they are. The
    // copied vector serves as the buffer, and the caller's densities keep their NaN.
    fits_read_col(table.file(), TDOUBLE, column, row, 1, densities.size(), nullptr,
                  densities.data(), nullptr, &status);
    if (std::ranges::any_of(densities, [](double density) { return std::isinf(density); }))
        fail(formatError(table) + "Column " + toString(column) + " has an infinite probability.");
}

void readProbabilities(const InputTable& table, int extension, int column, long numEnergies,
                       ScatteringProfile& profile) {
    const AngleBins& angles = profile.m_scatteringAngles;
    const long runs = profile.m_incidentAngles.m_count, cell = angles.m_count * runs;
    // Ordered by energy, incident angle and scattering angle. With 3 runs of 4 bins a cell has 12
    // numbers, and run 2 of row 1 starts at 12 + 8 = 20. The zeros are what sumUp leaves outside a
    // run's ends.
    profile.m_cumScatProb.assign(numEnergies * cell, 0);
    for (long row = 0; row < numEnergies; ++row) {
        int status = 0;
        const vector1Ddbl densities =
            fitscalls::readCell<double>(table.file(), column + 2, row + 1, cell, NAN, &status);
        checkForFITSError(status, "reading scattering probability data in", table.name());
        // Undefined and infinite densities both come back as NaN, so only a second reading can
        // tell them apart.
        if (std::ranges::any_of(densities, [](double density) { return std::isnan(density); }))
            refuseInfinite(table, column + 2, row + 1, densities);
        for (long run = 0; run < runs; ++run) {
            const long start = run * angles.m_count;
            const RunEnds ends = sumUp(&densities[start], angles, {extension, column, run},
                                       &profile.m_cumScatProb[row * cell + start]);
            // Appended run by run, so the index is row * runs + run. The profile must come with
            // both lists empty.
            profile.m_firstNonZeroScatProb.push_back(ends.first);
            profile.m_lastNonZeroScatProb.push_back(ends.last);
        }
    }
}

}  // namespace

void readScatteringFile(const Param& param, Scattering& scat) {
    const InputTable table(param.m_scatterfile);
    moveTo(table, 0);
    table.checkOrigin("scattering", param.m_telescop, param.m_instrume);
    table.columnNumber("ENERGY", energyColumnAction);
    table.requireRows();
    // Taken from the first extension alone. Their number is also how many rows are read from the
    // other extensions, whose rows must stand for the same energies.
    scat.m_energies = table.numbers("ENERGY", "keV");
    scat.m_numEnergies = scat.m_energies.size();

    std::vector<Extension> extensions;
    // Growing the outer vectors moves the inner ones without moving their elements, so the
    // pointers in earlier extensions stay valid.
    for (int i = 0; moveTo(table, i); ++i)
        extensions.push_back(
            readLayout(table, scat.m_columnNames.emplace_back(), scat.m_profiles.emplace_back()));
    scat.m_numExtensions = extensions.size();
    checkAgreement(table, extensions, scat.m_profiles);
    for (int i = 0; i < scat.m_numExtensions; ++i) {
        // The first pass has left the table elsewhere, so each extension must be made current
        // again.
        moveTo(table, i);
        for (size_t column = 0; column < scat.m_profiles[i].size(); ++column)
            readProbabilities(table, i, column, scat.m_numEnergies, scat.m_profiles[i][column]);
    }
}

}  // namespace model
