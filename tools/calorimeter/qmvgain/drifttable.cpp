/*
 * Lays out the output file of the drift fit and later fills its profile table. Creation adds the
 * columns and descriptive keywords of each table but no rows. The fitted groups are written
 * elsewhere, through the column names set here, while writeGridProfile puts the profiles of the
 * pixels, whose meshes may start and end at different channels, onto one common channel axis, a
 * row for each channel.
 */
#include "drifttable.h"

#include <array>
#include <cmath>

#include "qormission.h"

using outputcolumns::addColumns;
using outputcolumns::OutputColumn;

namespace {

// Pads to two digits, so pixel 7 gives AMPLITUDE07 and pixel 12 gives AMPLITUDE12. Creation and
// writing both build the names here, which keeps them equal.
std::string amplitudeColumn(int pixel) {
    return std::string("AMPLITUDE") + (pixel < 10 ? "0" : "") + std::to_string(pixel);
}

void addTable(qorfits::FilePtr file, const std::string& extension) {
    qorfits::addEmptyTbl(file, extension);
    qorfits::writeKeyValStr(file, "TELESCOP", qormission::getTELESCOPString(),
                            "Telescope mission name");
    qorfits::writeKeyValStr(file, "INSTRUME", "QMV", "Instrument name");
    qorfits::writeKeyValStr(file, "DETNAM", "PIXEL", "Detector subsystem");
}

void describeRun(const qmvgain::Par& par, const qmvgain::PixelMeshes& meshes,
                 double gainTemperature, qorfits::FilePtr file) {
    qorfits::writeKeyValStr(file, "CALTYPE", par.calmethod,
                            "Calibration method: Cal-pix, ZDQ, or Fe55");
    qorfits::writeKeyValLLong(file, "TEMPIDX", par.tempidx,
                              "Gain temperature index used for building profile");
    qorfits::writeKeyValDbl(file, "GAINTEMP", gainTemperature,
                            "Gain temperature [K] used for building profile");
    qorfits::writeKeyValStr(file, "ENERGREF", par.linetocorrect, "Calibration line used in fit");
    qorfits::writeKeyValDbl(file, "CH_START", meshes.first, "First energy channel");
    qorfits::writeKeyValDbl(file, "CH_STOP", meshes.last(), "Last energy channel");
    qorfits::writeKeyValDbl(file, "CH_WIDTH", 1.0, "Energy channel width");
    qorfits::writeKeyValStr(file, "PICOLUMN", "PHA", "Energy column used in fitting");
}

}  // namespace

void qmvgain::createDriftOutput(const Par& par, const PixelMeshes& meshes, double gainTemperature,
                                qorfits::FilePtr& file) {
    qorfits::create(par.outfile, "", &file);
    if (!par.gridprofile) {
        addTable(file, "Drift_energy");
        addColumns(file, qorgain::groupColumns("PIXEL", "1I", "Pixel Number range 0-35"));
        // BINMESH is a fixed-length array column sized for the longest mesh of any pixel: a
        // longest mesh of 800 bins gives the format 800D. The code that connects the column has to
        // use the same length.
        addColumns(file, {{"NEVENT", "1I", "Number of events in fitting group"},
                          {"BINMESH", std::to_string(meshes.longest) + "D", "Energy bins"}});
        addColumns(file, qorgain::spectrumColumns(meshes.longest));
        addColumns(file, {{"TEMP_FIT", "1D", "Temperature from fit"},
                          {"TEMP_AVE", "1D", "Temperature from bin average"}});
        describeRun(par, meshes, gainTemperature, file);
        // The row writer passes the same par.fit.uncertainties flag when it connects its results,
        // so both places must agree on whether these columns exist.
        if (par.fit.uncertainties)
            addColumns(file, qorgain::uncertaintyColumns(par.fit.functions, par.fit.shiftTrials,
                                                         par.fit.widthTrials));
    }
    addTable(file, "Grid_profile");
    std::vector<OutputColumn> columns = {{"PHA", "1D", "Pulse height amplitude", "chan"}};
    for (int pixel = 0; pixel < qorqmv::pixelCount; ++pixel)
        columns.push_back(
            {amplitudeColumn(pixel), "1D", "Profile amplitude for pixel " + std::to_string(pixel)});
    addColumns(file, columns);
    describeRun(par, meshes, gainTemperature, file);
}

void qmvgain::writeGridProfile(const PixelMeshes& meshes, qorfits::FilePtr file) {
    qorfits::move(file, "Grid_profile");
    // The router keeps the addresses of pha and of the array elements, so these must stay in place
    // while rows are written. They are connected once, and each writeRow takes their current
    // values.
    double pha = 0;
    std::array<double, qorqmv::pixelCount> amplitudes{};
    qorfits::Router row(file);
    row.connectScalar(qorfits::writeOnly, "PHA", pha);
    for (int pixel = 0; pixel < qorqmv::pixelCount; ++pixel)
        row.connectScalar(qorfits::writeOnly, amplitudeColumn(pixel), amplitudes[pixel]);
    qorfits::firstRow(file);
    for (int i = 0; i < meshes.count; ++i) {
        pha = meshes.first + i;
        for (int pixel = 0; pixel < qorqmv::pixelCount; ++pixel) {
            // All meshes have steps of one channel and the same fraction.
            const qorgain::CalProfile& profile = meshes.profiles[pixel];
            // Turns a channel into an index of this pixel's own mesh. With meshes.first at 100 and
            // mesh[0] at 120, row 0 gives point -20, which is off the mesh, and row 25 gives 125 -
            // 120 = 5. Rounding, rather than truncating, keeps a difference such as 4.9999999 from
            // landing on point 4.
            const long point = std::lround(pha - profile.mesh[0]);
            const bool onMesh = point >= 0 && point < profile.count;
            // The amplitude is set for each pixel on each row, with 0 outside its mesh. Otherwise
            // the value of the previous channel would remain in the buffer and be written again.
            amplitudes[pixel] = onMesh ? profile.amplitude[point] : 0;
        }
        qorfits::writeRow(file);
        qorfits::nextRow(file);
    }
}
