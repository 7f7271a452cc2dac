/// Flags the CCD camera's events by what is known of their pixels.

#include <algorithm>
#include <optional>

#include "badpixeloutput.h"
#include "calibrationfiles.h"
#include "eventtable.h"
#include "flaglist.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "parameters.h"
#include "qorapp.h"
#include "statusdefinition.h"
#include "statusmapbuilder.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::logInfo;
using namespace zrpflagpixlib;

namespace {

// A null badPixels or badImage means that this output isn't wanted; BadPixelList and doWork test
// for it.
struct Outputs {
    qorfits::FilePtr events = nullptr, badPixels = nullptr, badImage = nullptr;
};

// Everything later works on the clone in outfile: rows are read from it and written back to it.
void openEvents(const Params& par, qorfits::FilePtr& events) {
    qorfits::clone(par.infile, par.outfile, &events, true);
    qorfits::selectTable(events, "EVENTS");
    qormission::checkEmptyTable(events, par.infile);
    keywordcheck::requireKeyword(events, "INSTRUME", {"ZRP"}, "input file");
    // Asked for now, so that a run without them fails before its work.
    for (const char* key : {"DETNAM", "TELESCOP"}) qorfits::getKeyValStr(events, key);
}

void createBadPixelOutputs(const Params& par, Outputs& files) {
    if (!text::isNone(par.outbadpix)) {
        qorfits::create(par.outbadpix, "", &files.badPixels);
        qorfits::addHDU(files.events, "EVENTS", files.badPixels, "PIXELS");
    }
    if (!text::isNone(par.outbadimg)) qorfits::create(par.outbadimg, "", &files.badImage);
}

// The order counts: the map is built from the open event table, and outbadimg must be settled
// before the outputs are created. If building the map throws, this run has created neither of
// them.
void initialize(Params& par, Outputs& files, PixelStatusMap& map) {
    openEvents(par, files.events);
    qorfits::writeKeyComment(files.events, statusDefinition());
    if (!qorfits::keywordExists(files.events, "EVENTTHR"))
        logInfo(2) << "Event threshold flagging will not be performed." << std::endl;
    if (text::isNone(par.maskfile) && !text::isNone(par.outbadimg)) {
        logInfo(2) << " *** outbadimg parameter not set to NONE but no input maskfile. Skipping "
                      "image creation."
                   << std::endl;
        // The image is made with the mask file, so without one it is switched off here, and
        // createBadPixelOutputs then leaves badImage null.
        par.outbadimg = "NONE";
    }
    buildStatusMap(files.events, par, map);
    createBadPixelOutputs(par, files);
    qorapp::writeParametersToLog();
}

/// The list of events on bad pixels, one row for each.
class BadPixelList {
public:
    // Connects the list to row once; append then writes whatever row holds at that moment. The row
    // must therefore outlive the list. Without a file the list does nothing.
    BadPixelList(qorfits::FilePtr file, EventRow& row) : file_(file) {
        if (!file_) return;
        columns_.emplace(file_);
        connectList(*columns_, row);
        qorfits::enableBufferPadding(file_);
        qorfits::firstRow(file_);
    }
    void append() {
        if (!file_) return;
        qorfits::writeRow(file_);
        qorfits::nextRow(file_);
    }

private:
    qorfits::FilePtr file_;
    // Empty when there is no file, since a Router can't be made without one.
    std::optional<qorfits::Router> columns_;
};

void logRejected(long long row) {
    logInfo(2) << " *** PROC_STATUS false at row " << row << std::endl;
    logInfo(2) << "Skipping row." << std::endl;
}

void logIllegal(const Coordinate& coordinate, const Event& event, long long row) {
    const std::string column = coordinate.column;
    logInfo(2) << " *** " << column
               << (column == "SEGMENT" ? " null or is out of range for row "
                                       : " is null or out of range for row ")
               << row << std::endl;
    logInfo(2) << column << ": " << event.*coordinate.value << "\nSkipping row." << std::endl;
}

void logTotals(const FlagTotals& totals) {
    logInfo(2) << "Total Flags Counted:" << std::endl;
    for (int flag = 1; flag <= ccdstatus::flagCount; ++flag)
        if (totals[flag - 1] > 0)
            logInfo(2) << "      Flag " << flag << ": " << totals[flag - 1] << std::endl;
}

// A row takes one of three paths. With a bad PROC_STATUS it is neither changed nor counted. With
// an illegal coordinate it gets outOfCcd and is written back, but never listed; its earlier flags
// stay even if resetFlags is set, because flagEvent isn't called. Otherwise it is flagged, listed
// if its pixel calls for it, and written back.
FlagTotals flagEvents(const FlagSettings& settings, const Coordinates& coordinates,
                      const PixelStatusMap& map, const Outputs& files) {
    const qorfits::FilePtr events = files.events;
    FlagTotals totals{};
    EventRow row;
    qorfits::Router columns(events);
    // The event table and the list share this row, which is how the list gets its values without a
    // copy.
    connectEvents(events, columns, row);
    BadPixelList list(files.badPixels, row);
    qorfits::forEachRow(events, [&] {
        const long long number = qorfits::currentRow(events);
        if (!row.procStatus.isGood()) {
            logRejected(number);
            return;
        }
        // Must come before flagEvent, which looks up the pixel by these coordinates without
        // checking them.
        if (const Coordinate* illegal = findIllegal(coordinates, row.event)) {
            logIllegal(*illegal, row.event, number);
            addFlags(bitOf(ccdstatus::outOfCcd), row.event, totals);
        } else {
            // Has to precede flagEvent, which adds its marks to phasMask, while the list wants the
            // mask as read.
            std::ranges::copy(row.event.phasMask, row.maskAsRead);
            // The decision rests on the flags that flagEvent returns, those of the pixel, so flags
            // that the event brought along don't put it on the list. Appending afterwards gives
            // the list the new status.
            if (isListed(flagEvent(map, settings, row.event, totals))) list.append();
        }
        qorfits::writeRow(events);
    });
    return totals;
}

void doWork(const Params& par, const Outputs& files, const PixelStatusMap& map) {
    FlagSettings settings{.badStatusMask = wordOfBits(par.badStatusList),
                          .copyPhas = par.copyphas,
                          .resetFlags = par.resetflags};
    // Completes the settings with the nulls, which come from the table and not from the
    // parameters; flagEvents needs both.
    readPhasNulls(files.events, settings);
    const Coordinates coordinates = readCoordinateLimits(files.events);
    const FlagTotals totals = flagEvents(settings, coordinates, map, files);
    const CcdSelection included = includedCcds(files.events, par);
    if (files.badImage)
        writeBadPixelImage(par.maskfile, included, map, settings.badStatusMask, files.badImage);
    logTotals(totals);
}

void finalize(Outputs& files) {
    qorfits::close(files.events);
    qorfits::close(files.badPixels);
    qorfits::close(files.badImage);
    logInfo(2) << "Finished." << std::endl;
}

}  // namespace

// The steps share these three objects by reference, each building on what the earlier ones filled
// in. The map holds 4 x 640 x 640 words of 8 bytes, about 13 MB, so it is passed on and never
// copied.
int main(int argc, char** argv) {
    Params par;
    Outputs files;
    PixelStatusMap map;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, files, map); },
        [&] { doWork(par, files, map); }, [&] { finalize(files); });
}
