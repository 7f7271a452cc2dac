/*
 * Sends rows through FITS files in a scratch folder to check what SFFRowData binds. The main test
 * reads a row and writes it out through the same object, then compares the two files column by
 * column. Its values differ from the defaults of the test tables, so a column that is not
 * connected shows up as a difference. The other tests cover energies that are null or missing, and
 * the refusal of an unknown family.
 */
#include "occurrencerow.h"

#include <gmock/gmock.h>

#include <cmath>

#include "libqorfits_1.0/openfile.h"
#include "testdata/occurrences.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using jvdwkzevtid::SFFRowData;
using testing::HasSubstr;
using testing::NanSensitiveDoubleEq;
using testing::Pointwise;
using testing::ThrowsMessage;

namespace {
using Numbers = std::vector<double>;

/// Differs from an ordinary occurrence in every column of the family.
EventValues fullOccurrence(bool isWKZ) {
    const int asics = isWKZ ? 208 : 40, layers = isWKZ ? 1 : 5;
    // Several numbers sit high in their range: 4294967295 does not fit a signed 32-bit integer,
    // nor 255 a signed byte. LIVETIME stays below 4294967295, which would mean null. EPI has both
    // a NaN and a true 0, which must remain distinct.
    EventValues values{{"TIME", 1234.5},
                       {"S_TIME", 1234},
                       {"ADU_CNT", 7},
                       {"L32TI", 4294967295.0},
                       {"OCCURRENCE_ID", 17},
                       {"LOCAL_TIME", 4294967294.0},
                       {"CATEGORY", 255},
                       {"FLAGS", bitCell(isWKZ ? 64 : 32, {1, 32})},
                       {"FLAG_SEU", bitCell(layers, {layers})},
                       {"FLAG_LCHK", bitCell(layers, {1})},
                       {"FLAG_TRIGPAT", bitCell(isWKZ ? 31 : 8, {2, 8})},
                       {"FLAG_HITPAT", bitCell(isWKZ ? 4 : 2, {2})},
                       {"FLAG_FASTBGO", bitCell(isWKZ ? 4 : 2, {1})},
                       {"LIVETIME", 4294967293.0},
                       {"NUM_ASIC", 200},
                       {"RAW_ASIC_DATA", Numbers{255, 0, 1, 2}},
                       {"PROC_STATUS", bitCell(32, {32})},
                       {"STATUS", bitCell(8, {8})},
                       {"ASIC_ID", Numbers{3, 4}},
                       {"ASIC_ID_RMAP", Numbers{250, 5}},
                       {"ASIC_CHIP", bitCell(asics, {1})},
                       {"ASIC_TRIG", bitCell(asics, {2})},
                       {"ASIC_SEU", bitCell(asics, {asics})},
                       {"READOUT_FLAG", Numbers{5, 8}},
                       {"NUM_READOUT", Numbers{2, 1}},
                       {"ASIC_REF", Numbers{100, 200}},
                       {"ASIC_CMN", Numbers{10, 20}},
                       {"READOUT_ASIC_ID", Numbers{3, 3, 4}},
                       {"READOUT_ID", Numbers{0, 2, 3}},
                       {"READOUT_ID_RMAP", Numbers{100, 102, 1203}},
                       {"PHA", Numbers{1000, 1023, 0}},
                       {"EPI", Numbers{20.5, NAN, 0}}};
    // FLAG_TRIG is added here because its cell is a number for WKZ and eight bits for JVD.
    if (isWKZ)
        values.insert({{"FLAG_TRIG", 255},
                       {"FLAG_LCHKQXO", 1},
                       {"FLAG_CCBUSY", bitCell(3, {3})},
                       {"FLAG_HITPAT_CC", bitCell(3, {1})},
                       {"FLAG_CALMODE", 1}});
    else
        values.insert({"FLAG_TRIG", bitCell(8, {8})});
    return values;
}
}  // namespace

TEST(OccurrenceRow, CarriesEveryColumnOfBothFamilies) {
    for (const bool isWKZ : {false, true}) {
        const auto table = isWKZ ? comptonOccurrences : imagerOccurrences;
        const ScratchFolder folder;
        const std::string in = folder / "in.fits", out = folder / "out.fits";
        writeFits(in, {table({fullOccurrence(isWKZ)})});
        // One row of defaults, cloned below as the output. A column that the writing router misses
        // keeps its default and fails the comparison.
        writeFits(folder / "ordinary.fits", {table({EventValues{}})});

        SFFRowData row(isWKZ ? "WKZ" : "JVD");
        const qorfits::OpenFile input(in, "EVENTS");
        qorfits::FilePtr output = nullptr;
        qorfits::clone(folder / "ordinary.fits", out, &output, true);
        qorfits::move(output, "EVENTS");
        {
            // Both routers are bound to the same row, so what readRow stores is what writeRow
            // takes. The block ends their lives before output is closed.
            qorfits::Router reading(input), writing(output);
            row.connectAll(reading, qorfits::readOnly);
            row.connectAll(writing, qorfits::writeOnly);
            qorfits::readRow(input);
            qorfits::writeRow(output);
        }
        qorfits::close(output);
        // The names come from the input file, so a column added to the test tables is compared as
        // well. NaN has to equal NaN here because of the null in EPI.
        for (const std::string& column : columnNames(in, "EVENTS"))
            EXPECT_THAT(readColumn(out, "EVENTS", column),
                        Pointwise(NanSensitiveDoubleEq(), readColumn(in, "EVENTS", column)))
                << column;
    }
}

TEST(OccurrenceRow, GivesNoEnergyWhereItIsNullOrMissing) {
    const ScratchFolder folder;
    // Three signals but two energies: signal 0 has a null one and signal 2 none at all.
    writeFits(folder / "in.fits", {imagerOccurrences({{{"READOUT_ID_RMAP", Numbers{1, 2, 3}},
                                                       {"EPI", Numbers{NAN, 20}},
                                                       {"PHA", Numbers{7, 8, 9}}}})});
    const qorfits::OpenFile input(folder / "in.fits", "EVENTS");
    SFFRowData row("JVD");
    row.m_epi.values[2] = 99;  // as an earlier row may have left it
    {
        // The block drops this router before the row is connected to another column.
        qorfits::Router router(input);
        row.connectSignals(router);
        qorfits::readRow(input);
    }
    EXPECT_EQ(row.signalCount(), 3);
    EXPECT_EQ(row.energy(0), std::nullopt);
    EXPECT_EQ(row.energy(1), 20);
    // m_epi.count is 2, so energy() must return nothing instead of the 99 left in the buffer.
    EXPECT_EQ(row.energy(2), std::nullopt);

    // PHA has three elements, so signal 2 now has a value; the integers arrive as doubles in
    // m_epi.
    qorfits::Router router(input);
    row.connectSignals(router, "PHA");
    qorfits::readRow(input);
    EXPECT_EQ(row.energy(2), 9);
}

// std::logic_error is not a std::runtime_error, so a handler for failures of the input does not
// catch this one.
TEST(OccurrenceRow, RefusesOtherFamilies) {
    EXPECT_THAT([] { SFFRowData row("QMV"); },
                ThrowsMessage<std::logic_error>(
                    HasSubstr("invalid inst value: QMV; should be JVD or WKZ")));
}
