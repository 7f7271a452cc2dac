/*
 * Writes one table row for each photon and, for source models, a second table of the positions and
 * energies traced. The columns hold pointers into a single Row, and the router connects these to
 * the file; write therefore only fills the Row's fields and then writes the row. The constructor
 * picks the columns by history type and has to run first, header and writeInputPhotons need the
 * file still open, and close comes last. Angles arrive partly in radians and are converted to
 * degrees on the way into the row.
 */
#include "historyfile.h"

#include <array>
#include <variant>

#include "fitscalls/fitscalls.h"
#include "mirrortools/fitscheck.h"
#include "model/geometry.h"
#include "model/utilities.h"
#include "pathstatistics.h"
#include "photongrid.h"
#include "qorlog.h"
#include "text/text.h"

using mirrortools::checkForFITSError;
using model::Param, model::singleRadiansPerDegree, model::toString;

namespace {

// Sizes the events array and the loops that name and fill its columns, so these stay in step.
// Interactions after the seventh are counted in numint but get no position.
constexpr int eventCount = 7;

// A column together with the variable its cells come from. The pointer's type selects the
// connection made for it, and the variable has to stay at its address as long as the router is in
// use.
struct HistoryColumn : fitscalls::Column {
    std::string comment;
    std::variant<double*, int*, long*, char*, std::string*> value;  ///< which fills it
    bool isBrief = false;
};

void createTable(fitsfile* file, const std::string& extension,
                 const std::vector<HistoryColumn>& columns, int* status) {
    // The conversion keeps just the base part of each column, which drops the comments; the loop
    // below adds them to the TTYPE keywords, which FITS numbers from 1.
    fitscalls::appendTable(file, extension, 0, {columns.begin(), columns.end()}, status);
    for (size_t i = 0; i < columns.size(); ++i)
        fits_modify_comment(file, ("TTYPE" + toString(i + 1)).c_str(), columns[i].comment.c_str(),
                            status);
}

void connect(qorfits::Router& router, const std::vector<HistoryColumn>& columns) {
    for (const HistoryColumn& column : columns)
        std::visit(
            [&](auto* value) { router.connectScalar(qorfits::writeOnly, column.name, *value); },
            column.value);
}

/// The first foil of one mirror that the photon met.
struct MirrorImpact {
    // Stays -1, with an angle of 0, when the photon never met that mirror.
    int object = -1;
    double angle = 0;  ///< degrees
};

MirrorImpact firstImpact(const engine::PhotonPath& path, int mirror) {
    // The last index is included, as entry 0 comes before the first interaction; write likewise
    // takes the first event from index 1.
    for (int i = 0; i <= path.numInteractions; ++i)
        if (path.pathCode[i][1] == mirror)
            return {path.pathVMQObjectID[i], path.pathIncidentAngle[i] / singleRadiansPerDegree};
    return {};
}

}  // namespace

// The values of the row being written. HistoryFile keeps it behind a pointer, since the columns
// store addresses of its fields; copying or moving a Row would leave them pointing at the old one.
struct HistoryFile::Row {
    double energy, initialRadius, initialAzimuth, initialX, initialY, theta, azimuth;
    double finalX, finalY, finalXPsf, finalYPsf;
    std::string pathCode;
    double radialDirection, azimuthDirection;
    model::DirectionVector direction;
    int interactions, error;
    long rowIndex;  // writing one beyond the column's range is an error
    char isOnResultsPlane;
    std::array<model::CartesianCoord, eventCount> events;
    MirrorImpact primary, secondary;

    /// Those of the parameters' history type.
    std::vector<HistoryColumn> columns(const Param& param);

private:
    std::vector<HistoryColumn> basicColumns(bool resultsPlaneOnly);
    std::vector<HistoryColumn> mirrorColumns();
};

// The order here is the order in the file, and a final true keeps a column in brief files. If only
// photons on the results plane are written, a flag for reaching it would be the same in each row,
// so the photon's number takes its place.
std::vector<HistoryColumn> HistoryFile::Row::basicColumns(bool resultsPlaneOnly) {
    return {
        {"energy", "1D", "keV", "Photon energy", &energy, true},
        {"initialrad", "1D", "mm", "Initial photon aperture radial position", &initialRadius},
        {"initialazimpos", "1D", "deg", "Initial photon aperture azimuthal position",
         &initialAzimuth},
        {"initialx", "1D", "mm", "Initial x position of photon at aperture", &initialX, true},
        {"initialy", "1D", "mm", "Initial y position of photon at aperture", &initialY, true},
        {"initialtheta", "1D", "arcmin", "Intial photon direction off-axis angle", &theta, true},
        {"initialazimdir", "1D", "deg", "Intial photon direction azimuthal angle", &azimuth, true},
        {"finalxpos", "1D", "mm", "Final x position of photon on results plane", &finalX, true},
        {"finalypos", "1D", "mm", "Final y position of photon on results plane", &finalY, true},
        {"finalxpsf", "1D", "mm", "Final x position relative to PSF peak", &finalXPsf},
        {"finalypsf", "1D", "mm", "Final y position relative to PSF peak", &finalYPsf},
        {"pathcode", "32A", "", "Code describing photon path through telescope", &pathCode, true},
        {"radialdir", "1D", "", "Final radial direction of photon", &radialDirection},
        {"azimuthdir", "1D", "deg", "Final azimuthal direction of photon", &azimuthDirection},
        {"finalxdir", "1D", "", "Final x direction of photon", &direction.x, true},
        {"finalydir", "1D", "", "Final y direction of photon", &direction.y, true},
        {"finalzdir", "1D", "", "Final z direction of photon", &direction.z, true},
        {"numint", "1J", "", "Num interactions btwn photon and telescope", &interactions},
        resultsPlaneOnly
            ? HistoryColumn{"rowindex", "1J", "", "Row number in full event list", &rowIndex, true}
            : HistoryColumn{"resultsplane", "1L", "", "Whether photon reached results plane",
                            &isOnResultsPlane, true},
        {"errorcode", "1J", "", "Code describing any errors encountered", &error}};
}

std::vector<HistoryColumn> HistoryFile::Row::mirrorColumns() {
    std::vector<HistoryColumn> columns;
    for (int event = 0; event < eventCount; ++event) {
        const std::string number = toString(event + 1);
        // Names join the event's number and the axis, so the y of the third event is event3y. The
        // pointers lead into the events array, one coordinate each.
        for (const auto& [axis, value] :
             {std::pair("x", &events[event].x), {"y", &events[event].y}, {"z", &events[event].z}})
            columns.push_back({"event" + number + axis, "1D", "mm",
                               axis + (" position of photon at interaction " + number), value});
    }
    columns.push_back({"priobjid", "1J", "", "ID of primary mirror if impacted", &primary.object});
    columns.push_back(
        {"secobjid", "1J", "", "ID of secondary mirror if impacted", &secondary.object});
    columns.push_back(
        {"priincangle", "1D", "deg", "Incident angle w.r.t. primary mirror", &primary.angle});
    columns.push_back(
        {"secincangle", "1D", "deg", "Incident angle w.r.t. secondary mirror", &secondary.angle});
    return columns;
}

std::vector<HistoryColumn> HistoryFile::Row::columns(const Param& param) {
    std::vector<HistoryColumn> columns = basicColumns(param.m_resplaneonly);
    // Brief is tested first and wins over a full history. Otherwise there are the 20 basic
    // columns, and a full history adds 25: three coordinates for each of seven events and four for
    // the mirrors.
    if (text::isEqualNoCase(param.m_phisttype, "brief")) {
        std::erase_if(columns, [](const HistoryColumn& column) { return !column.isBrief; });
    } else if (param.m_fullHistory) {
        const std::vector<HistoryColumn> more = mirrorColumns();
        columns.insert(columns.end(), more.begin(), more.end());
    }
    return columns;
}

HistoryFile::HistoryFile(const Param& param)
    : row_(std::make_unique<Row>()), isForResultsPlane_(param.m_resplaneonly) {
    createOutput(param.m_outphistfile, &file_);
    const std::vector<HistoryColumn> columns = row_->columns(param);
    int status = 0;
    fitsfile* const fits = qorfits::cfitsio(file_);
    createTable(fits, "PHOTONHISTORY", columns, &status);
    // Room for the statistics and the parameters, so that they don't move the rows.
    fits_set_hdrsize(fits, 280, &status);
    checkForFITSError(status, "creating extension in", param.m_outphistfile);
    qorfits::move(file_, "PHOTONHISTORY");
    // Without columns there is no router, and write returns at once.
    if (columns.empty()) return;
    router_ = std::make_unique<qorfits::Router>(file_);
    connect(*router_, columns);
}

// Defined here, where Row is complete: unique_ptr can't destroy a type that the header merely
// declares.
HistoryFile::~HistoryFile() = default;

void HistoryFile::write(const PhotonOrigin& origin, const engine::PhotonPath& path,
                        long photonNumber) {
    // Photons skipped here still use up a number. If just the third photon reaches the results
    // plane, the first row has rowindex 3.
    if (!router_ || (isForResultsPlane_ && !path.resultsPlaneImpact)) return;
    const model::PolarPosition direction =
        model::getRadiusAndAzimuth(path.finalPhotonDir.x, path.finalPhotonDir.y);
    Row& row = *row_;
    row.energy = origin.energy;
    row.initialRadius = origin.radius;
    row.initialAzimuth = origin.positionAzimuth / singleRadiansPerDegree;
    row.initialX = origin.position.x;
    row.initialY = origin.position.y;
    row.theta = origin.theta;
    row.azimuth = origin.azimuth;
    row.finalX = path.finalPhotonPos.x;
    row.finalY = path.finalPhotonPos.y;
    // Photons without a source position have no image centre to refer to, so both columns are 0
    // for them.
    row.finalXPsf = origin.hasSourcePosition ? row.finalX + origin.toCentreX : 0;
    row.finalYPsf = origin.hasSourcePosition ? row.finalY + origin.toCentreY : 0;
    buildPathCodeText(path, row.pathCode);
    row.radialDirection = direction.radius;
    row.azimuthDirection = direction.azimuth / singleRadiansPerDegree;
    row.direction = path.finalPhotonDir;
    row.interactions = path.numInteractions;
    row.rowIndex = photonNumber;
    row.isOnResultsPlane = path.resultsPlaneImpact;
    row.error = errorSum(path);
    // The row is reused from photon to photon, so events beyond the last interaction are set to
    // zero; otherwise they would show the positions of an earlier photon.
    for (int event = 0; event < eventCount; ++event)
        row.events[event] =
            event < path.numInteractions ? path.pathCoords[event + 1] : model::CartesianCoord{};
    row.primary = firstImpact(path, engine::pathcode::primary);
    row.secondary = firstImpact(path, engine::pathcode::secondary);
    qorfits::writeRow(file_);
    qorfits::nextRow(file_);
}

fitsfile* HistoryFile::header() {
    // Goes back to the first table, whichever one was in use, so that keywords end up in the right
    // header.
    qorfits::move(file_, "PHOTONHISTORY");
    return qorfits::cfitsio(file_);
}

void HistoryFile::writeInputPhotons(const Param& param, const model::Photons& photons,
                                    const model::GenTelescope& telescope) {
    const std::string name = qorlog::strip_path(param.m_outphistfile);
    // The router reads these variables at each writeRow. The loops change three of them, while
    // count stays the same, as each position and energy had the same number of photons.
    double theta = 0, azimuth = 0, energy = 0;
    long count = photons.m_nphotons;
    const std::vector<HistoryColumn> columns{
        {"INITIALTHETA", "1D", "arcmin", "Intial photon direction off-axis angle", &theta},
        {"INITIALAZIMDIR", "1D", "deg", "Intial photon direction azimuthal angle", &azimuth},
        {"ENERGY", "1D", "keV", "Photon energy", &energy},
        {"NUMPHOTONS", "1J", "", "Number of photons traced for this row", &count}};
    int status = 0;
    fitsfile* const fits = qorfits::cfitsio(file_);
    createTable(fits, "INPUTPHOTONS", columns, &status);
    checkForFITSError(status, "creating 2nd extension in", name);
    writeKeywords(
        fits,
        {{"TELESCOP", telescope.m_telescop, "Mission name"},
         {"INSTRUME", telescope.m_instrume, "Instrument name"},
         {"DETNAM", telescope.m_detnam, "Telescope name"},
         {"NOFFAXIS", long(photons.m_nthetain), "Number photon source center off-axis angles"},
         {"NAZIMUTH", long(photons.m_nrollin), "Number photon source center rotation angles"},
         {"NUMENRG", photons.m_numPhotonEnergies, "Number unique photon energies"}},
        Decimals::exponential, &status);
    checkForFITSError(status, "writing keywords to header in 2nd extension of", name);

    qorfits::move(file_, "INPUTPHOTONS");
    qorfits::Router router(file_);
    connect(router, columns);
    // There is one row per position and energy, with energies running fastest: 2 positions and 3
    // energies give 6 rows.
    for (const auto& [offaxis, roll] : sourcePositions(photons, param.m_pairedOffaxisRoll))
        for (const double value : photons.m_photonEnergies) {
            theta = photons.m_offaxisArcmin[offaxis];
            azimuth = photons.m_rollAnglesDeg[roll];
            energy = value;
            qorfits::writeRow(file_);
            qorfits::nextRow(file_);
        }
    writeStandardKeywords(qorfits::cfitsio(file_));
}

void HistoryFile::close() {
    // The router is connected to the file, so it goes first. After this, write does nothing.
    router_.reset();
    qorfits::close(file_);
}
