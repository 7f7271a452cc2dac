/*
 * Sorts the GTI tables of a FITS file into those for everybody and those for single pixels, by
 * their DETNAM keyword. loadGTIFile hands examine either the one table that the name selects or
 * each binary table in turn, and examine fills the GTIFile or logs why it skips the table. The
 * result is checked only after the last table, so that exactly one kind remains, on which timesOf
 * relies.
 */
#include "gtifile.h"

#include <algorithm>

#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "qorgen.h"

using qorlog::fail;
using qorlog::logInfo;

namespace {

constexpr int everyPixel = -1, noPixel = -2;

// Case doesn't count, nor do the three characters before the digits: pix07 gives 7. With 36
// pixels, PIX36 gives noPixel.
int pixelOf(const std::string& detnam) {
    const std::string detector = qorgen::strtoupper(detnam);
    if (detector == "PIXEL") return everyPixel;
    if (detector.size() != 5 || detector.find_first_not_of("0123456789", 3) != std::string::npos)
        return noPixel;
    // Both characters are digits by now, so the conversion can't throw.
    const int pixel = std::stoi(detector.substr(3));
    return pixel < qorqmv::pixelCount ? pixel : noPixel;
}

void examine(qorfits::FilePtr table, const std::string& name, qmvgain::GTIFile& file) {
    const bool isNamed = qorfits::keywordExists(table, "DETNAM");
    const int pixel = isNamed ? pixelOf(qorfits::getKeyValStr(table, "DETNAM")) : everyPixel;
    if (pixel == noPixel) {
        logInfo(3) << name << ": not valid GTI extension; skipping" << std::endl;
        return;
    }
    std::optional<missiontimes::GoodTimes>& times =
        pixel == everyPixel ? file.general : file.pixels[pixel];
    const std::string whose =
        pixel == everyPixel ? "general GTI" : "GTI for pixel " + std::to_string(pixel);
    // The first table for a pixel, or for everybody, wins.
    if (times) {
        logInfo(3) << name << ": already have " << whose << "; skipping extension" << std::endl;
        return;
    }
    const std::string kind = pixel == everyPixel ? "general" : "pixel " + std::to_string(pixel);
    logInfo(3) << name << ": " << (isNamed ? "" : "no DETNAM defined, ") << "opening as " << kind
               << " GTI" << std::endl;
    times.emplace(missiontimes::readIntervals(table));
}

bool hasValue(const std::optional<missiontimes::GoodTimes>& times) { return times.has_value(); }

}  // namespace

missiontimes::GoodTimes* qmvgain::GTIFile::timesOf(int pixel) {
    // The pointer leads into this object and lasts no longer than it. The pixel must lie in 0 to
    // pixelCount - 1.
    if (general) return &*general;
    return pixels[pixel] ? &*pixels[pixel] : nullptr;
}

qmvgain::GTIFile qmvgain::loadGTIFile(const std::string& name) {
    GTIFile file;
    const qorfits::OpenFile table(name);
    if (!qorfits::isPrimary(table)) {
        examine(table, name, file);
    } else {
        for (bool found = qorfits::firstHDU(table, qorfits::binaryTable); found;
             found = qorfits::nextHDU(table, qorfits::binaryTable))
            examine(table, name + "[" + qorfits::getKeyValStr(table, "EXTNAME") + "]", file);
    }
    const bool anyPixel = std::any_of(file.pixels.begin(), file.pixels.end(), hasValue);
    if (file.general && anyPixel)
        fail("GTI file, " + name +
             ", cannot contain both a general GTI and pixel-dependent GTI extensions");
    if (!file.general && !anyPixel) fail("GTI file, " + name + ", has no valid GTI extension");
    return file;
}
