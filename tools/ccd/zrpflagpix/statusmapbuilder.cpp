/*
 * Fills a map of pixel flags from the header of an event table and the calibration files that the
 * parameters name. buildStatusMap() runs one step per source, from the mask to the pixel lists,
 * and a source that is switched off or lacks its keywords is passed over. The steps share nothing
 * but the map and the parameters. The last one judges pixels by flags that earlier steps have set,
 * so it has to stay last.
 */
#include "statusmapbuilder.h"

#include <limits>

#include "areadiscrimination.h"
#include "calibrationfiles.h"
#include "libqorlog_1.0/report.h"
#include "parametervalues/calibrationparameter.h"
#include "regionrules.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace zrpflagpixlib {
namespace {

// Hands the parameter's value to the lookup together with the instrument and telescope of the
// events. Both keywords are read on each call, whatever the value is.
std::string resolve(qorfits::FilePtr events, const std::string& parameter, const std::string& value,
                    const std::string& fileType, const std::string& codeName) {
    return parametervalues::resolveParameter(
        parameter, value,
        {.fileType = fileType,
         .instrument = qorfits::getKeyValStr(events, "INSTRUME"),
         .codeName = codeName,
         .telescope = qorfits::getKeyValStr(events, "TELESCOP")});
}

// True only if none of the keys is missing, so callers can read all of them afterwards.
bool haveKeywords(qorfits::FilePtr events, const std::vector<std::string>& keys) {
    for (const std::string& key : keys)
        if (!qorfits::keywordExists(events, key)) return false;
    return true;
}

/// A keyword that counts rows of a CCD.
int rowKeyword(qorfits::FilePtr events, const std::string& key) {
    // Read in the wider type so that 2147483648, for example, is reported with its keyword.
    // Reading it straight into an int would lose the true value before the check.
    const long long value = qorfits::getKeyValLLong(events, key);
    if (value < std::numeric_limits<int>::min() || value > std::numeric_limits<int>::max())
        fail(key + " keyword is out of range: " + std::to_string(value));
    return static_cast<int>(value);
}

// The name that was found is written back to par, where the caller sees it after the map is built.
void applyMask(qorfits::FilePtr events, Params& par, PixelStatusMap& map) {
    if (text::isNone(par.maskfile)) return;
    par.maskfile = resolve(events, "maskfile", par.maskfile, "mask", "MASK");
    copyMaskArray(par.maskfile, par.nboundnbr, map);
}

// CCD 0 and segment 1 give the keywords C0S1ARON, C0S1ARIN and C0S1AROU. The first has a switch
// for the inclusion and one for each of four exclusions, the second the inclusion's four numbers
// and the third four numbers per exclusion.
AreaDiscrimination readAreas(qorfits::FilePtr events, int ccd, int segment, int readNode) {
    const std::string prefix = "C" + std::to_string(ccd) + "S" + std::to_string(segment);
    const auto numbers = [&](const std::string& name, int count) {
        return parseIntegerList(qorfits::getKeyValStr(events, prefix + name), count);
    };
    return transformAreaDiscrimToAct(segment, readNode, prefix + "ARON", numbers("ARON", 5),
                                     numbers("ARIN", 4), numbers("AROU", 16));
}

void applyAreaDiscrimination(qorfits::FilePtr events, PixelStatusMap& map) {
    if (!haveKeywords(events, {"ACTVNODE"})) {
        logInfo(2) << "Area discrimination flagging will not be performed." << std::endl;
        return;
    }
    // One read node per segment, with both segments of a CCD side by side: segment 1 of CCD 2 is
    // at index 2 * 2 + 1 = 5. parseIntegerList() fills up a short list with its last number, so
    // the index stays within the vector.
    const std::vector<int> readNodes =
        parseIntegerList(qorfits::getKeyValStr(events, "ACTVNODE"), 2 * ccdCount);
    for (int ccd = 0; ccd < ccdCount; ++ccd)
        for (int segment : {0, 1})
            flagAreaDiscrimination(map, ccd, segment,
                                   readAreas(events, ccd, segment, readNodes[2 * ccd + segment]));
}

void applyWindow(qorfits::FilePtr events, const Params& par, PixelStatusMap& map) {
    if (haveKeywords(events, {"WIN_ST", "WIN_SIZE"}))
        flagWindow(map, rowKeyword(events, "WIN_ST"), rowKeyword(events, "WIN_SIZE"),
                   par.nboundnbr);
    else
        logInfo(2) << "Window flagging will not be perfomed" << std::endl;
}

void applyChargeInjection(qorfits::FilePtr events, const Params& par, PixelStatusMap& map) {
    // The order of the conditions ensures that CISTATUS is read only if it exists. A value of 0
    // turns the step off even if the other keywords are set.
    if (!haveKeywords(events, {"CISTATUS", "CIPERIOD", "CIOFFSET", "CIFIRST"}) ||
        qorfits::getKeyValLLong(events, "CISTATUS") == 0) {
        logInfo(2) << "Charge injection flagging will not be performed" << std::endl;
        return;
    }
    // The values must follow the order of the struct's fields, since all are int and a swap would
    // still compile. With period 50, offset 1 and first 10 the rows are 11, 61, 111 and so on.
    const ChargeInjection injection{rowKeyword(events, "CIPERIOD"), rowKeyword(events, "CIOFFSET"),
                                    rowKeyword(events, "CIFIRST")};
    flagChargeInjectionRows(map, injection, par.citrailnbr, par.ciprenbr);
}

// Each list can be left out on its own. Only the name of the bad pixel file goes through
// resolve(); the other two are passed on as given.
void applyPixelLists(qorfits::FilePtr events, Params& par, PixelStatusMap& map) {
    if (text::isNone(par.badpixfile)) {
        logInfo(2) << "No badpixel status set" << std::endl;
    } else {
        par.badpixfile = resolve(events, "badpixfile", par.badpixfile, "bad pixel", "BADPIX");
        const PixArray pixels = loadBadPix(par.badpixfile, events);
        logDebug() << "Number of bad pixels: " << pixels.npixel << std::endl;
        flagPixelList(map, pixels, ccdstatus::badPixel, ccdstatus::nearBadPixel, par.npixnbr);
        // The same list serves a second time, because maskColumns() also reaches the rest of the
        // columns in which its entries lie.
        maskColumns(map, pixels, par.npixnbr);
    }
    if (text::isNone(par.hotpixfile)) {
        logInfo(2) << "No hotpixel status set." << std::endl;
    } else {
        const PixArray pixels = loadHotPix(par.hotpixfile, events);
        logDebug() << "Number of hot pixels: " << pixels.npixel << std::endl;
        // Neighbours of hot and bad pixels share one flag, so the map doesn't tell which list it
        // came from. Those of flickering pixels have their own.
        flagPixelList(map, pixels, ccdstatus::hotPixel, ccdstatus::nearBadPixel, par.npixnbr);
    }
    if (text::isNone(par.flickpixfile)) {
        logInfo(2) << "No flickpixel status set." << std::endl;
    } else {
        const PixArray pixels = loadPix(par.flickpixfile, events);
        logDebug() << "Number of flickering pixels: " << pixels.npixel << std::endl;
        flagPixelList(map, pixels, ccdstatus::flickeringPixel, ccdstatus::nearFlickeringPixel,
                      par.npixnbr);
    }
}

}  // namespace

void buildStatusMap(qorfits::FilePtr events, Params& par, PixelStatusMap& map) {
    applyMask(events, par, map);
    applyAreaDiscrimination(events, map);
    applyWindow(events, par, map);
    applyChargeInjection(events, par, map);
    applyPixelLists(events, par, map);
    // Looks for badNeighbourFlags, which the charge injection rows and the pixel lists bring in.
    // Run before them, it would miss their pixels.
    flagSurroundingBad(map);
}

}  // namespace zrpflagpixlib
