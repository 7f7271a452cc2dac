#include "description.h"

#include <algorithm>

#include "fitscheck.h"
#include "inputtable.h"
#include "nametext.h"
#include "report.h"
#include "utilities.h"

namespace {

void readFoils(const InputTable& table, TDF_Foil& foils) {
    foils.m_numRows = table.numRows();
    table.read("LAYER", foils.m_layer);
    table.read("ASSEMBLY", foils.m_assembly);
    table.read("NUMBER", foils.m_number);
    table.read("SECTORNUMBER", foils.m_sectorNumber);
    table.read("SECTORSHIFT", foils.m_sectorShift);
    table.read("SYSTILT", foils.m_sysTilt);
    table.read("SYSTWIST", foils.m_sysTwist);
    table.read("FUNCTION", foils.m_function);
    table.read("SCATTER", foils.m_scatterName);
    table.read("FREFLECT", foils.m_frontReflName);
    table.read("BREFLECT", foils.m_backReflName);
    table.read("FSTART", foils.m_fStart);
    table.read("FEND", foils.m_fEnd);
    table.read("TOPINR", foils.m_topInR);
    table.read("TOPOUTR", foils.m_topOutR);
    table.read("BOTINR", foils.m_botInR);
    table.read("BOTOUTR", foils.m_botOutR);
    table.read("TOPD", foils.m_topD);
    table.read("BOTD", foils.m_botD);
    table.read("SCROSS", foils.m_sCross);
    table.read("ECROSS", foils.m_eCross);
}

void readHousing(const InputTable& table, const std::string& height, const std::string& shift,
                 HousingGeometry& housing) {
    housing.m_zLower = table.number(height + "ZMIN");
    housing.m_zUpper = table.number(height + "ZMAX");
    housing.m_xShift = table.number("HX" + shift + "SHFT");
    housing.m_yShift = table.number("HY" + shift + "SHFT");
}

void setRadii(double inner, double outer, HousingGeometry& housing) {
    housing.m_rInner = inner;
    housing.m_rInnerSq = inner * inner;
    housing.m_rOuter = outer;
    housing.m_rOuterSq = outer * outer;
}

/// Without a pre-collimator the primary mirror's housing is where the telescope's axis is.
void referToPrimary(std::vector<HousingGeometry>& housings) {
    HousingGeometry &primary = housings[PRIMARY], &secondary = housings[SECONDARY];
    secondary.m_xShift -= primary.m_xShift;
    secondary.m_yShift -= primary.m_yShift;
    primary.m_xShift = primary.m_yShift = 0;
}

}  // namespace

void setupTDFMirror(const Param& param, TDF_Foil& tdfFoil, std::vector<HousingGeometry>& housings,
                    Misalignment& misalign, long& numGroups, GenTelescope& genTelescope) {
    InputTable table(param.m_mirrorfile);
    table.checkMission("mirror", param);
    genTelescope.m_telescop = table.text("TELESCOP", "getting TELESCOP keyword in");
    genTelescope.m_instrume = table.text("INSTRUME", "getting INSTRUME keyword in");
    genTelescope.m_detnam = table.text("DETNAM", "getting DETNAM keyword in");
    genTelescope.m_focalLength = table.number("FOCALLEN");
    genTelescope.m_innerhousingradius = table.number("PMINRAD");
    genTelescope.m_outerhousingradius = table.number("PMAXRAD");

    housings.resize(3);
    for (HousingGeometry& housing : housings)
        setRadii(genTelescope.m_innerhousingradius, genTelescope.m_outerhousingradius, housing);
    readHousing(table, "PRIM", "PR", housings[PRIMARY]);
    readHousing(table, "SECD", "SR", housings[SECONDARY]);
    if (!param.m_doPrecollimator) referToPrimary(housings);
    misalign.m_tiltPivot[PRIMARY] = table.number("TLTPVPRI");
    misalign.m_tiltPivot[SECONDARY] = table.number("TLTPVSEC");
    readFoils(table, tdfFoil);

    int status = 0;
    fits_movnam_hdu(table.file(), ANY_HDU, const_cast<char*>("SURFACE"), 0, &status);
    checkForFITSError(status, "moving to SURFACE extension in", table.name());
    numGroups = table.integer("NGROUPS");
    table.close();
}

void setupTDFPrecol(Param& param, TDF_Foil& tdfFoil, std::vector<HousingGeometry>& housings,
                    Misalignment& misalign) {
    const std::string name = otherTable(param.m_mirrorfile, "COLLIMATOR");
    const std::string file = name.substr(0, name.rfind('['));
    param.m_doPrecollimator = false;
    tdfFoil.m_numRows = 0;
    int status = 0, closeStatus = 0;
    fitsfile* search = nullptr;
    fits_open_file(&search, file.c_str(), READONLY, &status);
    checkForFITSError(status, "opening MIRROR file to find COLLIMATOR extension in", file);
    fits_movnam_hdu(search, BINARY_TBL, const_cast<char*>("COLLIMATOR"), 0, &status);
    fits_close_file(search, &closeStatus);
    if (status == BAD_HDU_NUM) return;
    checkForFITSError(status, "opening COLLIMATOR extension in", file);

    param.m_doPrecollimator = true;
    InputTable table(name);
    housings.resize(3);
    readHousing(table, "PCOL", "PC", housings[PCOL]);
    misalign.m_tiltPivot[PCOL] = table.number("TLTPVPCL");
    readFoils(table, tdfFoil);
    table.close();
}

void setupTDFSegment(const Param& param, TDF_Segment& tdfSegment) {
    InputTable table(otherTable(param.m_mirrorfile, "SEGMENT"));
    std::vector<long> segments, components;
    table.read("SEGMENT", segments);
    table.read("COMPONENT", components);
    if (getMinValue(segments) < 1 || getMinValue(components) < 1)
        fail("SEGMENT and COMPONENT must be positive in " + table.name());
    const char* const names[] = {"DELTAX", "DELTAY", "DELTAZ", "DELTATX", "DELTATY", "DELTATZ"};
    std::array<vector1Ddbl, 6> values;
    for (size_t i = 0; i < values.size(); ++i) table.read(names[i], values[i]);
    table.close();

    tdfSegment.m_maxSegment = getMaxValue(segments);
    // A component without rows stands where it should.
    tdfSegment.m_placement.assign(
        std::max<long>(getMaxValue(components), 3),
        std::vector<std::array<double, 6>>(tdfSegment.m_maxSegment, {0, 0, 0, 0, 0, 0}));
    for (size_t row = 0; row < segments.size(); ++row)
        for (size_t i = 0; i < values.size(); ++i)
            tdfSegment.m_placement[components[row] - 1][segments[row] - 1][i] =
                values[i][row] * (i < 3 ? 1 : radiansPerArcmin);
}

void setupTDFExternalObjects(const Param& param, TDF_External& tdfExtObjects) {
    InputTable table(otherTable(param.m_mirrorfile, "AZIMUTHALSTRUCT"));
    tdfExtObjects.m_numRows = table.numRows();
    table.read("RMIN", tdfExtObjects.m_radMin);
    table.read("RMAX", tdfExtObjects.m_radMax);
    table.read("STARTANGLE", tdfExtObjects.m_startAngle);
    table.read("ENDANGLE", tdfExtObjects.m_endAngle);
    table.read("ZMIN", tdfExtObjects.m_zMin);
    table.read("ZMAX", tdfExtObjects.m_zMax);
    table.read("EFFDENSITY", tdfExtObjects.m_effDensity);
    table.read("MABSINDEX", tdfExtObjects.m_mabsIndex);
    table.close();
}

void setupTDFObstruct(const Param& param, std::vector<Obstruction>& obstructions) {
    InputTable table(param.m_obstructfile);
    table.checkMission("obstruction", param);
    std::vector<long> layers, polygons;
    vector1Ddbl z, x, y;
    table.read("LAYER", layers);
    table.read("POLYNUM", polygons);
    table.read("DISTANCE", z);
    table.read("XVERTEX", x);
    table.read("YVERTEX", y);
    table.close();
    if (!std::is_sorted(polygons.begin(), polygons.end()))
        fail("The polygons in " + table.name() + " must follow in ascending POLYNUM order");

    for (size_t row = 0; row < polygons.size(); ++row) {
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
