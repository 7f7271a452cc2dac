/*
 * Turns the plain values of a TestTelescope into the FITS files that the ray-trace tool reads. The
 * constructor computes the mirrors, addBlades derives blades from them, and the caller may then
 * change any member. Nothing is written before writeTelescope, which builds the tables from the
 * values of that moment and returns the parameters that name the files. Foils refer to
 * reflectivities and scattering by name, so the names in a foil and in the table columns have to
 * agree.
 */
#include "testtelescope.h"

#include <cmath>
#include <numbers>

namespace {

FitsTable withMission(FitsTable table) {
    return table.key("TELESCOP", std::string("QORVAN"))
        .key("INSTRUME", std::string("XRT1"))
        .key("DETNAM", std::string("MIRROR1"));
}

// Mirrors and blades share these columns. The values of a row go by position, so a new column
// needs its value at the same place in the row below.
FitsTable foilTable(const std::string& extension, const std::vector<TestFoil>& foils) {
    FitsTable table(extension, {{"LAYER", "1J"},        {"ASSEMBLY", "1J"},    {"NUMBER", "1J"},
                                {"SECTORNUMBER", "1J"}, {"SECTORSHIFT", "1D"}, {"SYSTILT", "1D"},
                                {"SYSTWIST", "1D"},     {"FUNCTION", "1J"},    {"SCATTER", "30A"},
                                {"FREFLECT", "30A"},    {"BREFLECT", "30A"},   {"FSTART", "1D"},
                                {"FEND", "1D"},         {"TOPINR", "1D"},      {"TOPOUTR", "1D"},
                                {"BOTINR", "1D"},       {"BOTOUTR", "1D"},     {"TOPD", "1D"},
                                {"BOTD", "1D"},         {"SCROSS", "1L"},      {"ECROSS", "1L"}});
    for (const TestFoil& foil : foils)
        table.row({foil.layer,    foil.assembly, foil.number,   foil.sectorNumber, foil.sectorShift,
                   foil.sysTilt,  foil.sysTwist, foil.function, foil.scatter,      foil.freflect,
                   foil.breflect, foil.fstart,   foil.fend,     foil.topInR,       foil.topOutR,
                   foil.botInR,   foil.botOutR,  foil.topD,     foil.botD,         foil.sCross,
                   foil.eCross});
    return table;
}

FitsTable mirrorTable(const TestTelescope& telescope) {
    // The height ranges repeat what the constructor gives the foils: 5600 to 5700 mm for the
    // primary and 5500 to 5600 mm for the secondary. Change both together.
    const double junction = TestTelescope::focalLength, length = TestTelescope::foilLength;
    return withMission(foilTable("MIRROR", telescope.mirrors))
        .key("FOCALLEN", junction)
        .key("PMINRAD", telescope.innerHousing)
        .key("PMAXRAD", telescope.outerHousing)
        .key("PRIMZMIN", junction)
        .key("PRIMZMAX", junction + length)
        .key("HXPRSHFT", telescope.primaryShift)
        .key("HYPRSHFT", 0.0)
        .key("SECDZMIN", junction - length)
        .key("SECDZMAX", junction)
        .key("HXSRSHFT", telescope.secondaryShift)
        .key("HYSRSHFT", 0.0)
        .key("TLTPVPRI", 0.5)
        .key("TLTPVSEC", 0.5);
}

// Needs at least one blade. The first one stands for all in the height range, since addBlades puts
// them all at the same heights.
FitsTable bladeTable(const TestTelescope& telescope) {
    return foilTable("COLLIMATOR", telescope.blades)
        .key("PCOLZMIN", telescope.blades[0].botD)
        .key("PCOLZMAX", telescope.blades[0].topD)
        .key("HXPCSHFT", 0.0)
        .key("HYPCSHFT", 0.0)
        .key("TLTPVPCL", 0.5);
}

// Writes three rows for each segment, one for each component, and all carry the same displacement.
// Four segments make twelve rows.
FitsTable segmentTable(const TestTelescope& telescope) {
    FitsTable table("SEGMENT", {{"SEGMENT", "1J"},
                                {"STARTANGLE", "1D"},
                                {"ENDANGLE", "1D"},
                                {"COMPONENT", "1J"},
                                {"DELTAX", "1D"},
                                {"DELTAY", "1D"},
                                {"DELTAZ", "1D"},
                                {"DELTATX", "1D"},
                                {"DELTATY", "1D"},
                                {"DELTATZ", "1D"}});
    const auto& [x, y, z, aboutX, aboutY, aboutZ] = telescope.displacement;
    // These angles are in degrees, whereas the foils' start and end angles are in radians. The
    // floating-point 360 keeps the division from being cut to an integer: 7 segments are 51.43
    // degrees wide, not 51.
    const double width = 360. / telescope.segments;
    for (int segment = 1; segment <= telescope.segments; ++segment)
        for (int component = 1; component <= 3; ++component)
            table.row({segment, (segment - 1) * width, segment * width, component, x, y, z, aboutX,
                       aboutY, aboutZ});
    return table;
}

FitsTable structureTable(const TestTelescope& telescope) {
    FitsTable table("AZIMUTHALSTRUCT", {{"OBJECT", "1J"},
                                        {"SUBOBJECT", "1J"},
                                        {"RMIN", "1D"},
                                        {"RMAX", "1D"},
                                        {"STARTANGLE", "1D"},
                                        {"ENDANGLE", "1D"},
                                        {"ZMIN", "1D"},
                                        {"ZMAX", "1D"},
                                        {"EFFDENSITY", "1D"},
                                        {"MABSINDEX", "1J", "", 0}});
    // All parts go under the same object and subobject number, so only their extents and materials
    // tell them apart.
    for (const TestStructure& part : telescope.structures)
        table.row({1, 1, part.rmin, part.rmax, part.startAngle, part.endAngle, part.zmin, part.zmax,
                   part.density, part.mabsIndex});
    return table;
}

FitsTable obstructionTable(const TestTelescope& telescope) {
    FitsTable table = withMission({"OBSTRUCT",
                                   {{"LAYER", "1J"},
                                    {"POLYNUM", "1J"},
                                    {"DISTANCE", "1D"},
                                    {"XVERTEX", "1D"},
                                    {"YVERTEX", "1D"}}});
    // Each vertex is a row of its own. The number, counted from 1, tells which vertices form one
    // outline, and their order in the outline is kept.
    int number = 0;
    for (const TestObstruction& obstruction : telescope.obstructions) {
        ++number;
        for (const auto& [x, y] : obstruction.outline) table.row({1, number, obstruction.z, x, y});
    }
    return table;
}

}  // namespace

// The radii must not be empty and should ascend, because the housing is put 5 mm inside the first
// and 5 mm outside the last. For 60 and 62 it reaches from 55 to 67 mm.
TestTelescope::TestTelescope(const std::vector<double>& radii, int segmentCount)
    : segments(segmentCount), innerHousing(radii.front() - 5), outerHousing(radii.back() + 5) {
    // In radians, a full turn shared evenly among the segments.
    const double width = 2 * std::numbers::pi / segments;
    for (int layer = 1; layer <= 2; ++layer)
        for (int segment = 0; segment < segments; ++segment)
            for (size_t shell = 0; shell < radii.size(); ++shell) {
                // A photon parallel to the axis is deflected by twice its grazing angle at each
                // mirror. With slopes of one and three times this angle both grazing angles are
                // equal, which makes four times the angle in all. That is the direction from the
                // junction at this radius to the focus, so the photon crosses the axis at z = 0. A
                // radius of 60 gives atan(60 / 5600) / 4 = 0.00268 rad.
                const double radius = radii[shell], angle = std::atan(radius / focalLength) / 4;
                // The primary widens upwards from the junction and the secondary narrows
                // downwards. For a radius of 60 the primary's top is at 60.268 and the secondary's
                // bottom at 59.196, while both have 60 where they meet.
                const double top = layer == 1 ? radius + foilLength * std::tan(angle) : radius;
                const double bottom =
                    layer == 1 ? radius : radius - foilLength * std::tan(3 * angle);
                const double z = layer == 1 ? focalLength : focalLength - foilLength;
                TestFoil foil;
                foil.layer = layer;
                foil.assembly = segment + 1;
                // Shells count from 1 again in each segment and layer, so a foil is only
                // identified by layer, assembly and number together.
                foil.number = shell + 1;
                foil.fstart = segment * width;
                foil.fend = (segment + 1) * width;
                foil.topInR = top;
                // The thickness is added outwards, which leaves the reflecting inner radii as
                // computed.
                foil.topOutR = top + thickness;
                foil.botInR = bottom;
                foil.botOutR = bottom + thickness;
                foil.topD = z + foilLength;
                foil.botD = z;
                // Neighbouring segments touch.
                foil.sCross = foil.eCross = true;
                mirrors.push_back(foil);
            }
}

// Works on the mirrors as they are now, so changes to them come first if the blades are to follow.
// A second call would add the same blades again.
void TestTelescope::addBlades() {
    for (const TestFoil& mirror : mirrors) {
        if (mirror.layer != 1) continue;
        // The copy keeps the segment, shell number and azimuth range of the primary foil below.
        TestFoil blade = mirror;
        blade.function = 1;
        blade.scatter = "PCOL";
        blade.freflect = blade.breflect = "BLADE";
        // Equal radii at top and bottom make an upright wall. It covers 0.05 to 0.1 mm outside the
        // mirror's inner edge, within the 0.2 mm of the foil, so photons parallel to the axis lose
        // no open aperture to it.
        blade.topInR = blade.botInR = mirror.topInR + thickness / 4;
        blade.topOutR = blade.botOutR = mirror.topInR + thickness / 2;
        // There is a gap of 10 mm above the mirror; the blades reach from 5710 to 5740 mm.
        blade.botD = mirror.topD + 10;
        blade.topD = mirror.topD + 40;
        blades.push_back(blade);
    }
}

// The shell range 1 to 1000 in SURFACE covers telescopes of up to 1000 radii, whose shells are
// numbered from 1.
std::vector<FitsTable> descriptionTables(const TestTelescope& telescope) {
    std::vector<FitsTable> tables{
        mirrorTable(telescope),
        FitsTable("SURFACE", {{"GROUP", "1J"},
                              {"FIRSTSHELL", "1J"},
                              {"LASTSHELL", "1J"},
                              {"LAYER", "1J"},
                              {"MATERIAL", "20A"},
                              {"DENSITY", "1D"},
                              {"THICKNESS", "1D"}})
            .key("NGROUPS", 1)
            .row({1, 1, 1000, 1, telescope.material, telescope.density, 100})
            .row({1, 1, 1000, -2, telescope.material, telescope.density, 300}),
        segmentTable(telescope)};
    // Without this check bladeTable would read the first of no blades.
    if (!telescope.blades.empty()) tables.push_back(bladeTable(telescope));
    if (!telescope.structures.empty()) tables.push_back(structureTable(telescope));
    return tables;
}

std::vector<FitsTable> frontTables(const TestTelescope& telescope) {
    const std::vector<double>& angles = telescope.angles;
    // A cell holds the values for all angles, so the format takes its count from the list: five
    // angles give 5D.
    const std::string list = std::to_string(angles.size()) + "D";
    FitsTable reflectivity = withMission({"REFLECTIVITY",
                                          {{"ENERGY", "1D", "keV"},
                                           {"ANGLE", list, "rad"},
                                           {"RefProb01", list},
                                           {"TranProb01", list}}});
    reflectivity.key("NGROUPS", 1)
        .key("MULTLAYR", false)
        .key("NMATERIA", 1)
        .key("NSUBSTRA", 0)
        .key("PCOLMTRL", 2);
    FitsTable absorption("MASS_ABSORPTION", {{"Energy", "1D", "keV"}, {"mabscoef01", "1D"}});
    absorption.key("NMATERIA", 1)
        .key("PCOLMTRL", 2)
        .key("DENSIT01", 10.0)
        .key("MATERI01", std::string("Gold"));
    // Both lists must be as long as the angles to fill their cells. Reflectivity is the same at
    // each angle, and nothing is transmitted.
    const std::vector<double> reflected(angles.size(), telescope.frontReflectivity);
    const std::vector<double> transmitted(angles.size(), 0);
    for (const double energy : telescope.energies) {
        reflectivity.row({energy, angles, reflected, transmitted});
        // Absorption falls with energy, from 100 at 0.5 keV to 6.25 at 8 keV. Both tables get a
        // row for the same energies.
        absorption.row({energy, 50 / energy});
    }
    return {reflectivity, absorption};
}

FitsTable reflectivityTable(const TestTelescope& telescope, const std::string& extension,
                            double reflectivity) {
    const int count = 181;
    FitsTable table = withMission(
        {extension, {{"ENERGY", "1D", "keV"}, {"REFPROB", std::to_string(count) + "D"}}});
    // The 2 at the end of each keyword is the number of the REFPROB column. Its 181 values are
    // 0.01 apart and so span 1.8.
    table.key("1CRVL2", 0.0).key("1CDLT2", 0.01);
    for (const double energy : telescope.energies)
        table.row({energy, std::vector<double>(count, reflectivity)});
    return table;
}

std::vector<FitsTable> scatteringTables(const TestTelescope& telescope) {
    // The four equal entries are one step of 1e-4 each, which together make the 4e-4 rad of even
    // scattering.
    const std::vector<double> run{-1, 1, 1, 1, 1, 0, -1};
    std::vector<double> cell = run;
    // The run is stored twice, to fill both rows of the 7 by 2 array that TDIM declares. FITS
    // stores the first axis fastest, so each run stays in one piece.
    cell.insert(cell.end(), run.begin(), run.end());
    FitsTable segment = withMission(
        {"SCATTERING",
         {{"ENERGY", "1D", "keV"}, {"FRONT", "14D"}, {"BACK", "14D"}, {"PCOL", "14D"}}});
    // The numbers are those of the FRONT, BACK and PCOL columns, which follow ENERGY. Moving a
    // column means changing them.
    for (const std::string column : {"2", "3", "4"})
        segment.key("TDIM" + column, std::string("(7,2)"))
            .key("1CRVL" + column, -1e-4)
            .key("1CDLT" + column, 1e-4)
            .key("2CRVL" + column, 0.0)
            .key("2CDLT" + column, 0.8);
    segment.row({1, cell, cell, cell});
    // The copies all have the same extension name, so only their position tells the segments
    // apart.
    return std::vector<FitsTable>(telescope.segments, segment);
}

// Later changes to the telescope don't reach the files. The names are fixed, so each telescope
// needs a folder of its own if several are to be kept.
std::vector<std::string> writeTelescope(const std::string& folder, const TestTelescope& telescope) {
    const auto path = [&](const std::string& name) { return folder + "/" + name + ".fits"; };
    const bool hasBlades = !telescope.blades.empty(),
               isObstructed = !telescope.obstructions.empty();
    writeFits(path("telescope"), descriptionTables(telescope));
    writeFits(path("front"), frontTables(telescope));
    writeFits(path("back"),
              {reflectivityTable(telescope, "REFPROBBACK", telescope.backReflectivity)});
    writeFits(path("scattering"), scatteringTables(telescope));
    if (hasBlades)
        writeFits(path("blades"),
                  {reflectivityTable(telescope, "REFPROBPCOL", telescope.bladeReflectivity)});
    if (isObstructed) writeFits(path("obstructions"), {obstructionTable(telescope)});
    // The parameters for blades and obstructions say NONE when no such file was written. The last
    // two repeat the TELESCOP and INSTRUME values of withMission and have to stay in step with
    // them.
    return {"mirrorfile=" + path("telescope"),
            "frontreffile=" + path("front"),
            "backreffile=" + path("back"),
            "pcolreffile=" + (hasBlades ? path("blades") : "NONE"),
            "obstructfile=" + (isObstructed ? path("obstructions") : "NONE"),
            "scatterfile=" + path("scattering"),
            "telescop=QORVAN",
            "instrume=XRT1"};
}
