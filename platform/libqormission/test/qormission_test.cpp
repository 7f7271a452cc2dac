/*
 * Checks the library's general helpers: finding a calibration file, copying header keywords,
 * refusing empty tables and judging a row by its processing bits. The files and the calibration
 * database are made in scratch folders, and the database is reached through environment variables.
 * Where a call must fail, the text of its exception is compared, since it has to tell the user
 * what was being looked for.
 */
#include "qormission.h"

#include <cstdlib>
#include <gmock/gmock.h>

#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::HasSubstr;

namespace {
// Gives the message of a runtime_error, or "none" if the call returns, so that several parts of
// one message can be checked at once. Exceptions of other types pass through and fail the test.
template <typename Call>
std::string failure(Call call) {
    try {
        call();
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "none";
}
}  // namespace

TEST(CalibrationFile, StandsForItselfOrIsLookedUp) {
    const ScratchFolder folder;
    const auto environment =
        writeCalibrationDatabase(folder.path(), {{"trail.fits", "QORVAN", "ZRP", "CHARGE_TRAIL", 2,
                                                  "2015-01-01", "DATAMODE(WINDOW1);CISTATUS(0)"}});
    // The lookup finds its database through these variables, so they must be set before the first
    // call of resolve.
    for (const auto& [name, value] : environment) setenv(name.c_str(), value.c_str(), 1);
    const auto resolve = [](const std::string& value, const std::string& expression) {
        return qormission::quirn::resolve(value, "charge trail", "ZRP", "-", "CHARGE_TRAIL",
                                          "2016-02-17T12:00:00", expression, "QORVAN");
    };
    // A name other than QUIRN comes back unchanged, with its extension; no such file is made here,
    // so it needn't exist at this point.
    EXPECT_EQ(resolve("mine.fits[TRAIL]", "-"), "mine.fits[TRAIL]");
    // The entry lies in extension 2 and holds from 2015 on, for DATAMODE WINDOW1 and CISTATUS 0;
    // both conditions are met, and the extension is appended to the path. Asking for CISTATUS 1
    // below finds nothing.
    EXPECT_EQ(resolve("QUIRN", "DATAMODE.eq.WINDOW1.and.CISTATUS.eq.0"),
              folder / "trail.fits" + "[2]");
    EXPECT_THAT(failure([&] { resolve("QUIRN", "CISTATUS.eq.1"); }),
                AllOf(HasSubstr("charge trail"), HasSubstr("CHARGE_TRAIL"), HasSubstr("ZRP"),
                      HasSubstr("2016-02-17T12:00:00"), HasSubstr("CISTATUS.eq.1")));
    // Comes last, as the lookups above need the variable.
    unsetenv("QUIRNCONFIG");
    EXPECT_THAT(failure([&] { resolve("QUIRN", "-"); }),
                AllOf(HasSubstr("charge trail"), HasSubstr("$QUIRNCONFIG isn't set")));
}

TEST(CopyAllKeywords, TakesWhatDescribesTheObservation) {
    const ScratchFolder folder;
    // Too long for one header card, which holds at most 68 characters of a string, so the value
    // has to be continued over several.
    const std::string longText(100, 'x');
    writeFits(folder / "in.fits", {FitsTable("EVENTS", {{"TIME", "1D", "s"}, {"PHA", "1J"}})
                                       .key("TELESCOP", "QORVAN")
                                       .key("MJDREFI", 51910)
                                       .key("MJDREFF", 0.5)
                                       .key("TSTART", 100.25)
                                       .key("TLMIN2", 3)
                                       .key("OBSERVER", longText)
                                       .key("OBJECT", "")
                                       .key("DATE", "2001-01-01")
                                       .key("CREATOR", "sometool")
                                       .key("CHECKSUM", "x")
                                       .row({1, 2})});
    // TSTART and OBJECT exist here already, which shows that copied values replace old ones, even
    // by an empty string.
    writeFits(folder / "out.fits",
              {FitsTable("GTI", {{"START", "1D"}}).key("TSTART", 7).key("OBJECT", "old")});

    qorfits::FilePtr from = nullptr, to = nullptr;
    qorfits::open(folder / "in.fits", "EVENTS", &from);
    qorfits::clone(folder / "out.fits", folder / "copy.fits", &to, true);
    qorfits::move(to, "GTI");
    qormission::keyword::copyAllKeywords(from, to, qormission::keyword::gti);
    // Both are closed before the copy is read again by its name, so that the checks see what was
    // written to disk.
    qorfits::close(from);
    qorfits::close(to);

    const auto key = [&](const char* name) { return readKey(folder / "copy.fits", "GTI", name); };
    EXPECT_EQ(key("TELESCOP"), "QORVAN");
    EXPECT_EQ(key("MJDREFI"), "51910");
    // Compared as a number, since the same value can be written in more than one way in a header.
    EXPECT_EQ(std::stod(*key("TSTART")), 100.25);
    EXPECT_EQ(key("OBSERVER"), longText);
    EXPECT_EQ(key("OBJECT"), "");
    // The structure of the target stays its own: no rows, and START as its first column, though
    // the source has one row and begins with TIME.
    EXPECT_EQ(key("NAXIS2"), "0");
    EXPECT_EQ(key("TTYPE1"), "START");
    // The first three describe columns of the source and would be wrong for this table; the others
    // belong to the source file itself and not to the observation.
    for (const char* name : {"TTYPE2", "TLMIN2", "TUNIT1", "DATE", "CREATOR", "CHECKSUM"})
        EXPECT_EQ(key(name), std::nullopt) << name;
}

TEST(CheckEmptyTable, RefusesATableWithoutRows) {
    const ScratchFolder folder;
    writeFits(folder / "in.fits", {FitsTable("EVENTS", {{"TIME", "1D"}}),
                                   FitsTable("FULL", {{"TIME", "1D"}}).row({1})});
    qorfits::FilePtr file = nullptr;
    qorfits::open(folder / "in.fits", "EVENTS", &file);
    EXPECT_THAT(failure([&] { qormission::checkEmptyTable(file, "in.fits"); }),
                AllOf(HasSubstr("in.fits"), HasSubstr("EVENTS")));
    // The same handle passes once it stands at a table with a row, so the check goes by the
    // current table and not by the whole file.
    qorfits::move(file, "FULL");
    EXPECT_NO_THROW(qormission::checkEmptyTable(file, "in.fits"));
    qorfits::close(file);
}

TEST(ProcessRow, NeedsAllBitsClearButTheOneForOrder) {
    char clear[procstatus::bitCount] = {};
    EXPECT_TRUE(procstatus::processRow(clear));
    // Sets one bit at a time in a fresh array. Bit 21 is the only one that may be set in a row
    // that is still processed.
    for (int bit = 0; bit < procstatus::bitCount; ++bit) {
        char bits[procstatus::bitCount] = {};
        bits[bit] = 1;
        EXPECT_EQ(procstatus::processRow(bits), bit == 21) << bit;
    }
}
