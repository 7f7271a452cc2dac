/*
 * Makes the photons that enter the telescope, drawn at random or read from a table. For drawn
 * ones, moveTo first fills a template with what a source position fixes; next copies it, gives
 * extended sources a new direction, and then sets the starting point. For a table, the columns are
 * tied to members, so that reading a row fills these and the photon is built from them. Directions
 * are those of travel, down to the telescope, so their z is negative. Both classes keep references
 * to the aperture, and PhotonSource also to the parameters and photon settings, which must outlive
 * them.
 */
#include "photonsource.h"

#include <cmath>

#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "model/geometry.h"
#include "model/utilities.h"
#include "parametervalues/numberlist.h"
#include "text/text.h"

using model::DirectionVector, model::Param, model::singleRadiansPerArcmin,
    model::singleRadiansPerDegree, model::Telescope, model::toString, model::vector1Ddbl;
using qorlog::fail;
using qorlog::logInfo;

namespace {

// The model's angles give the direction towards the source, and a photon travels the other way.
DirectionVector opposite(const DirectionVector& direction) { return {-direction}; }

void setDirection(const DirectionVector& direction, SourcePhoton& source) {
    source.photon.direction = direction;
    // The path length per unit of height: a unit vector with z = -0.5 gives 2. A z of 0 gives
    // infinity, which PhotonFile::next keeps out by refusing such a photon.
    source.photon.slantPower = 1 / std::fabs(direction.z);
}

void setPosition(const model::CartesianCoord& position, SourcePhoton& source) {
    const auto [radius, azimuth] = model::getRadiusAndAzimuth(position.x, position.y);
    source.photon.position = source.origin.position = position;
    source.photon.radius = source.origin.radius = radius;
    source.photon.azimuth = source.origin.positionAzimuth = azimuth;
}

// Refuses too many numbers as well as too few, so callers may index the result up to the count
// without checks.
vector1Ddbl numbersIn(const std::string& parameter, const std::string& text, size_t count) {
    vector1Ddbl numbers;
    parametervalues::listStringsToDoubles(text, numbers);
    if (numbers.size() != count)
        fail("The '" + parameter + "' parameter needs " + toString(count) + " numbers");
    return numbers;
}

/// The foil that the diagnostic parameters name.
const model::VMQObject& diagnosticFoil(const Telescope& telescope, bool hasPrecollimator,
                                       int segment, int sector, int shell) {
    const model::SectorsShells& layout = telescope.m_sectorsShells;
    if (1 <= segment && segment <= layout.m_numSegments && 1 <= sector &&
        sector <= layout.m_sectorsPerSegment && 1 <= shell && shell <= layout.m_numShells) {
        // The parameters count from 1 and the grid from 0, with the sectors of all segments in one
        // row. With 4 sectors per segment, segment 2 and sector 3 give column 4 + 2 = 6.
        const int column = (segment - 1) * layout.m_sectorsPerSegment + sector - 1;
        const int index =
            layout.m_objectGrid[hasPrecollimator ? model::PCOL : model::PRIMARY][column][shell - 1];
        // A negative index marks a place without a foil, which ends in the same failure as numbers
        // out of range.
        if (index >= 0) return telescope.m_objects[index];
    }
    fail("The telescope has no segment " + toString(segment) + ", sector " + toString(sector) +
         " and shell " + toString(shell) + ", as the 'diagpars' parameter asks for");
}

// If the first of the five numbers is negative, the last two are x and y as they stand. Otherwise
// the first three name a segment, sector and shell, and the last two are fractions of the way
// across the gap between that shell and the one before it.
model::CartesianCoord diagnosticPoint(const Param& param, const Telescope& telescope, double z) {
    const vector1Ddbl values = numbersIn("diagpars", param.m_diagpars, 5);
    if (values[0] < 0) return {values[3], values[4], z};
    const int segment = int(values[0]), sector = int(values[1]), shell = int(values[2]);
    // The gap needs the foil of shell - 1, which shell 1 doesn't have.
    if (shell < 2)
        fail(
            "Diagnostic mode cannot inject photons between outermost shell and outer housing wall: "
            "Try again with a different shell number");
    const bool hasPrecollimator = param.m_doPrecollimator;
    const model::VMQObject &inner = diagnosticFoil(telescope, hasPrecollimator, segment, sector,
                                                   shell - 1),
                           &outer =
                               diagnosticFoil(telescope, hasPrecollimator, segment, sector, shell);
    const double start = std::fabs(inner.m_angles[0]), end = std::fabs(inner.m_angles[1]);
    const double azimuth = start + values[4] * (end - start);
    const double innerRadius = inner.m_geometry[9], outerRadius = outer.m_geometry[9];
    // Linear between the two foils: radii of 60 and 64 with a fraction of 0.25 give 61. The
    // azimuth above is found likewise, from the inner foil's angles alone.
    const double radius = innerRadius + values[3] * (outerRadius - innerRadius);
    return {radius * std::cos(azimuth), radius * std::sin(azimuth), z};
}

}  // namespace

PhotonSource::PhotonSource(const Param& param, const model::Photons& photons,
                           const Telescope& telescope, const Aperture& aperture)
    : param_(param),
      photons_(photons),
      aperture_(aperture),
      focalLength_(telescope.m_general.m_focalLength) {
    if (param.m_sourceType == model::BETAMODEL) {
        betaModel_ = numbersIn("betapars", param.m_betapars, 3);
        // Written as a negation so that NaN, which isn't greater than 0 either, is refused too.
        if (!(betaModel_[0] > 0))
            fail("The core radius in the 'betapars' parameter must be positive");
    }
    if (param.m_sourceType == model::DIAGNOSTICMODE)
        diagnosticPoint_ = diagnosticPoint(param, telescope, aperture.m_z);
}

// Must be called before the first photon of each position. Everything set here goes into the
// template, which next copies and never changes.
void PhotonSource::moveTo(const SourcePosition& position) {
    position_ = position;
    const auto& [offaxis, roll] = position;
    const double theta = photons_.m_offaxisThetaRad[offaxis];
    // How far from the axis the image falls in the focal plane: a focal length of 10000 mm and an
    // angle of 0.001 rad give about 10 mm.
    const double distance = focalLength_ * std::tan(theta);
    PhotonOrigin& origin = template_.origin;
    origin.theta = photons_.m_offaxisArcmin[offaxis];
    origin.azimuth = photons_.m_rollAnglesDeg[roll];
    origin.hasSourcePosition = true;
    origin.toCentreX = distance * photons_.m_cosRoll[roll];
    origin.toCentreY = distance * photons_.m_sinRoll[roll];
    ::setDirection(opposite(model::getDirectionFromAngles(theta, photons_.m_rollAnglesRad[roll])),
                   template_);
}

// Point sources keep the direction from the template. Extended ones draw an offset from the centre
// for each photon.
void PhotonSource::setDirection(SourcePhoton& source) const {
    if (!photons_.m_extendedSource) return;
    const model::SourceOffset offset =
        param_.m_sourceType == model::FLATCIRCLE
            ? model::getFlatCircleAngles(param_.m_flatradius)
            : model::getBetaModelAngles(betaModel_[0], betaModel_[1], betaModel_[2]);
    const auto& [offaxis, roll] = position_;
    ::setDirection(opposite(model::getExtendedSourceDirection(
                       photons_.m_cosOffaxis[offaxis], photons_.m_sinOffaxis[offaxis],
                       photons_.m_cosRoll[roll], photons_.m_sinRoll[roll], offset)),
                   source);
    // For extended sources the origin's angles become those of the offset. centre() still has
    // those of the position, as only the copy changes.
    source.origin.theta = offset.theta / singleRadiansPerArcmin;
    source.origin.azimuth = offset.phi / singleRadiansPerDegree;
}

SourcePhoton PhotonSource::next(double energy) const {
    SourcePhoton source = template_;
    source.origin.energy = energy;
    // Stays ahead of setPosition, since both may draw random numbers: swapping them would give
    // other photons for the same seed.
    setDirection(source);
    const bool isDiagnostic = param_.m_sourceType == model::DIAGNOSTICMODE;
    setPosition(isDiagnostic ? diagnosticPoint_ : drawPoint(aperture_), source);
    return source;
}

PhotonFile::PhotonFile(const Param& param, const Aperture& aperture)
    : isList_(param.m_sourceType == model::PHOTONLIST), aperture_(aperture) {
    qorfits::open(param.m_psrcfile, "", &file_);
    qorfits::selectTable(file_);
    logInfo(2) << "Processing file: " << param.m_psrcfile << std::endl;
    row_ = std::make_unique<qorfits::Router>(file_);
    // Ties a column to a member by reference, so that readRow can fill it. The members must stay
    // where they are, and the class can't be copied.
    const auto connect = [this](const char* column, double& value) {
        row_->connectScalar(qorfits::readOnly, column, value);
    };
    qorfits::convertColumns(file_, {"ENERGY"}, "keV");
    connect("ENERGY", energy_);
    if (isList_) {
        qorfits::convertColumns(file_, {"THETA", "PHI"}, "rad");
        connect("THETA", theta_);
        connect("PHI", phi_);
    } else {
        qorfits::convertColumns(file_, {"X", "Y", "Z"}, "mm");
        connect("X", position_.x);
        connect("Y", position_.y);
        connect("Z", position_.z);
        connect("UNITX", direction_.x);
        connect("UNITY", direction_.y);
        connect("UNITZ", direction_.z);
    }
    qorfits::firstRow(file_);
}

PhotonFile::~PhotonFile() {
    // The router was built on the file, so it goes first. Left to the compiler, it would be
    // destroyed after this body, when the file is already closed.
    row_.reset();
    qorfits::close(file_);
}

bool PhotonFile::next(SourcePhoton& photon) {
    if (!qorfits::readOK(file_)) return false;
    qorfits::readRow(file_);
    // Moves on at once, so that the next call's readOK tells whether there is another row. The
    // members still hold the row just read.
    qorfits::nextRow(file_);
    photon = isList_ ? fromList() : fromGroundModel();
    const auto& [x, y, z] = photon.photon.direction;
    // One sum tests four numbers, as a NaN or infinity in any of them makes the sum not finite.
    // The radius stands for x and y of the position.
    if (!std::isfinite(x + y + z + photon.photon.radius))
        fail("A photon in " + qorfits::fileName(file_) + " has no position or direction");
    if (z >= 0)
        fail("A photon in " + qorfits::fileName(file_) + " doesn't travel down to the telescope");
    // Comes after the assignment above, which replaces the whole photon.
    photon.origin.energy = energy_;
    return true;
}

// The list has no positions, so the point in the aperture is drawn. The angles were converted to
// radians on reading, and the history takes arcminutes and degrees.
SourcePhoton PhotonFile::fromList() const {
    SourcePhoton source;
    ::setDirection(opposite(model::getDirectionFromAngles(theta_, phi_)), source);
    source.origin.theta = theta_ / singleRadiansPerArcmin;
    source.origin.azimuth = phi_ / singleRadiansPerDegree;
    setPosition(drawPoint(aperture_), source);
    return source;
}

SourcePhoton PhotonFile::fromGroundModel() const {
    SourcePhoton source;
    ::setDirection(direction_, source);
    const model::PolarPosition across = model::getRadiusAndAzimuth(direction_.x, direction_.y);
    // For a unit vector the length of its x and y part is the sine of the off-axis angle, taken
    // here as the angle itself. That is close for small ones: 0.001 gives 3.44 arcmin.
    source.origin.theta = across.radius / singleRadiansPerArcmin;
    source.origin.azimuth = across.azimuth / singleRadiansPerDegree;
    // The table may give the position at another height, so it is moved along the direction to the
    // plane of the aperture.
    setPosition(model::getZPlaneIntercept(position_, direction_, aperture_.m_z), source);
    return source;
}
