/*
 * Writes merged maps as BADPIX extensions, one at a time or as a whole new file. CreateBPExt picks
 * the matching entries, builds the header, fills one buffer per column, writes both and adds the
 * comments on event flags. CreateBPFile first copies the event file's primary HDU, then has
 * CreateBPExt append detectors 0 to 3, and renews the checksums at the end. Column order ties
 * addColumns to fillBuffers, which reaches the buffers by position.
 */
#include <string>
#include <vector>

#include "badpixels.h"
#include "files.h"
#include "highfits/cards.h"
#include "highfits/checkedfile.h"
#include "libzwutils_2.7/outputs.h"
#include "reports/reports.h"
#include "vmqmisc/texts.h"
#include "zwutils.h"

using reports::Failure;
using reports::statusOf;

namespace {

constexpr int details = 4;

std::string creator() {
    // GetBeLVORDASVersion copies without a length, and its text takes 25 bytes with the end, so a
    // much longer version needs a larger buffer.
    char version[32] = "";
    GetBeLVORDASVersion(version);
    return (reports::toolName() + " (" + version + ")").substr(0, 70);
}

// Goes into the new file's primary header as well as into each extension's.
void addCreation(FitsHeader* header) {
    char date[FLEN_VALUE] = "";
    GetGMTDateTime(date);
    AddCard(header, "CREATOR", valueText, creator().c_str(), "Program that created this FITS file");
    AddCard(header, "DATE", valueText, date, "file creation date (YYYY-MM-DDThh:mm:ss UTC)");
}

void addObservation(FitsHeader* header, int version, const char* detector,
                    const BPKeywordInfo& info) {
    // A valueInteger card is given a pointer to a 64-bit integer, so the int is widened first.
    const std::int64_t extver = version;
    AddCard(header, "EXTNAME", valueText, "BADPIX", "name of this binary table extension");
    AddCard(header, "EXTVER", valueInteger, &extver,
            "There shall be one instance of this extension field");
    AddCard(header, "DETNAM", valueText, detector, "CZT Detector ID (0,1,2 or 3)");
    AddCard(header, "TELESCOP", valueText, "BeLVOR", "Telescope (mission) name");
    AddCard(header, "INSTRUME", valueText, info.instrume, "Instrument name (QZRA or QZRB)");
    AddCard(header, "OBS_ID", valueText, info.obs_id, "Observation ID");
    AddCard(header, "ORIGIN", valueText, info.origin, "Source of FITS file");
    AddCard(header, "TIMESYS", valueText, "TT", "Terrestrial Time");
    AddCard(header, "TIMEUNIT", valueText, "s", "Time unit for timing header keywords");
    AddCard(header, "TIMEREF", valueText, "LOCAL", "reference time");
    AddCard(header, "TSTART", valueDouble, &info.tstart, "time start");
    AddCard(header, "TSTOP", valueDouble, &info.tstop, "time stop");
    AddCard(header, "MJDREFI", valueInteger, &info.mjdrefi,
            "MJD reference day 01 Jan 2010 00:00:00 UTC");
    AddCard(header, "MJDREFF", valueDouble, &info.mjdreff,
            "Fractional part of MJD ref (32.184secs+34 leap)");
}

void addPlaceColumn(FitsHeader* header, BintableInfo* table, const char* name,
                    const char* comment) {
    const std::int64_t lowest = 0, highest = DETECTOR_SIZE - 1;
    // One unsigned byte is enough for places from 0 to 31.
    AddColumn(header, table, name, comment, "1B", columnUnit, "pixel", "physical unit of field");
    // Read after AddColumn, nCols is the new column's own number: RAWX, the first, gets TLMIN1 = 0
    // and TLMAX1 = 31.
    const std::string number = std::to_string(table->nCols), column = name;
    AddCard(header, ("TLMIN" + number).c_str(), valueInteger, &lowest,
            ("Minimum value for " + column + " column").c_str());
    AddCard(header, ("TLMAX" + number).c_str(), valueInteger, &highest,
            ("Maximum value for " + column + " column").c_str());
}

// The order fixes the index of each buffer: RAWX is data[0] and BADFLAG data[4]. A column that is
// added or moved needs the same change in fillBuffers, where the casts must match the formats
// given here.
void addColumns(FitsHeader* header, BintableInfo* table) {
    addPlaceColumn(header, table, "RAWX", "X-position in raw detector coordinates");
    addPlaceColumn(header, table, "RAWY", "Y-position in raw detector coordinates");
    AddColumn(header, table, "TIME", "Start Time of Bad Pixel Interval", "1D", columnUnit, "s",
              "physical unit of field");
    AddColumn(header, table, "TIME_STOP", "Stop Time of Bad Pixel Interval", "1D", columnUnit, "s",
              "physical unit of field");
    AddColumn(header, table, "BADFLAG", "Bad Pixel flag", "16X", 0);
}

struct Row {
    int x, y;
    BadPixExtEntry entry;
};

// Rows come out by RAWX, then RAWY, then in list order, so a map sorted before keeps its order
// within each pixel. With mask 3, flags 1, 2 and 6 are kept and flag 4 is left out; a kept flag is
// written whole, with its other bits.
std::vector<Row> rowsOf(BadPixExtMap map, unsigned short mask) {
    std::vector<Row> rows;
    for (int x = 0; x < DETECTOR_SIZE; ++x)
        for (int y = 0; y < DETECTOR_SIZE; ++y)
            for (int i = 0; i < map[x][y].count; ++i)
                if (map[x][y].entries[i].badflag & mask)
                    rows.push_back({x, y, map[x][y].entries[i]});
    return rows;
}

// The buffers must hold rows.size() elements, which is why CreateBPExt makes the table with that
// same count.
void fillBuffers(BintableInfo& table, const std::vector<Row>& rows) {
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const auto& [x, y, entry] = rows[i];
        static_cast<unsigned char*>(table.data[0])[i] = static_cast<unsigned char>(x);
        static_cast<unsigned char*>(table.data[1])[i] = static_cast<unsigned char>(y);
        static_cast<double*>(table.data[2])[i] = entry.time;
        static_cast<double*>(table.data[3])[i] = entry.time_stop;
        static_cast<std::int16_t*>(table.data[4])[i] = entry.badflag;
    }
}

/// The primary HDU of the event file, with the new file's creator.
void copyPrimary(fitsfile* events, fitsfile* file, const char* name) {
    int status = 0;
    if (fits_movabs_hdu(events, 1, nullptr, &status))
        throw Failure(details)
            .line("Unable to move in primary header\n")
            .line("in input evt file.\n");
    // CFITSIO copies the HDU that events is at, hence the move before it.
    if (fits_copy_hdu(events, file, 0, &status))
        throw Failure(details)
            .line("Unable to copy primary header from input to\n")
            .line("'%s' file.\n", name);
    // The header is read back from the new file, so that file must be at its primary HDU too.
    if (fits_movabs_hdu(file, 1, nullptr, &status))
        throw Failure().line("Unable to move in primary HDU\n").line("in '%s' file.\n", name);
    FitsHeader header = RetrieveFitsHeader(file);
    const bool isProcessed = ExistsKeyWord(&header, "PROCVER", nullptr);
    if (isProcessed) DeleteCard(&header, "PROCVER");
    addCreation(&header);
    // The result is kept until the header is released, so that a failure doesn't leak it.
    const int failed = WriteUpdatedHeader(file, &header);
    ReleaseBintable(&header, nullptr);
    if (failed)
        throw Failure().line("Unable to update primary HDU\n").line("in '%s' file.\n", name);
    // The card was taken out of the header in memory; this removes it from the file. It is tried
    // only where the keyword was there, since CFITSIO treats deleting a missing one as an error.
    if (isProcessed && fits_delete_key(file, "PROCVER", &status))
        throw Failure()
            .line("Unable to delete %s keyword\n", "PROCVER")
            .line("in '%s' file.\n", name);
}

void appendDetectors(fitsfile* file, BadPixExtMap maps[4], const char* name,
                     const BPKeywordInfo* info, unsigned short mask) {
    // Detector 0 becomes DET0 with EXTVER 1 in HDU 2, and detector 3 becomes DET3 with EXTVER 4 in
    // HDU 5. These HDU numbers hold only when the file has just its primary HDU at the start.
    for (int detector = 0; detector < 4; ++detector) {
        const std::string detnam = "DET" + std::to_string(detector);
        // CreateBPExt returns its failure instead of throwing it, so it is raised again here with
        // the detector's name.
        if (CreateBPExt(file, maps[detector], detector + 1, detnam.c_str(), info, mask))
            throw Failure()
                .line("Unable to append '%s' extension (DET=%s)\n", "BADPIX", detnam.c_str())
                .line("to %s file.\n", name);
        int status = 0;
        if (ZWpar_stamp(file, detector + 2, &status))
            throw Failure().line("Unable to add HISTORY keywords.\n");
    }
}

}  // namespace

int WriteStatus(fitsfile* fp) {
    // One status serves all lines: CFITSIO calls do nothing once it is set, so the first error
    // stops the rest and is still there at the end.
    int status = 0;
    for (const char* line :
         {"Events STATUS flags", "b0000000000000000 Good event",
          "b0000000000000001 Event falls in a bad pixel from on-ground QUIRN Bad Pixel File",
          "b0000000000000010 Event falls in a on-board disabled pixel",
          "b0000000000000100 Event falls in a user bad pixel file",
          "b0000000000001000 Event has a neighbor bad from bad/disabled pixels list",
          "b0000000000010000 Event falls in a pixel on a detector edge",
          "b0000000000100000 Event falls in a hot/flickering pixel",
          "b0000000001000000 Event has a neighbor hot/flickering pixel",
          "b0000000010000000 Event fails depth cut"})
        fits_write_comment(fp, line, &status);
    return status ? 1 : 0;
}

int CreateBPExt(fitsfile* fp, BadPixExtMap map, int extver, const char* detnam,
                const BPKeywordInfo* info, unsigned short flagmask) {
    return statusOf("CreateBPExt", [&] {
        // Comes first because the table is made for a known number of rows.
        const std::vector<Row> rows = rowsOf(map, flagmask);
        BintableInfo table;
        FitsHeader header = NewBintableHeader(unsigned(rows.size()), &table);
        addObservation(&header, extver, detnam, *info);
        addColumns(&header, &table);
        addCreation(&header);
        EndBintableHeader(&header, &table);
        fillBuffers(table, rows);
        // No data is written when the header failed. The result is kept, so that header and
        // buffers are released before the throw.
        const bool isWritten = FinishBintableHeader(fp, &header, &table) == 0 &&
                               WriteFastBintable(fp, &table, long(rows.size()), 1) >= 0;
        ReleaseBintable(&header, &table);
        if (!isWritten) throw Failure();
        if (WriteStatus(fp)) throw Failure().line("CreateBPExt: Unable to write COMMENT lines\n");
    });
}

int CreateBPFile(BadPixExtMap maps[4], const char* outfile, const BPKeywordInfo* info,
                 const char* evtfile, unsigned short flagmask) {
    return statusOf("CreateBPFile", [&] {
        highfits::ReportedFile events(evtfile);
        if (!events) throw Failure().line("Unable to open\n").line("'%s' file. \n", evtfile);
        // Must come before create: the event file is still to be copied from and must not be
        // replaced.
        if (zwutils::namesFile(evtfile, outfile))
            throw Failure().line("Unable to create\n").line("'%s' file. \n", outfile);
        auto file = highfits::ReportedFile::create(outfile);
        if (!file) throw Failure().line("Unable to create\n").line("'%s' file. \n", outfile);
        copyPrimary(events, file, outfile);
        appendDetectors(file, maps, outfile, info, flagmask);
        // Comes after the last change, the HISTORY keywords included, or the sums would no longer
        // match.
        highfits::renewChecksums(file, outfile);
        highfits::closeFile(file, outfile);
    });
}
