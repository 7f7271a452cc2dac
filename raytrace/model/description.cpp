/*
 * Reads the telescope description file and the obstruction file into plain structures: foils,
 * housings, pivots, segment placements, azimuthal structures and obstruction polygons. Each
 * function opens its own table, and has columns checked and converted by InputTable.
 * setupTDFPrecol has to run before setupTDFMirror, because it settles m_doPrecollimator, on which
 * the housings' reference depends. Missing rows, bad numbers or unsupported shapes throw with the
 * name of the table.
 */
#include "description.h"

#include <algorithm>
#include <cmath>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputfile.h"
#include "mirrortools/fitscheck.h"
#include "mirrortools/inputtable.h"
#include "utilities.h"

using mirrortools::checkForFITSError, mirrortools::InputTable;
using qorlog::fail;

namespace model {
namespace {

void readFoils(const InputTable& table, TDF_Foil& foils) {
    // An empty table must stop here, as later steps take at least one foil for granted.
    table.requireRows();
    foils.m_numRows = table.rowCount();
    foils.m_layer = table.column<long>("LAYER");
    foils.m_assembly = table.column<long>("ASSEMBLY");
    foils.m_number = table.column<long>("NUMBER");
    foils.m_sectorNumber = table.column<long>("SECTORNUMBER");
    // A null in these columns of doubles arrives as NaN and doesn't throw, so the foils need a
    // check such as requireSound before their geometry is used.
    foils.m_sectorShift = table.column<double>("SECTORSHIFT", "mm");
    foils.m_sysTilt = table.column<double>("SYSTILT", "arcsec");
    foils.m_sysTwist = table.column<double>("SYSTWIST", "arcsec");
    foils.m_function = table.column<long>("FUNCTION");
    foils.m_scatterName = table.column<std::string>("SCATTER");
    foils.m_frontReflName = table.column<std::string>("FREFLECT");
    foils.m_backReflName = table.column<std::string>("BREFLECT");
    foils.m_fStart = table.column<double>("FSTART", "rad");
    foils.m_fEnd = table.column<double>("FEND", "rad");
    foils.m_topInR = table.column<double>("TOPINR", "mm");
    foils.m_topOutR = table.column<double>("TOPOUTR", "mm");
    foils.m_botInR = table.column<double>("BOTINR", "mm");
    foils.m_botOutR = table.column<double>("BOTOUTR", "mm");
    foils.m_topD = table.column<double>("TOPD", "mm");
    foils.m_botD = table.column<double>("BOTD", "mm");
    foils.m_sCross = table.column<bool>("SCROSS");
    foils.m_eCross = table.column<bool>("ECROSS");
}

// The keyword names are put together from the two prefixes: "PRIM" and "PR" read PRIMZMIN,
// PRIMZMAX, HXPRSHFT and HYPRSHFT.
void readHousing(const InputTable& table, const std::string& height, const std::string& shift,
                 HousingGeometry& housing) {
    housing.m_zLower = table.number(height + "ZMIN");
    housing.m_zUpper = table.number(height + "ZMAX");
    housing.m_xShift = table.number("HX" + shift + "SHFT");
    housing.m_yShift = table.number("HY" + shift + "SHFT");
}

void setRadii(double inner, double outer, HousingGeometry& housing) {
    housing.m_rInner = inner;
    // The squares are kept beside the radii and must change with them, so radii should be set
    // through this function only.
    housing.m_rInnerSq = inner * inner;
    housing.m_rOuter = outer;
    housing.m_rOuterSq = outer * outer;
}

/// Without a pre-collimator the primary mirror's housing is where the telescope's axis is.
void referToPrimary(std::vector<HousingGeometry>& housings) {
    // The secondary must be shifted before the primary is zeroed. With shifts of 0.2 and 0.5 in x
    // they end at 0 and 0.3, so their offset from each other is kept.
    HousingGeometry &primary = housings[PRIMARY], &secondary = housings[SECONDARY];
    secondary.m_xShift -= primary.m_xShift;
    secondary.m_yShift -= primary.m_yShift;
    primary.m_xShift = primary.m_yShift = 0;
}

}  // namespace

void setupTDFMirror(const Param& param, TDF_Foil& tdfFoil, std::vector<HousingGeometry>& housings,
                    Misalignment& misalign, long& numGroups, GenTelescope& genTelescope) {
    const InputTable table(param.m_mirrorfile);
    // The file must fit the telescope and instrument asked for before anything is taken from it.
    table.checkOrigin("mirror", param.m_telescop, param.m_instrume);
    genTelescope.m_telescop = table.text("TELESCOP", "getting TELESCOP keyword in");
    genTelescope.m_instrume = table.text("INSTRUME", "getting INSTRUME keyword in");
    genTelescope.m_detnam = table.text("DETNAM", "getting DETNAM keyword in");
    genTelescope.m_focalLength = table.number("FOCALLEN");
    genTelescope.m_innerhousingradius = table.number("PMINRAD");
    genTelescope.m_outerhousingradius = table.number("PMAXRAD");

    // Resizing keeps what setupTDFPrecol has stored for the pre-collimator. The radii are then set
    // for all three housings, as that function doesn't set them.
    housings.resize(3);
    for (HousingGeometry& housing : housings)
        setRadii(genTelescope.m_innerhousingradius, genTelescope.m_outerhousingradius, housing);
    readHousing(table, "PRIM", "PR", housings[PRIMARY]);
    readHousing(table, "SECD", "SR", housings[SECONDARY]);
    // With a pre-collimator the shifts stay as the file gives them.
    if (!param.m_doPrecollimator) referToPrimary(housings);
    misalign.m_tiltPivot[PRIMARY] = table.number("TLTPVPRI");
    misalign.m_tiltPivot[SECONDARY] = table.number("TLTPVSEC");
    readFoils(table, tdfFoil);

    // This moves the table's own file handle, so that NGROUPS is read from SURFACE. Whatever is
    // needed from the mirror table must have been read before.
    int status = 0;
    fitscalls::moveToTable(table.file(), "SURFACE", &status);
    checkForFITSError(status, "moving to SURFACE extension in", table.name());
    numGroups = table.whole("NGROUPS", "reading NGROUPS keyword in");
}

void setupTDFPrecol(Param& param, TDF_Foil& tdfFoil, std::vector<HousingGeometry>& housings,
                    Misalignment& misalign) {
    const std::string name = otherTable(param.m_mirrorfile, "COLLIMATOR");
    // Cuts off the extension, so "tdf.fits[COLLIMATOR]" gives "tdf.fits". The file is opened
    // without it because a missing extension is to be told apart from a file that can't be opened.
    const std::string file = name.substr(0, name.rfind('['));
    // These values stand if the function returns early, and they replace whatever the caller had
    // set.
    param.m_doPrecollimator = false;
    tdfFoil.m_numRows = 0;
    zwutils::InputFile search(file);
    checkForFITSError(search.status, "opening MIRROR file to find COLLIMATOR extension in", file);
    fitscalls::moveToTable(search.handle, "COLLIMATOR", &search.status);
    // A file without this extension is valid and means that there is no pre-collimator. Any other
    // error throws on the next line.
    if (search.status == BAD_HDU_NUM) return;
    checkForFITSError(search.status, "opening COLLIMATOR extension in", file);

    param.m_doPrecollimator = true;
    const InputTable table(name);
    housings.resize(3);
    readHousing(table, "PCOL", "PC", housings[PCOL]);
    misalign.m_tiltPivot[PCOL] = table.number("TLTPVPCL");
    readFoils(table, tdfFoil);
}

void setupTDFSegment(const Param& param, TDF_Segment& tdfSegment) {
    const InputTable table(otherTable(param.m_mirrorfile, "SEGMENT"));
    // The minima and maxima below need at least one row.
    table.requireRows();
    const auto segments = table.column<long>("SEGMENT"),
               components = table.column<long>("COMPONENT");
    // More than any telescope has. A damaged number would size the list beyond all memory.
    constexpr long most = 1000;
    // The numbers become indices after 1 is taken off, so 0 or less would reach before the start
    // of the lists.
    if (getMinValue(segments) < 1 || getMinValue(components) < 1 || getMaxValue(segments) > most ||
        getMaxValue(components) > most)
        fail("SEGMENT and COMPONENT must lie in 1 to " + toString(most) + " in " + table.name());
    const char* const names[] = {"DELTAX", "DELTAY", "DELTAZ", "DELTATX", "DELTATY", "DELTATZ"};
    std::array<vector1Ddbl, 6> values;
    // The first three names are shifts and the last three are angles; the units here and the
    // conversion below both depend on that order.
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = table.column<double>(names[i], i < 3 ? "mm" : "arcmin");

    // The placement is indexed by component, then segment. It has at least three components, so
    // that each kind of foil has an entry even if the table leaves it out.
    tdfSegment.m_maxSegment = getMaxValue(segments);
    // What has no row stands where it should.
    tdfSegment.m_placement.assign(
        std::max<long>(getMaxValue(components), 3),
        std::vector<std::array<double, 6>>(tdfSegment.m_maxSegment, {0, 0, 0, 0, 0, 0}));
    // Shifts stay in mm and angles become radians, so 1 arcmin is stored as about 0.00029. If two
    // rows name the same component and segment, the later one counts.
    for (size_t row = 0; row < segments.size(); ++row)
        for (size_t i = 0; i < values.size(); ++i)
            tdfSegment.m_placement[components[row] - 1][segments[row] - 1][i] =
                values[i][row] * (i < 3 ? 1 : singleRadiansPerArcmin);
}

void setupTDFExternalObjects(const Param& param, TDF_External& tdfExtObjects) {
    const InputTable table(otherTable(param.m_mirrorfile, "AZIMUTHALSTRUCT"));
    table.requireRows();
    tdfExtObjects.m_numRows = table.rowCount();
    // These columns are read with numbers(), which throws on a null, so no piece lacks a bound or
    // a density. MABSINDEX alone may be null and is read with column().
    tdfExtObjects.m_radMin = table.numbers("RMIN", "mm");
    tdfExtObjects.m_radMax = table.numbers("RMAX", "mm");
    tdfExtObjects.m_startAngle = table.numbers("STARTANGLE", "deg");
    tdfExtObjects.m_endAngle = table.numbers("ENDANGLE", "deg");
    tdfExtObjects.m_zMin = table.numbers("ZMIN", "mm");
    tdfExtObjects.m_zMax = table.numbers("ZMAX", "mm");
    tdfExtObjects.m_effDensity = table.numbers("EFFDENSITY");
    // Without a material a piece lets nothing pass.
    for (const double material : table.column<double>("MABSINDEX"))
        tdfExtObjects.m_mabsIndex.push_back(std::isnan(material) ? 0 : static_cast<long>(material));
}

void setupTDFObstruct(const Param& param, std::vector<Obstruction>& obstructions) {
    const InputTable table(param.m_obstructfile);
    table.checkOrigin("obstruction", param.m_telescop, param.m_instrume);
    table.requireRows();
    const auto layers = table.column<long>("LAYER"), polygons = table.column<long>("POLYNUM");
    const auto z = table.column<double>("DISTANCE", "mm"),
               x = table.column<double>("XVERTEX", "mm"), y = table.column<double>("YVERTEX", "mm");
    // A new polygon begins wherever POLYNUM changes, so the rows of one polygon must stand
    // together. Ascending order ensures that.
    if (!std::is_sorted(polygons.begin(), polygons.end()))
        fail("The polygons in " + table.name() + " must follow in ascending POLYNUM order");

    for (size_t row = 0; row < polygons.size(); ++row) {
        // The sum is NaN as soon as one of the two is, so one test covers both coordinates.
        if (std::isnan(x[row] + y[row]))
            fail("Row " + toString(row + 1) + " of " + table.name() +
                 " has no XVERTEX or no YVERTEX");
        // The first row always opens an obstruction, so back() is valid from then on. POLYNUM 1,
        // 1, 1, 2, 2, 2 gives two obstructions with three vertices each. Layer and distance come
        // from the polygon's first row.
        if (row == 0 || polygons[row] != polygons[row - 1])
            obstructions.push_back({int(layers[row]), z[row], {}});
        // A z that is no number differs too.
        if (!(z[row] == obstructions.back().m_distance))
            fail(
                "At least one 3-D obstruction representation found. 3-D support structures are not "
                "yet supported.");
        obstructions.back().m_vertices.push_back({x[row], y[row], z[row]});
    }
}

}  // namespace model
