/*
 * Defines the columns of the EHK table and ties them to the variables that fill them. Two fixed
 * lists pair a column with a member of EhkRow, and three more columns for each SAA region are
 * built from the region's name. createOutputFile walks all of them to make the table, and
 * connectRow walks the same ones to bind the values by column name. A column added to either list
 * is therefore both created and written, with no second place to keep in step.
 */
#include "ehktable.h"

#include <array>

#include "libqorfits_1.0/openfile.h"
#include "outputcolumns/outputcolumns.h"
#include "qormission.h"

using outputcolumns::addColumn;

namespace {

// The order of the fields is that of the braces in the lists below. format is the FITS column
// format and display the TDISP format; an empty display means that none is written.
struct Column {
    std::string name, format, unit, display, description;
};
// value is a pointer to a member, not to a variable, so the lists are independent of any one row
// and connectRow can apply them to the row it is given. The members are all double, whatever the
// column's format: that is why yyyymmdd is a double although its column is 1J.
struct RowColumn {
    Column column;
    double EhkRow::* value;
};
using RowColumns = std::vector<RowColumn>;

// The list's order is the order of the columns in the file, since createOutputFile adds them as
// they come.
const RowColumns& columnsBeforeSaa() {
    // Static, so the list is built once and the returned reference stays valid; connectRow takes
    // its address.
    static const RowColumns columns{
        {{"TIME", "1D", "s", "F16.6", "mission time"}, &EhkRow::time},
        {{"YYYYMMDD", "1J", "", "I8.8", "year*10000+month*100+day"}, &EhkRow::yyyymmdd},
        {{"HHMMSS", "1J", "", "I6.6", "hour*10000+minute*100+second"}, &EhkRow::hhmmss},
        {{"EULER1", "1E", "deg", "F11.6", "satellite Euler angle phi"}, &EhkRow::euler1},
        {{"EULER2", "1E", "deg", "F11.6", "satellite Euler angle theta"}, &EhkRow::euler2},
        {{"EULER3", "1E", "deg", "F11.6", "satellite Euler angle psi"}, &EhkRow::euler3},
        {{"QUAT1", "1E", "deg", "F11.6", "Quaternion Element 1"}, &EhkRow::quat1},
        {{"QUAT2", "1E", "deg", "F11.6", "Quaternion Element 2"}, &EhkRow::quat2},
        {{"QUAT3", "1E", "deg", "F11.6", "Quaternion Element 3"}, &EhkRow::quat3},
        {{"QUAT4", "1E", "deg", "F11.6", "Quaternion Element 4"}, &EhkRow::quat4},
        {{"RA", "1D", "deg", "F11.6", "R.A.(J2000) of FOC center pos"}, &EhkRow::ra},
        {{"DEC", "1D", "deg", "F11.6", "DEC.(J2000) of FOC center pos"}, &EhkRow::dec},
        {{"ROLL", "1D", "deg", "F11.6", "roll angle of FOC coordinates"}, &EhkRow::roll},
        {{"JV1_RA_PNT", "1D", "deg", "F11.6", "R.A. (J2000) of JVD1 optical axis"},
         &EhkRow::jvd1Ra},
        {{"JV1_DEC_PNT", "1D", "deg", "F11.6", "DEC. (J2000) of JVD1 optical axis"},
         &EhkRow::jvd1Dec},
        {{"JV2_RA_PNT", "1D", "deg", "F11.6", "R.A. (J2000) of JVD2 optical axis"},
         &EhkRow::jvd2Ra},
        {{"JV2_DEC_PNT", "1D", "deg", "F11.6", "DEC. (J2000) of JVD2 optical axis"},
         &EhkRow::jvd2Dec},
        {{"QMV_RA_PNT", "1D", "deg", "F11.6", "R.A. (J2000) of QMV optical axis"}, &EhkRow::qmvRa},
        {{"QMV_DEC_PNT", "1D", "deg", "F11.6", "DEC. (J2000) of QMV optical axis"},
         &EhkRow::qmvDec},
        {{"ZRP_RA_PNT", "1D", "deg", "F11.6", "R.A. (J2000) of ZRP optical axis"}, &EhkRow::zrpRa},
        {{"ZRP_DEC_PNT", "1D", "deg", "F11.6", "DEC. (J2000) of ZRP optical axis"},
         &EhkRow::zrpDec},
        {{"DLT_RA", "1E", "arcmin", "F8.3", "difference from mean R.A."}, &EhkRow::deltaRa},
        {{"DLT_DEC", "1E", "arcmin", "F8.3", "difference from mean DEC."}, &EhkRow::deltaDec},
        {{"DLT_ROLL", "1E", "deg", "F8.3", "difference from mean roll angle"}, &EhkRow::deltaRoll},
        {{"ANG_DIST", "1E", "arcmin", "F8.3", "distance from mean pointing pos"},
         &EhkRow::distance},
        {{"SAT_ALT", "1E", "km", "F11.6", "altitude of sat orbit from earth surface"},
         &EhkRow::altitude},
        {{"SAT_LON", "1E", "deg", "F11.6", "longitude of satellite orbit"}, &EhkRow::longitude},
        {{"SAT_LAT", "1E", "deg", "F11.6", "lattitude of satellite orbit"}, &EhkRow::latitude},
        {{"ELV", "1E", "deg", "F8.3", "earth elevation of FOC center pos"}, &EhkRow::elevation},
        {{"DYE_ELV", "1E", "deg", "F8.3", "day earth elev. of FOC center pos"},
         &EhkRow::dayElevation},
        {{"NTE_ELV", "1E", "deg", "F8.3", "night earth elev. of FOC center pos"},
         &EhkRow::nightElevation},
        {{"SUN_ALT", "1E", "deg", "F8.3", "altitude of the sun from the earth rim"},
         &EhkRow::sunElevation},
        {{"T_DY_NT", "1E", "s", "F9.3", "time after day <-> night transition"},
         &EhkRow::sinceDayNight},
        {{"TN_DY_NT", "1E", "s", "F9.3", "time to next day <-> night transition"},
         &EhkRow::toDayNight},
        {{"COR", "1E", "GV", "F8.3", "cut off rigidity (GV) with old table"}, &EhkRow::cor},
        {{"COR2", "1E", "GV", "F8.3", "cut off rigidity (GV) with 20060421 table"}, &EhkRow::cor2},
        {{"COR3", "1E", "GV", "F8.3", "cut off rigidity (GV) with 20160101 table"}, &EhkRow::cor3},
        {{"CORTIME", "1E", "GV", "F8.3", "cut off rigidity (GV) with computed table"},
         &EhkRow::cortime},
    };
    return columns;
}

// Kept apart from the first list because the SAA columns stand between the two in the table. A new
// column belongs in the list on whose side of the SAA columns it is to appear.
const RowColumns& columnsAfterSaa() {
    static const RowColumns columns{
        {{"ZGMAG_ANG", "1E", "deg", "F8.3", "z-axis angle of geomagnetic field"},
         &EhkRow::fieldAngle},
        {{"ZGMAG_PHI", "1E", "deg", "F8.3", "z-axis roll of geomagnetic field"}, &EhkRow::fieldPhi},
        {{"ZE_ANG", "1E", "deg", "F8.3", "z-axis angle to center of the Earth"},
         &EhkRow::earthAngle},
        {{"ZE_PHI", "1E", "deg", "F8.3", "z-axis roll to Earth center direction"},
         &EhkRow::earthPhi},
        {{"MZELV", "1E", "deg", "F8.3", "earth elevation of minus Z direction"},
         &EhkRow::minusZElevation},
        {{"MZDYE_ELV", "1E", "deg", "F8.3", "day earth elev. of minus Z direction"},
         &EhkRow::minusZDayElevation},
        {{"MZNTE_ELV", "1E", "deg", "F8.3", "night earth elev. of minus Z direction"},
         &EhkRow::minusZNightElevation},
    };
    return columns;
}

/// What stands for each region in the columns' names; the first has nothing.
constexpr std::array<const char*, saaRegionCount> regionNames{"",     "JQT",  "JVD1", "JVD2",
                                                              "WKZ1", "WKZ2", "ZRP",  "QMV"};

/// Level, time since the last exit, time to the next entry.
std::array<Column, 3> saaColumns(const std::string& region) {
    // For the region ZRP the names become SAA_ZRP, T_SAA_ZRP and TN_SAA_ZRP; an empty region adds
    // no suffix, not even the underscore.
    const std::string end = region.empty() ? "" : "_" + region;
    // Ends the descriptions, as in "time after SAA passage for ZRP".
    const std::string of = region.empty() ? "" : " for " + region;
    // The order level, since, until is relied on by connectRow, which unpacks the array by
    // position. The level is a byte column without unit or display format, and only the nameless
    // region's description explains its scale.
    return {{{"SAA" + end, "1B", "", "",
              "passage of South Atlantic Anomaly" + (region.empty() ? " (0->3:deep)" : of)},
             {"T_SAA" + end, "1E", "s", "F9.3", "time after SAA passage" + of},
             {"TN_SAA" + end, "1E", "s", "F9.3", "time to next SAA passage" + of}}};
}

// addColumn takes the description before the unit, while Column holds the unit before the
// description, so the fields are passed one by one and not in their own order.
void add(qorfits::FilePtr table, const Column& column) {
    addColumn(table, {column.name, column.format, column.description, column.unit});
    // Refers to the column by name, so it has to follow addColumn. The SAA levels have no display
    // format and skip this.
    if (!column.display.empty()) qorfits::setTDisp(table, column.name, column.display);
}

}  // namespace

// The calibration file names must be the resolved ones that openInputs leaves in Inputs::files, so
// the inputs have to be opened before the output is created.
void createOutputFile(const Param& par, const CalibrationFiles& files, qorfits::FilePtr& output) {
    qorfits::create(par.outfile, "", &output);
    qorfits::addEmptyTbl(output, "EHK");
    // Comes before the keywords below, so that what this run writes about itself follows the
    // copied header and is not followed by it. The attitude file is held by a temporary that lives
    // until the end of this statement.
    qormission::keyword::copyAllKeywords(qorfits::OpenFile(par.attfile, par.attext), output,
                                         qormission::keyword::extension);
    qorfits::writeKeyValStr(output, "CREATOR", "qormkehk", "");
    qorfits::writeKeyValStr(output, "LEAPFILE", files.leapSeconds, "Name of the leapsecond file");
    qorfits::writeKeyValStr(output, "TELDEF", files.teldef, "Name of the TelDef file");
    qorfits::writeKeyValStr(output, "RIG2FILE", files.cor2, "Name of the rigidity file for COR2");
    qorfits::writeKeyValStr(output, "RIG3FILE", files.cor3, "Name of the rigidity file for COR3");
    qorfits::writeKeyValStr(output, "SAAFILE", files.saa, "Name of the SAA vertices file");
    qorfits::writeKeyValDbl(output, "TIMEDEL", par.bintime, "Binning factor");

    // From here on the calls fix the column order: first list, SAA columns, second list.
    for (const RowColumn& each : columnsBeforeSaa()) add(output, each.column);
    // The columns are grouped by region, so the level and the two times of one region stand side
    // by side before those of the next region begin.
    for (const char* region : regionNames)
        for (const Column& column : saaColumns(region)) add(output, column);
    for (const RowColumn& each : columnsAfterSaa()) add(output, each.column);
}

// Binds the variables themselves, not their present values: compute changes them afterwards, and
// the router writes what they hold then. row and the elements of regions must therefore stay where
// they are while the router is in use, so regions must not be resized after this call.
void connectRow(qorfits::Router& router, EhkRow& row, SAADataVec& regions) {
    // Pointers to the two static lists, so that one loop serves both without copying them. The
    // order has no effect on the file here, as binding goes by name.
    for (const RowColumns* columns : {&columnsBeforeSaa(), &columnsAfterSaa()})
        for (const auto& [column, value] : *columns)
            router.connectScalar(qorfits::writeOnly, column.name, row.*value);
    // regions and regionNames run in parallel: record i fills the columns named after entry i. The
    // records must therefore come in the order of regionNames, and there may be no more of them
    // than names.
    for (size_t i = 0; i < regions.size(); ++i) {
        // Builds the names with the function that createOutputFile used, so the two cannot drift
        // apart.
        const auto [level, since, until] = saaColumns(regionNames[i]);
        router.connectScalar(qorfits::writeOnly, level.name, regions[i].saa);
        router.connectScalar(qorfits::writeOnly, since.name, regions[i].tSaa);
        router.connectScalar(qorfits::writeOnly, until.name, regions[i].tnSaa);
    }
}
