/*
 * Reads the weighting map of a spectrum file, with its observation and its place on the detector.
 * All steps share one open file and depend on its current extension: the map's keywords and pixels
 * come first, then logChannels moves on to the spectrum. The open file is kept in the result, so
 * it outlasts the reading.
 */
#include "weightmap.h"

#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logInfo;

namespace zrprmf {
namespace {

std::string readDate(qorfits::FilePtr file) {
    const std::string date = qorfits::getKeyValStr(file, "DATE-OBS");
    // The date and the T take 11 characters, so 2016-03-01 alone, with 10, is refused. What
    // follows the T isn't checked.
    if (date.size() < 11 || date.find('T') == date.npos)
        fail("unexpected value for DATE-OBS keyword: " + date +
             "; expecting format YYYY-MM-DDThh:mm:ss");
    return date;
}

void readPlace(qorfits::FilePtr file, long long columns, long long rows, WeightMap& map) {
    // Offsets count the map's pixels from 1. With a WMREBIN of 320, two columns at offset 1 span X
    // 1 to 640, and at offset 3 they would begin at 641.
    const long long offsetX = qorfits::getKeyValLLong(file, "X-OFFSET") - 1;
    const long long offsetY = qorfits::getKeyValLLong(file, "Y-OFFSET") - 1;
    map.rebin = qorfits::getKeyValLLong(file, "WMREBIN");
    map.lowerX = offsetX * map.rebin + 1;
    map.lowerY = offsetY * map.rebin + 1;
    map.upperX = (columns + offsetX) * map.rebin;
    map.upperY = (rows + offsetY) * map.rebin;
    logInfo(2) << "Found WMAP with size " << columns << "x" << rows << std::endl;
    logInfo(2) << "WMAP lower left boundary is " << map.lowerX << "," << map.lowerY << std::endl;
    logInfo(2) << "WMAP upper left boundary is " << map.upperX << "," << map.upperY << std::endl;
}

void logChannels(qorfits::FilePtr file) {
    // The file stays at this extension afterwards, so whatever needs the map's keywords has to be
    // read before.
    qorfits::move(file, "SPECTRUM");
    long long lowest = 0, highest = 0;
    qorfits::columnRange(file, "CHANNEL", lowest, highest);
    logInfo(3) << "CHANNEL of PHA file has TLMIN=(" << lowest << "), TLMAX=(" << highest << ")"
               << std::endl;
}

}  // namespace

WeightMap readWeightMap(const std::string& infile) {
    WeightMap map;
    map.file = std::make_shared<qorfits::OpenFile>(infile, "WMAP");
    const qorfits::FilePtr file = *map.file;
    if (!qorfits::isImage(file)) fail("No image in PHA file " + infile);
    map.observation = ccdcalibrationtable::readObservation(file);
    // The subregions' corners are detector coordinates, so a map in any other system can't be
    // compared with them.
    if (qorfits::getKeyValStr(file, "MTYPE1") != "DET")
        fail("Invalid coordinate type in WMAP image");
    // This must follow readObservation, whose result replaces the whole observation.
    map.observation.date = readDate(file);
    long long columns = 0, rows = 0;
    qorfits::readImage(file, map.counts, columns, rows);
    readPlace(file, columns, rows, map);
    logChannels(file);
    logInfo(3) << "Average observing time is "
               << 0.5 * (map.observation.start + map.observation.stop) << std::endl;
    return map;
}

}  // namespace zrprmf
