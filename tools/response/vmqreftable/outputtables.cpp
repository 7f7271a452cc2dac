/*
 * Lays out and fills the two result tables of a run. Old tables of the same names are removed,
 * then both new ones are created with their keywords, and their HDU numbers are remembered.
 * writeMassAbsorption goes to its own table and fills it column by column, while
 * writeProbabilities writes one row to whatever HDU is current, so the caller must have moved to
 * m_reflectivityHDU. The column order set at creation has to match the order in which values are
 * written.
 */
#include "outputtables.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"
#include "parametervalues/choice.h"
#include "qorlog.h"
#include "text/numbers.h"
#include "text/text.h"
#include "zwutils.h"

using qorlog::fail;

namespace vmqreftable {
namespace {

// Also the value of CCNM0001. The check of outext in parameters.cpp spells the same name out, so
// the two must be changed together.
const std::string absorptionTable = "MASS_ABSORPTION";
const std::string precollimatorMaterial = "Al";

/// The column in the mass absorption table; the first one holds the energies.
size_t absorptionColumn(size_t material) { return material + 2; }

// Photons are held in eV and the tables are in keV: 1500 becomes 1.5.
double inkeV(const Photon& photon) { return photon.m_energy * 0.001; }

/// A group's or material's number in the names of columns and keywords.
std::string twoDigits(size_t number) { return (number < 10 ? "0" : "") + std::to_string(number); }

// Both tables get these. A keyword new to the header is appended, so the COMMENT card written next
// stands right behind it and explains it; the keyword itself gets no comment.
void writeFileKeywords(const Param& param, ReflectivityFile& file) {
    const struct {
        const char* key;
        std::string value;
        const char* comment;
    } files[] = {
        {"FILENAME", qorlog::strip_path(file.name()), "Filename"},
        {"ATOMFILE", qorlog::strip_path(param.m_atomicfile),
         "ATOMFILE = Input atomic data file used"},
        {"EDGEFILE", "NONE", "EDGEFILE = Input atomic edge data file used"},
        {"ENRGFILE", qorlog::strip_path(param.m_energyfile), "ENRGFILE = Input energy file used"},
        {"ANGLFILE", qorlog::strip_path(param.m_anglefile), "ANGLFILE = Input angle file used"},
        {"SCATFILE", qorlog::strip_path(param.m_atmscafile),
         "SCATFILE = Input atomic scattering data file used"},
        {"ATMSCTNG", param.m_atmsctng, "ATMSCTNG = Extension used in atomic scattering data file"},
        {"MIRRFILE", qorlog::strip_path(param.m_mirrorfile),
         "MIRRFILE = Input telescope definition file used"},
    };
    for (const auto& [key, value, comment] : files) {
        file.writeText(key, value);
        file.writeComment(comment);
    }
}

// Called for both tables, on the current HDU. The photon list must not be empty, and as the range
// is read from its first and last entry, it covers the grid only when the energies are in order.
void writeCalibrationKeywords(const Param& param, const Surface& surface, const Energy& energy,
                              ReflectivityFile& file) {
    const std::string range = "ENERG(" + text::precise(energy.m_photons.front().m_energy) + "-" +
                              text::precise(energy.m_photons.back().m_energy) + ")eV";
    const bool isMultilayer =
        std::ranges::any_of(surface.m_groups, [](const Group& g) { return g.m_numFilms > 0; });
    file.writeText("CCLS0001", "BCF", "Basic calibration file");
    file.writeText("CDTP0001", "DATA", "Calibration file contains data");
    file.writeText("CVSD0001", param.m_validdate, "UTC date when file should be first used");
    file.writeText("CVST0001", param.m_validtime, "UTC time when file should be first used");
    file.writeText("CBD10001", range, "Energy range used");
    file.writeText("TELESCOP", param.m_telescop, "Mission name");
    file.writeText("INSTRUME", param.m_instrume, "Instrument name");
    if (surface.m_detnam != noDetector)
        file.writeText("DETNAM", surface.m_detnam, "Telescope name");
    file.writeText("ORIGIN", "QURM/VZOD", "Origin of the file");
    file.writeText("CREATOR", "vmqreftable", "Software that created this file");
    fits_write_date(file.file(), file.status());
    fits_update_key_log(file.file(), "MULTLAYR", isMultilayer,
                        "Is reflecting surface a multilayer coating", file.status());
    writeFileKeywords(param, file);
    file.check("writing keywords to");
}

// Both tables end with this, and its check also reports failures of keywords written just before
// it, such as NMATERIA in the absorption table.
void writeVersionKeyword(ReflectivityFile& file) {
    file.writeText("VERSION", "v1.07", "Version number of vmqreftable code");
    ZWpar_stamp(file.file(), 0, file.status());
    file.check("writing keywords to");
}

void writeSubstrateKeywords(const std::vector<Material>& materials, ReflectivityFile& file) {
    const auto isSubstrate = [](const Material& m) { return m.m_substratecount > 0; };
    const auto precollimator =
        std::ranges::find(materials, precollimatorMaterial, &Material::m_name);
    file.writeWhole("NMATERIA", materials.size(), "Number of materials with mass absorption coeff");
    file.writeWhole("NSUBSTRA", std::ranges::count_if(materials, isSubstrate),
                    "Number of unique substrate materials in mirror foils");
    file.writeComment(
        "The index in the following keywords refers to the column number in the mass absorption "
        "extension. Index 2 refers to the second column, which is mabscoef1 for substrate 1, etc.");
    // Materials start at column 2, so 0 is free to mean that no material is named Al. With Al as
    // the third material the value is 4.
    file.writeWhole(
        "PCOLMTRL",
        precollimator == materials.end() ? 0 : absorptionColumn(precollimator - materials.begin()),
        "Precollimator material index number");
    // Substrates are numbered on their own, without gaps. If the materials are a film and then two
    // substrates, SUBSTR1 is 3 and SUBSTR2 is 4.
    int substrate = 0;
    for (size_t i = 0; i < materials.size(); ++i) {
        if (!isSubstrate(materials[i])) continue;
        const std::string number = std::to_string(++substrate);
        file.writeWhole("SUBSTR" + number, absorptionColumn(i),
                        "Index of material for substrate " + number);
        // The factor turns Angstrom into mm, so 2000000 becomes 0.2. The 3 asks for three decimals
        // in exponent form.
        fits_update_key_dbl(file.file(), ("SUBTHK" + number).c_str(),
                            materials[i].m_substratethickness * 1e-7, 3,
                            ("[mm] Thickness of substrate " + number).c_str(), file.status());
    }
}

// Columns are Energy, Angle and then a pair for each group: group 1 has 3 and 4, group 2 has 5 and
// 6. writeProbabilities relies on this order.
int createReflectivityTable(const Param& param, const Energy& energy, const Angle& angle,
                            const Surface& surface, ReflectivityFile& file) {
    // One cell holds a value for each angle, so 100 angles give the format "100D".
    const std::string list = std::to_string(angle.m_angle.size()) + "D";
    std::vector<ReflectivityFile::Column> columns{{"Energy", "1D", "keV", "Energy"},
                                                  {"Angle", list, "rad", "Angle of incidence"}};
    for (size_t group = 1; group <= surface.m_groups.size(); ++group)
        for (const auto& [name, meaning] :
             {std::pair("RefProb", "reflection"), std::pair("TranProb", "transmission")})
            columns.push_back(
                {name + twoDigits(group), list, "",
                 "Probability of " + std::string(meaning) + " for group " + std::to_string(group)});
    const int hdu = file.createTable(param.m_outext, energy.m_photons.size(), columns);
    file.writeText("CDES0001", param.m_desc, "Description");
    file.writeText("CCNM0001", "REFLECT-TRANS", "Type of calibration data");
    writeCalibrationKeywords(param, surface, energy, file);
    file.writeWhole("NGROUPS", surface.m_groups.size(), "Number of mirror groups on this surface");
    const std::string_view model =
        parametervalues::choiceOf("roughmodel", param.m_roughmodel, {"NC", "DW", "NONE"}, "NONE");
    // The user's spelling is kept if it differs from the chosen model only in case. Otherwise the
    // header shows the model chosen instead of the name that was given.
    const bool isUnderstood = text::isEqualNoCase(model, param.m_roughmodel);
    file.writeText(param.m_roughkey, isUnderstood ? param.m_roughmodel : std::string(model),
                   "Roughness model used");
    writeSubstrateKeywords(surface.m_materials, file);
    file.check("writing keywords to");
    writeVersionKeyword(file);
    return hdu;
}

int createAbsorptionTable(const Param& param, const Energy& energy, const Surface& surface,
                          ReflectivityFile& file) {
    const std::vector<Material>& materials = surface.m_materials;
    // FITS keyword names have at most 8 characters: MATERI and DENSIT leave two for the number,
    // and MATERI100 would have 9.
    if (materials.size() > 99)
        fail("Cannot have more than 99 materials for mass absorption coefficients.");
    std::vector<ReflectivityFile::Column> columns{{"Energy", "1D", "keV", "Energy"}};
    for (size_t number = 1; number <= materials.size(); ++number)
        columns.push_back({"mabscoef" + twoDigits(number), "1D", "cm**2 / g",
                           "Mass absorption coefficient for material " + std::to_string(number)});
    const int hdu = file.createTable(absorptionTable, energy.m_photons.size(), columns);
    for (size_t i = 0; i < materials.size(); ++i) {
        const std::string number = twoDigits(i + 1);
        file.writeText("MATERI" + number, materials[i].m_name, "name of this material");
        // The negative count asks CFITSIO for up to 15 significant digits in general format, not
        // for a fixed number of decimals.
        fits_update_key_dbl(file.file(), ("DENSIT" + number).c_str(), materials[i].m_density, -15,
                            "[g / cm**3] density of this material", file.status());
    }
    file.writeText("CDES0001", "Mass absorption coefficients", "Description");
    file.writeText("CCNM0001", absorptionTable, "Type of calibration data");
    writeCalibrationKeywords(param, surface, energy, file);
    file.writeWhole("NMATERIA", materials.size(), "Number of materials in this extension");
    writeVersionKeyword(file);
    return hdu;
}

}  // namespace

// Both old tables go before either new one is made. Deleting an HDU renumbers those behind it, so
// a number taken before a deletion could point to the wrong table. On return the absorption table
// is the current HDU.
Output initialize_output(const Param& param, const Energy& energy, const Angle& angle,
                         const Surface& surface) {
    Output output{ReflectivityFile(param.m_outfile)};
    ReflectivityFile& file = output.m_file;
    file.removeOld(param.m_outext, "desired HDU already exists in file");
    file.removeOld(absorptionTable, "mass absorption HDU already exists in file");
    output.m_reflectivityHDU = createReflectivityTable(param, energy, angle, surface, file);
    output.m_absorptionHDU = createAbsorptionTable(param, energy, surface, file);
    return output;
}

// The constants are indexed by energy, then by material, and need an entry for each photon. They
// can't be empty, since the first entry tells the number of materials.
void writeMassAbsorption(const Energy& energy,
                         const std::vector<std::vector<OpticalConstants>>& constants,
                         Output& output) {
    ReflectivityFile& file = output.m_file;
    file.moveTo(output.m_absorptionHDU);
    file.check("moving to mass absorption extension in");
    const auto writeColumn = [&](size_t column, const auto& valueAt) {
        std::vector<double> values;
        for (size_t i = 0; i < constants.size(); ++i) values.push_back(valueAt(i));
        file.writeNumbers(column, 1, values);
    };
    writeColumn(1, [&](size_t i) { return inkeV(energy.m_photons[i]); });
    for (size_t material = 0; material < constants[0].size(); ++material)
        writeColumn(absorptionColumn(material),
                    [&](size_t i) { return constants[i][material].m_massAbsorption; });
    file.check("writing data to");
    // Checksums cover the data, so they come after the last column.
    file.writeDateAndChecksums();
}

// The groups must follow the order of the surface's groups, and their lists must be as long as the
// angle list: CFITSIO would carry extra values over into the next row.
void writeProbabilities(const Energy& energy, size_t index, const Angle& angle,
                        const std::vector<Probabilities>& groups, Output& output) {
    ReflectivityFile& file = output.m_file;
    // The index counts from 0, FITS rows from 1.
    const size_t row = index + 1;
    file.writeNumbers(1, row, {inkeV(energy.m_photons[index])});
    file.writeNumbers(2, row, angle.m_angle);
    int column = 3;
    for (const Probabilities& group : groups) {
        file.writeNumbers(column++, row, group.m_reflection);
        file.writeNumbers(column++, row, group.m_transmission);
    }
    file.check("writing data to");
}

}  // namespace vmqreftable
