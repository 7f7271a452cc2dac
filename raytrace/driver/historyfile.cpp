#include "historyfile.h"

#include <array>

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

constexpr int eventCount = 7;

struct HistoryColumn : fitscalls::Column {
    std::string comment;
    bool isBrief = false;
};

std::vector<HistoryColumn> basicColumns(bool resultsPlaneOnly) {
    return {
        {"energy", "1D", "keV", "Photon energy", true},
        {"initialrad", "1D", "mm", "Initial photon aperture radial position"},
        {"initialazimpos", "1D", "deg", "Initial photon aperture azimuthal position"},
        {"initialx", "1D", "mm", "Initial x position of photon at aperture", true},
        {"initialy", "1D", "mm", "Initial y position of photon at aperture", true},
        {"initialtheta", "1D", "arcmin", "Intial photon direction off-axis angle", true},
        {"initialazimdir", "1D", "deg", "Intial photon direction azimuthal angle", true},
        {"finalxpos", "1D", "mm", "Final x position of photon on results plane", true},
        {"finalypos", "1D", "mm", "Final y position of photon on results plane", true},
        {"finalxpsf", "1D", "mm", "Final x position relative to PSF peak"},
        {"finalypsf", "1D", "mm", "Final y position relative to PSF peak"},
        {"pathcode", "32A", "", "Code describing photon path through telescope", true},
        {"radialdir", "1D", "", "Final radial direction of photon"},
        {"azimuthdir", "1D", "deg", "Final azimuthal direction of photon"},
        {"finalxdir", "1D", "", "Final x direction of photon", true},
        {"finalydir", "1D", "", "Final y direction of photon", true},
        {"finalzdir", "1D", "", "Final z direction of photon", true},
        {"numint", "1J", "", "Num interactions btwn photon and telescope"},
        resultsPlaneOnly
            ? HistoryColumn{"rowindex", "1J", "", "Row number in full event list", true}
            : HistoryColumn{"resultsplane", "1L", "", "Whether photon reached results plane", true},
        {"errorcode", "1J", "", "Code describing any errors encountered"}};
}

std::vector<HistoryColumn> mirrorColumns() {
    std::vector<HistoryColumn> columns;
    for (int event = 1; event <= eventCount; ++event)
        for (const std::string axis : {"x", "y", "z"})
            columns.push_back({"event" + toString(event) + axis, "1D", "mm",
                               axis + " position of photon at interaction " + toString(event)});
    columns.push_back({"priobjid", "1J", "", "ID of primary mirror if impacted"});
    columns.push_back({"secobjid", "1J", "", "ID of secondary mirror if impacted"});
    columns.push_back({"priincangle", "1D", "deg", "Incident angle w.r.t. primary mirror"});
    columns.push_back({"secincangle", "1D", "deg", "Incident angle w.r.t. secondary mirror"});
    return columns;
}

std::vector<HistoryColumn> historyColumns(const Param& param) {
    std::vector<HistoryColumn> columns = basicColumns(param.m_resplaneonly);
    if (text::isEqualNoCase(param.m_phisttype, "brief")) {
        std::erase_if(columns, [](const HistoryColumn& column) { return !column.isBrief; });
    } else if (param.m_fullHistory) {
        const std::vector<HistoryColumn> more = mirrorColumns();
        columns.insert(columns.end(), more.begin(), more.end());
    }
    return columns;
}

void createTable(fitsfile* file, const std::string& extension,
                 const std::vector<HistoryColumn>& columns, int* status) {
    fitscalls::appendTable(file, extension, 0, {columns.begin(), columns.end()}, status);
    for (size_t i = 0; i < columns.size(); ++i)
        fits_modify_comment(file, ("TTYPE" + toString(i + 1)).c_str(), columns[i].comment.c_str(),
                            status);
}

/// The first foil of one mirror that the photon met.
struct MirrorImpact {
    int object = -1;
    double angle = 0;  ///< degrees
};

MirrorImpact firstImpact(const engine::PhotonPath& path, int mirror) {
    for (int i = 0; i <= path.numInteractions; ++i)
        if (path.pathCode[i][1] == mirror)
            return {path.pathVMQObjectID[i], path.pathIncidentAngle[i] / singleRadiansPerDegree};
    return {};
}

}  // namespace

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

    void connect(qorfits::Router& router, const std::string& column);
};

void HistoryFile::Row::connect(qorfits::Router& router, const std::string& column) {
    const auto bind = [&](const std::string& name, auto& value) {
        if (column == name) router.connectScalar(qorfits::writeOnly, column, value);
    };
    bind("energy", energy);
    bind("initialrad", initialRadius);
    bind("initialazimpos", initialAzimuth);
    bind("initialx", initialX);
    bind("initialy", initialY);
    bind("initialtheta", theta);
    bind("initialazimdir", azimuth);
    bind("finalxpos", finalX);
    bind("finalypos", finalY);
    bind("finalxpsf", finalXPsf);
    bind("finalypsf", finalYPsf);
    bind("pathcode", pathCode);
    bind("radialdir", radialDirection);
    bind("azimuthdir", azimuthDirection);
    bind("finalxdir", direction.x);
    bind("finalydir", direction.y);
    bind("finalzdir", direction.z);
    bind("numint", interactions);
    bind("rowindex", rowIndex);
    bind("resultsplane", isOnResultsPlane);
    bind("errorcode", error);
    for (int event = 0; event < eventCount; ++event) {
        const std::string name = "event" + toString(event + 1);
        bind(name + "x", events[event].x);
        bind(name + "y", events[event].y);
        bind(name + "z", events[event].z);
    }
    bind("priobjid", primary.object);
    bind("secobjid", secondary.object);
    bind("priincangle", primary.angle);
    bind("secincangle", secondary.angle);
}

HistoryFile::HistoryFile(const Param& param)
    : row_(std::make_unique<Row>()), isForResultsPlane_(param.m_resplaneonly) {
    createOutput(param.m_outphistfile, &file_);
    const std::vector<HistoryColumn> columns = historyColumns(param);
    int status = 0;
    fitsfile* const fits = qorfits::cfitsio(file_);
    createTable(fits, "PHOTONHISTORY", columns, &status);
    // Room for the statistics and the parameters, so that they don't move the rows.
    fits_set_hdrsize(fits, 280, &status);
    checkForFITSError(status, "creating extension in", param.m_outphistfile);
    qorfits::move(file_, "PHOTONHISTORY");
    if (columns.empty()) return;
    router_ = std::make_unique<qorfits::Router>(file_);
    for (const HistoryColumn& column : columns) row_->connect(*router_, column.name);
}

HistoryFile::~HistoryFile() = default;

void HistoryFile::write(const PhotonOrigin& origin, const engine::PhotonPath& path,
                        long photonNumber) {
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
    for (int event = 0; event < eventCount; ++event)
        row.events[event] =
            event < path.numInteractions ? path.pathCoords[event + 1] : model::CartesianCoord{};
    row.primary = firstImpact(path, engine::pathcode::primary);
    row.secondary = firstImpact(path, engine::pathcode::secondary);
    qorfits::writeRow(file_);
    qorfits::nextRow(file_);
}

fitsfile* HistoryFile::header() {
    qorfits::move(file_, "PHOTONHISTORY");
    return qorfits::cfitsio(file_);
}

void HistoryFile::writeInputPhotons(const Param& param, const model::Photons& photons,
                                    const model::GenTelescope& telescope) {
    const std::string name = qorlog::strip_path(param.m_outphistfile);
    int status = 0;
    fitsfile* const fits = qorfits::cfitsio(file_);
    createTable(fits, "INPUTPHOTONS",
                {{"INITIALTHETA", "1D", "arcmin", "Intial photon direction off-axis angle"},
                 {"INITIALAZIMDIR", "1D", "deg", "Intial photon direction azimuthal angle"},
                 {"ENERGY", "1D", "keV", "Photon energy"},
                 {"NUMPHOTONS", "1J", "", "Number of photons traced for this row"}},
                &status);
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
    double theta = 0, azimuth = 0, energy = 0;
    long count = photons.m_nphotons;
    qorfits::Router router(file_);
    router.connectScalar(qorfits::writeOnly, "INITIALTHETA", theta);
    router.connectScalar(qorfits::writeOnly, "INITIALAZIMDIR", azimuth);
    router.connectScalar(qorfits::writeOnly, "ENERGY", energy);
    router.connectScalar(qorfits::writeOnly, "NUMPHOTONS", count);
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
    router_.reset();
    qorfits::close(file_);
}
