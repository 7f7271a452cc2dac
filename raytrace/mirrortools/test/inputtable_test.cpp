/*
 * Writes small FITS files into a scratch folder and reads them back through InputTable. The cases
 * cover typed columns, conversion of energies, nulls, missing columns, empty tables and a header
 * that promises far more rows than the file holds. Failures are matched by parts of their
 * messages, which must name the file.
 */
#include "inputtable.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using mirrortools::InputTable;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsNan;
using testing::ThrowsMessage;

TEST(InputTable, ReadsColumnsOfEachType) {
    const ScratchFolder folder;
    const std::string path = folder / "table.fits";
    writeFits(path,
              {FitsTable("FIRST", {{"A", "1J"}}), FitsTable("SECOND", {{"Whole", "1J"},
                                                                       {"REAL", "1D"},
                                                                       {"TEXT", "8A"},
                                                                       {"FLAG", "1L"},
                                                                       {"ENERGY", "1D", "keV"},
                                                                       {"GAPS", "1J", "", 0},
                                                                       {"HARD", "1D", "s"}})
                                                      .row({7, 1.5, "two w", true, 1.5, 1, 1})
                                                      .row({-8, null, "", false, 2, null, 2})});
    // The extension is chosen by name, and column names match in either case: "WHOLE" finds
    // "Whole" and "real" finds "REAL".
    const InputTable table(path, "SECOND", "opening");
    EXPECT_EQ(table.rowCount(), 2);
    EXPECT_THAT(table.column<long>("WHOLE"), ElementsAre(7, -8));
    // A null in a column of doubles comes back as NaN and doesn't throw, so callers must expect
    // it.
    EXPECT_THAT(table.column<double>("real"), ElementsAre(1.5, IsNan()));
    EXPECT_THAT(table.column<std::string>("TEXT"), ElementsAre("two w", ""));
    EXPECT_THAT(table.column<bool>("FLAG"), ElementsAre(true, false));
    // The column is in keV, so 1.5 asked for in eV becomes 1500.
    EXPECT_THAT(table.energies("ENERGY", "eV"), ElementsAre(1500, 2000));
    EXPECT_THAT([&] { table.energies("REAL", "keV"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("checking units of energy in")));
    EXPECT_THAT([&] { table.energies("HARD", "keV"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("must have TUNIT of eV or keV")));
    // Where column() would give NaN, numbers() refuses the null.
    EXPECT_THAT(
        [&] { table.numbers("REAL"); },
        ThrowsMessage<std::runtime_error>(HasSubstr("Column REAL lacks a number in " + path)));
    // An integer has no NaN to stand for a null, so here column() itself throws.
    EXPECT_THAT(
        [&] { table.column<int>("GAPS"); },
        ThrowsMessage<std::runtime_error>(HasSubstr("Column GAPS lacks a number in " + path)));
    EXPECT_THAT(table.cells(2, 1, 1, "reading"), ElementsAre(1.5));
    // REAL holds 1.5 and then a null. Reading one cell succeeds above, but two take in the null.
    EXPECT_THAT([&] { table.cells(2, 1, 2, "reading"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("Column 2 lacks a number in " + path)));
    EXPECT_THAT([&] { table.column<int>("OTHER"); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("while getting column numbers in file " + path)));
    EXPECT_THAT([&] { InputTable(path).requireRows(); },
                ThrowsMessage<std::runtime_error>(HasSubstr("There are no rows in " + path)));
}

TEST(InputTable, TakesNoMemoryForRowsThatTheFileLacks) {
    const ScratchFolder folder;
    const std::string path = folder / "table.fits";
    writeFits(path, {FitsTable("FIRST", {{"A", "1J"}}).row({1})});
    // Both cards are 30 characters long, so the swap keeps every later byte of the header in
    // place. As doubles, 99999999999 rows would take about 800 GB, hence the size must be checked
    // before memory is taken.
    const std::string one = "NAXIS2  =                    1",
                      more = "NAXIS2  =          99999999999";
    std::string text = readText(path);
    writeText(path, text.replace(text.find(one), one.size(), more));
    for (const std::string& name : {path, path + "[1]"})
        EXPECT_THAT([&] { InputTable(name).column<double>("A"); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(path + "[FIRST] is cut short")));
}

TEST(InputTable, TellsFilesFromLists) {
    const ScratchFolder folder;
    const std::string path = folder / "table.fits";
    // A FITS file without tables still counts as a file on disk.
    writeFits(path, {});
    EXPECT_TRUE(mirrortools::isDiskFile(path));
    // Number lists and "-" are values, not paths. The 5000 digits exceed the 4096 bytes that Linux
    // allows a path, and must give false too, not an error.
    for (const std::string& value :
         {std::string("1.5"), std::string("-1 0.5 8"), std::string("-"), std::string(5000, '1')})
        EXPECT_FALSE(mirrortools::isDiskFile(value)) << value.substr(0, 10);
}
