/// Appends the occurrences of one file of the strip imager or the Compton camera to those of
/// another.

#include <algorithm>

#include "filetimes.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/lists.h"
#include "jvdwkzevtid.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "qorapp.h"
#include "qorgen.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logWarning;

namespace {

// The names as entered. An input may carry a CFITSIO filter, as in
// second.fits[EVENTS][OCCURRENCE_ID>3].
struct Par {
    std::string infile1, infile2, outfile;
};

// The open files and what was read of their times. initialize fills it, doWork uses it and
// finalize closes the files.
struct Files {
    // A copy of the first input, or of the second where the first has no occurrences. The inputs
    // themselves stay unchanged.
    qorfits::FilePtr output = nullptr;
    /// Whose occurrences and times are added to the output's; null when it has nothing to do with
    /// them.
    qorfits::FilePtr added = nullptr;

    // Filled together by readTimes, before any row is appended; without an added file they are not
    // used.
    jvdwkzmerge::Times times, addedTimes;
    double offset = 0;  ///< takes the added file's times to those of the output
};

Par getPar() {
    // The braces make the parameters be asked for in this order.
    return Par{qorapp::getParString("infile1"), qorapp::getParString("infile2"),
               qorapp::getParString("outfile")};
}

// Looks into the file before anything is cloned, because the answer decides which input the output
// is a copy of.
bool hasOccurrences(const std::string& name) {
    const qorfits::OpenFile file(name);
    qorfits::selectTable(file, "EVENTS");
    return qorfits::numRows(file) > 0;
}

/// Both files are at their occurrences.
void makeRoomForLists(const Par& par, const Files& files) {
    int status = 0;
    if (fitscalls::requireListsWithin(qorfits::cfitsio(files.output), &status))
        fail(par.infile1 + " is damaged: lists of its EVENTS reach beyond their end");
    // The added rows bring their lists along, so the output needs room for those of both files. A
    // failure to tell either size stays in status and goes on into the next call.
    const long long size = fitscalls::sizeOfLists(qorfits::cfitsio(files.output), &status) +
                           fitscalls::sizeOfLists(qorfits::cfitsio(files.added), &status);
    if (fitscalls::makeRoomForLists(qorfits::cfitsio(files.output), size, &status))
        fail("can't make room for the lists of both files");
}

// Compares without regard to case: "jvd1" and "JVD1" are the same unit.
std::string upperValue(qorfits::FilePtr file, const std::string& keyword) {
    return qorgen::strtoupper(qorfits::getKeyValStr(file, keyword));
}

bool haveSame(const Files& files, const std::string& keyword) {
    return upperValue(files.output, keyword) == upperValue(files.added, keyword);
}

/// Throws where one file counts in UTC, whose leap seconds nobody could tell.
void readTimes(Files& files) {
    // Each call takes its file back to the occurrences, where the later steps expect it.
    files.times = jvdwkzmerge::readTimes(files.output);
    files.addedTimes = jvdwkzmerge::readTimes(files.added);
    const auto countsInUtc = [](const keywordcheck::Epoch& epoch) {
        return text::isEqualNoCase(epoch.system, "UTC");
    };
    const keywordcheck::Epoch& epoch = files.times.epoch;
    // The good times may count from another epoch than the occurrences, so both of the added
    // file's are checked.
    for (const auto& added : {files.addedTimes.epoch, files.addedTimes.goodEpoch})
        if (countsInUtc(epoch) || countsInUtc(added))
            keywordcheck::requireSameEpoch(epoch, added, qorfits::fileName(files.added));
    // For an output that counts from MJD 56658 and an added file from 56659 this is 86400: 201 s
    // in the added file become 86601 s.
    files.offset = fitscalls::secondsBetween(epoch, files.addedTimes.epoch);
}

/// The first file has no occurrences, but perhaps good times.
void startWithSecond(const Par& par, Files& files) {
    qorfits::clone(par.infile2, par.outfile, &files.output, true);
    qorfits::selectTable(files.output, "EVENTS");
    qorfits::open(par.infile1, "", &files.added);
    qorfits::selectTable(files.added, "EVENTS");
    // A keyword that either file lacks counts as different. Unlike in initialize, a difference is
    // no error here: the first file is then left out, as it has no occurrences to lose.
    const auto isSame = [&](const char* keyword) {
        return qorfits::keywordExists(files.output, keyword) &&
               qorfits::keywordExists(files.added, keyword) && haveSame(files, keyword);
    };
    if (isSame("INSTRUME") && isSame("DETNAM"))
        readTimes(files);
    else
        qorfits::close(files.added);
}

void initialize(const Par& par, Files& files) {
    qorapp::writeParametersToLog();
    // The checks and the room for lists below are needed just where rows are appended, which an
    // empty first file makes unnecessary.
    if (!hasOccurrences(par.infile1)) return startWithSecond(par, files);
    qorfits::clone(par.infile1, par.outfile, &files.output, true);
    qorfits::selectTable(files.output, "EVENTS");
    qorfits::enableBufferPadding(files.output);
    qorfits::open(par.infile2, "", &files.added);
    qorfits::selectTable(files.added, "EVENTS");
    for (const char* keyword : {"INSTRUME", "DETNAM"})
        if (!haveSame(files, keyword)) fail(std::string(keyword) + " keyword values do not match.");
    makeRoomForLists(par, files);
    readTimes(files);
    // Needs the offset from readTimes. An output that ends at 86510 and an added file that starts
    // at 200 are in order once 86400 is added, since 86600 is later. Files that merely touch are
    // in order, too.
    if (qorfits::getKeyValDbl(files.output, "TSTOP") >
        qorfits::getKeyValDbl(files.added, "TSTART") + files.offset)
        logInfo(2) << "Input files overlap or are out of TIME order; output file is not sorted in "
                      "TIME"
                   << std::endl;
}

/// What the satellite's clock and the camera's showed at an occurrence. Unlike its time, they stay
/// as they were sent.
using Clocks = std::pair<long long, long long>;

// Gives the clocks in ascending order, by L32TI and then by LOCAL_TIME, as the binary search in
// appendOccurrences requires. Both columns are read into the same pair, which is copied at each
// row.
std::vector<Clocks> readSortedClocks(qorfits::FilePtr events) {
    std::vector<Clocks> all;
    all.reserve(qorfits::numRows(events));
    Clocks clocks;
    qorfits::Router row(events);
    row.connectScalar(qorfits::readOnly, "L32TI", clocks.first);
    row.connectScalar(qorfits::readOnly, "LOCAL_TIME", clocks.second);
    qorfits::forEachRow(events, [&] { all.push_back(clocks); });
    std::ranges::sort(all);
    return all;
}

void appendOccurrences(const Files& files) {
    // Read before the first row is appended, so that an added row is compared with the output's
    // own rows alone.
    const std::vector<Clocks> present = readSortedClocks(files.output);
    long long repeated = 0;
    const std::string family = upperValue(files.output, "INSTRUME").substr(0, 3);
    // Both routers share this one row: reading from the added file fills it, and writing to the
    // output stores it. Columns not connected to both are not carried over.
    jvdwkzevtid::SFFRowData row(family);
    jvdwkzevtid::List<short> withoutNoise(row.m_pha.values.size());
    qorfits::Router input(files.added), output(files.output);
    row.connectAll(input, qorfits::readOnly);
    row.connectAll(output, qorfits::writeOnly);
    const char* const optional = "PHA_NSUB";
    if (qorfits::haveColumn(files.added, optional) && qorfits::haveColumn(files.output, optional)) {
        withoutNoise.connect(input, qorfits::readOnly, optional);
        withoutNoise.connect(output, qorfits::writeOnly, optional);
    }
    // The offset is in seconds, so it may be added just to columns in seconds. Without an offset
    // the unit doesn't matter.
    if (files.offset != 0)
        for (const qorfits::FilePtr file : {files.output, files.added})
            fitscalls::requireUnit(qorfits::cfitsioForKeywords(file), {"TIME", "S_TIME"}, "s");
    // Reading the clocks moved the output's current row. From the last one, nextRow goes to a new
    // row for each that is added.
    qorfits::lastRow(files.output);
    qorfits::forEachRow(files.added, [&] {
        // Repeated occurrences are counted but appended like the others. The clocks are not
        // shifted by the offset, so they can be compared across epochs.
        repeated += std::ranges::binary_search(present, Clocks{row.m_l32ti, row.m_local_time});
        row.m_time += files.offset;
        row.m_s_time += files.offset;
        qorfits::nextRow(files.output);
        qorfits::writeRow(files.output);
    });
    if (repeated > 0)
        logWarning(1) << repeated << " occurrences are in both files, and count twice: cut one "
                      << "file by TIME" << std::endl;
}

void doWork(const Files& files) {
    if (!files.added) return;
    // Has to come before writeTimes, which leaves both files at other tables. An added file
    // without rows still contributes its times.
    if (qorfits::numRows(files.added) > 0) appendOccurrences(files);
    jvdwkzmerge::writeTimes(join(files.times, files.addedTimes), files.output, files.added);
}

void finalize(Files& files) {
    qorfits::close(files.output);
    qorfits::close(files.added);
}

}  // namespace

int main(int argc, char** argv) {
    Par par;
    Files files;
    // The steps share par and files by reference, and each relies on what the one before has put
    // there.
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, files); },
        [&] { doWork(files); }, [&] { finalize(files); }, {.shutDownError = "During shutDown: "});
}
