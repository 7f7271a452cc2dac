/// Unpacks the read-out data of the strip imager's and the Compton camera's occurrences.

#include <algorithm>
#include <optional>

#include "blockdecoder.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "occurrencefiles/occurrencecopy.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::debugLine;
using qorlog::fail;
using qorlog::logInfo;
using namespace jvdwkzsfflib;

namespace {

struct Params {
    std::string infile, outfile, remapfile;
};

/// What initialize finds out for doWork.
struct Run {
    // Filled in by copyOccurrences; doWork reads and writes its rows, and main's last step closes
    // it.
    qorfits::FilePtr events = nullptr;
    std::string family;
    RemapTable channels;
};

Params getPar() {
    // The braces make the parameters be asked for in this order.
    return Params{qorapp::getParString("infile"), qorapp::getParString("outfile"),
                  qorapp::getParString("remapfile")};
}

void checkColumns(qorfits::FilePtr events, const std::string& family) {
    std::vector<const char*> required = {
        "TIME",       "S_TIME",        "ADU_CNT",     "L32TI",        "OCCURRENCE_ID",
        "LOCAL_TIME", "CATEGORY",      "FLAGS",       "FLAG_SEU",     "FLAG_LCHK",
        "FLAG_TRIG",  "FLAG_TRIGPAT",  "FLAG_HITPAT", "FLAG_FASTBGO", "LIVETIME",
        "NUM_ASIC",   "RAW_ASIC_DATA", "PROC_STATUS", "STATUS"};
    if (family == "WKZ")
        required.insert(required.end(),
                        {"FLAG_LCHKQXO", "FLAG_CCBUSY", "FLAG_HITPAT_CC", "FLAG_CALMODE"});
    for (const char* column : required)
        if (!qorfits::haveColumn(events, column)) {
            // The log names the missing column; the error that ends the run is the same for all of
            // them.
            logInfo(2) << "Required column not found in FFF: " << column << std::endl;
            fail("Input FFF not valid.");
        }
}

/// A channel without a number after remapping is still one of its ASIC's, whose signals follow each
/// other.
void loadRemapTable(qorfits::FilePtr file, RemapTable& table) {
    int asicId = 0, readoutId = 0;
    RemapEntry entry{};
    // The router fills these variables anew for each row; add copies entry, so one object serves
    // the whole table.
    qorfits::Router row(file);
    const auto connect = [&row](const char* column, int& value) {
        row.connectScalar(qorfits::readOnly, column, value,
                          qorfits::ifNull(jvdwkzevtid::remap::unknown));
    };
    connect("ASIC_ID", asicId);
    connect("READOUT_ID", readoutId);
    // Null becomes 0 here, the number that startAsics gives an ASIC without signals, whereas the
    // other columns get remap::unknown.
    row.connectScalar(qorfits::readOnly, "ASIC_ID_RMAP", entry.asicIdRmap, qorfits::ifNull(0));
    connect("READOUT_ID_RMAP", entry.readoutIdRmap);
    connect("LAYER", entry.layer);
    qorfits::forEachRow(file, [&] { table.add(asicId, readoutId, entry); });
}

void loadRemapFile(const std::string& name, const std::string& family, RemapTable& table) {
    const qorfits::OpenFile file(name);
    qorfits::selectTable(file);
    // Checked before the keyword, so an empty table is reported as such even if it has no
    // INSTRUME.
    if (qorfits::numRows(file) == 0)
        fail("QUIRN table with ASIC and readout remapping is empty: " + name);
    const std::string instrument = qorfits::getKeyValStr(file, "INSTRUME");
    // Case doesn't matter, but a unit does: for the family JVD, jvd passes and JVD1 fails.
    if (!text::isEqualNoCase(instrument, family))
        fail("QUIRN INSTRUME (" + instrument + ") does not match FFF INSTRUME");
    loadRemapTable(file, table);
}

// The order is needed: the family comes from the copied table's keywords, the columns to check and
// the remapping to look for depend on the family, and the file is loaded under the name that
// resolveParameter returns.
void initialize(Params& par, Run& run) {
    occurrencefiles::copyOccurrences(par.infile, par.outfile, run.events);
    run.family = occurrencefiles::familyOf(qorfits::getKeyValStr(run.events, "INSTRUME"),
                                           qorfits::getKeyValStr(run.events, "DETNAM"));
    checkColumns(run.events, run.family);
    par.remapfile =
        parametervalues::resolveParameter("remapfile", par.remapfile,
                                          {.fileType = "remapping",
                                           .instrument = run.family,
                                           .codeName = "REMAPPING",
                                           .date = qorfits::getKeyValStr(run.events, "DATE-OBS")});
    loadRemapFile(par.remapfile, run.family, run.channels);
    // Unpacked, an ASIC with all its channels takes five times as many bytes, and others less.
    occurrencefiles::letListsGrow(run.events, 1 + 5);
    qorapp::writeParametersToLog();
}

/// The strip imager's ASIC numbers are signed bytes. A column of unsigned ones takes their bits,
/// and only from such bytes: a damaged row may have any number.
class AsicBytes {
public:
    AsicBytes(qorfits::Router& router, const jvdwkzevtid::SFFRowData& row)
        : row_(row),
          asics_(row.m_asic_id.values.size()),
          signals_(row.m_readout_asic_id.values.size()) {
        // Both lists have as many places as the row's, so update can copy whatever count the row
        // holds.
        asics_.connect(router, qorfits::writeOnly, "ASIC_ID");
        signals_.connect(router, qorfits::writeOnly, "READOUT_ASIC_ID");
    }
    // Has to run between decoding, or clearing, and writeRow, for the router is connected to these
    // copies and not to the row's own numbers.
    void update() {
        copy(row_.m_asic_id, asics_);
        copy(row_.m_readout_asic_id, signals_);
    }

private:
    static void copy(const jvdwkzevtid::List<short>& numbers,
                     jvdwkzevtid::List<signed char>& bytes) {
        // Going from short to signed char keeps the value, since decoding took these numbers from
        // 8 bits: -56 stays -56 and has the bits of 200.
        std::copy_n(numbers.values.begin(), numbers.count, bytes.values.begin());
        bytes.count = numbers.count;
    }

    const jvdwkzevtid::SFFRowData& row_;
    jvdwkzevtid::List<signed char> asics_, signals_;
};

// The columns that decoding needs are read, those it fills are written. The router is tied to this
// very row object, so decode must work on it and not on a copy.
void connect(qorfits::Router& router, jvdwkzevtid::SFFRowData& row) {
    row.m_flag_seu.resize(16);  // the widest that files have
    router.connectScalar(qorfits::readOnly, "NUM_ASIC", row.m_num_asic);
    row.m_raw_asic_data.connect(router, qorfits::readOnly, "RAW_ASIC_DATA");
    jvdwkzevtid::connect(router, qorfits::readOnly, "FLAG_SEU", row.m_flag_seu);
    row.m_proc_status.connect(router, qorfits::readOnly);
    row.connectDecoded(router, qorfits::writeOnly);
}

struct Counts {
    long long good = 0, bad = 0, badFormat = 0, notRemapped = 0;

    void add(const Verdict& verdict) {
        // A row can raise both badFormat and notRemapped, and one refused for its PROC_STATUS
        // neither, so the two needn't add up to bad.
        ++(verdict.isGood() ? good : bad);
        badFormat += !verdict.hasGoodFormat;
        notRemapped += !verdict.isRemapped;
    }
    void log() const;
};

void Counts::log() const {
    logInfo(2) << "Number of good table rows = " << good << "; number of bad table rows = " << bad
               << std::endl;
    if (bad == 0) return;
    logInfo(2) << "Number of rows with bad format                      = " << badFormat
               << std::endl;
    logInfo(2) << "Number of rows with remapping problem               = " << notRemapped
               << std::endl;
}

void doWork(const Run& run) {
    const qorfits::FilePtr events = run.events;
    jvdwkzevtid::SFFRowData row(run.family);
    qorfits::Router router(events);
    connect(router, row);
    std::optional<AsicBytes> asicBytes;
    // For WKZ the row's own numbers go to the columns; JVD needs the signed bytes of AsicBytes,
    // built in place so that the connected lists keep their address.
    if (row.isWKZ)
        row.connectAsicNumbers(router, qorfits::writeOnly);
    else
        asicBytes.emplace(router, row);
    BlockDecoder decoder(run.channels);
    Counts counts;
    long long number = 0;
    qorfits::forEachRow(events, [&] {
        if (row.m_proc_status.isGood()) {
            counts.add(decoder.decode(row, number));
            debugLine("Row ", number, ": # active ASICS=", int{row.m_num_asic},
                      "  # active readouts=", row.signalCount());
        } else {
            // The refused row is still written, with empty lists: row outlives the iteration and
            // would otherwise carry over the signals decoded last.
            clearDecoded(row);
            ++counts.bad;
        }
        if (asicBytes) asicBytes->update();
        qorfits::writeRow(events);
        // Counted from 0 and for refused rows too, so that messages name the position in the
        // table.
        ++number;
    });
    counts.log();
}

}  // namespace

int main(int argc, char** argv) {
    // par and run outlive the steps, which share them by reference: getPar fills par, initialize
    // completes it and fills run, and doWork reads run.
    Params par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); }, [&] { doWork(run); },
        [&] { qorfits::close(run.events); }, {.shutDownError = "During shutDown: "});
}
