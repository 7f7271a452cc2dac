/*
 * Checks how the library takes its input files: whether listed files belong together, their order
 * in time, what their headers tell, and how they are copied and verified. The tests write small
 * FITS files into the fixture's scratch folder and pass them to functions called the Fortran way,
 * with arguments by address and the lengths of texts by value at the end. check and order wrap two
 * such calls and gather what these set, with the captured output, in one struct. Calls that must
 * end the program run under EXPECT_EXIT, in a process of their own.
 */
#include <gmock/gmock.h>

#include <utility>

#include "blocks.h"
#include "datafiles.h"
#include "endings.h"
#include "inputchecks.h"
#include "outputheaders.h"
#include "padded.h"
#include "sciencefiles.h"
#include "testing/captured.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre, testing::HasSubstr;

namespace {

// Names that fit into check's buffer, at 160 characters each. chkfile_ is told the length of a
// name but not this number, so the buffer must be large enough for the longest list.
constexpr int room = 999;

class Inputs : public testing::Test {
protected:
    // The status starts at -1, so a call that leaves it alone can't pass for one that reports
    // success.
    struct Checked {
        int count = 0, status = -1, shallStop = 0;
        std::string output;
    };
    // Gives the whole list to chkfile_ as one text. The names it finds go to a local buffer and
    // are dropped; only the count, the flags and the output come back.
    Checked check(const std::string& list) const {
        Padded names("", room * 160);
        const int yes = 1;
        Checked found;
        found.output = outputOf([&] {
            chkfile_(list.c_str(), names.data(), &yes, &found.count, &found.status,
                     &found.shallStop, static_cast<int>(list.size()), 160);
        });
        return found;
    }

    // The vectors are parallel for starts, stops and names, which come back sorted. See
    // AreOrderedByTheirStart for the objects, which keep the order of the call.
    struct Times {
        int status = -1, reference = -1;
        std::vector<double> starts, stops;
        std::vector<std::string> names, objects;
        std::string output;
    };
    // Calls chktime_ with full paths in slots of 160 characters and blank objects in slots of 80.
    // The function sorts the names in place, so they are read back from the same buffer
    // afterwards.
    Times order(const std::vector<std::string>& files) const {
        std::vector<std::string> paths;
        for (const std::string& file : files) paths.push_back(folder / file);
        PaddedArray names(paths), objects(std::vector<std::string>(files.size()), 80);
        const int count = static_cast<int>(files.size()), unused = 0;
        double fraction = 0;
        Times found;
        found.starts.resize(count);
        found.stops.resize(count);
        found.output = outputOf([&] {
            // The last four numbers are the lengths of the four texts in their order: names,
            // objects and the two empty ones. They must change together with the sizes of the
            // arrays above.
            chktime_(names.data(), objects.data(), "", "", &unused, &fraction, &found.reference,
                     found.starts.data(), found.stops.data(), &count, &found.status, 160, 80, 0, 0);
        });
        for (int i = 0; i < count; ++i) {
            // Cuts off the folder and the separator behind it, so that tests can compare bare
            // names such as "b".
            found.names.push_back(names.at(i).substr(folder.path().size() + 1));
            found.objects.push_back(objects.at(i));
        }
        return found;
    }

    const ScratchFolder folder;
};

}  // namespace

// Another instrument, or extension 2 asked for by name, sets shallStop; another object only gives
// a message. A blank and a comma both part the names in a list. A file that can't be opened is
// still counted, hence 2 with FILE_NOT_OPENED, whereas an empty list has count 0 and status 1.
TEST_F(Inputs, MustBelongTogether) {
    ScienceFile{0, 1}.write(folder / "a");
    ScienceFile{0, 1, {}, "CRAB", "DROVQ"}.write(folder / "b");
    ScienceFile{0, 1, {}, "VELA"}.write(folder / "c");
    ScienceFile{0, 1, {}, "CRAB", "OTHER"}.write(folder / "d");
    const std::string a = folder / "a";
    const struct {
        std::string list;
        int count, shallStop, status;
        std::string output;
    } cases[] = {{a, 1, 0, 0, ""},
                 {folder / "d", 1, 1, 0, ""},
                 {a + "[2]", 1, 1, 0, ""},
                 {a + "," + folder / "b", 2, 1, 0, ""},
                 {a + " " + folder / "c", 2, 0, 0,
                  "CRAB\nfor the first file read in and\nVELA\n"
                  "for file number\n  2\n"},
                 {a + " " + folder / "none", 2, 0, FILE_NOT_OPENED, ""},
                 {"", 0, 0, 1, ""}};
    for (const auto& [list, count, shallStop, status, output] : cases) {
        Checked found;
        // errorsOf returns the captured error text, so the result has to leave through the
        // captured variable.
        errorsOf([&] { found = check(list); });
        EXPECT_EQ(found.count, count) << list;
        EXPECT_EQ(found.shallStop, shallStop) << list;
        EXPECT_EQ(found.status, status) << list;
        // An empty expected text is part of any output, so those rows say nothing about what was
        // printed.
        EXPECT_THAT(found.output, HasSubstr(output)) << list;
    }
}

// The files start at 30, 10 and 20, so b, c, a is the sorted order, and the stops move along with
// the starts. The objects are expected as they were given: CRAB of a, VELA of b, CRAB of c.
TEST_F(Inputs, AreOrderedByTheirStart) {
    ScienceFile{30, 40}.write(folder / "a");
    ScienceFile{10, 25, {}, "VELA"}.write(folder / "b");
    ScienceFile{20, 35}.write(folder / "c");
    const Times found = order({"a", "b", "c"});
    EXPECT_EQ(found.status, 0);
    EXPECT_THAT(found.starts, ElementsAre(10, 20, 30));
    EXPECT_THAT(found.stops, ElementsAre(25, 35, 40));
    EXPECT_THAT(found.names, ElementsAre("b", "c", "a"));
    EXPECT_THAT(found.objects, ElementsAre("CRAB", "VELA", "CRAB"));
    // Both b and c (10-25, 20-35) and c and a (20-35, 30-40) overlap, but only the latter two
    // share the object CRAB. Comparing the whole output makes sure that there is just one warning.
    EXPECT_EQ(found.output, "WARNING - time intervals overlap\n") << "only those of one object";
}

// TSTART and TSTOP become seconds after TIMEZERO is added: (1 + 0.5) * 86400 = 129600 and (2 +
// 0.5) * 86400 = 216000. Files with a different TIMESYS or reference day, or without TIMESYS, end
// the program.
TEST_F(Inputs, HaveTheirTimesOnOneScale) {
    const auto write = [&](const std::string& name, auto change, double mjdRef = 50000.25) {
        FitsTable table("QVZ_SA", {{"Time", "1D"}});
        table.key("TSTART", 1.0).key("TSTOP", 2.0).key("TIMEZERO", 0.5).key("MJDREF", mjdRef);
        // Comes after the common keys, so each file adds only what sets it apart.
        change(table);
        writeFits(folder / name, {table});
    };
    write("days", [](FitsTable& t) { t.key("TIMESYS", "TT").key("TIMEUNIT", "d"); });
    write("other", [](FitsTable& t) { t.key("TIMESYS", "UTC").key("TIMEUNIT", "d"); });
    write("none", [](FitsTable& t) { t.key("TIMEUNIT", "d"); });
    write("later", [](FitsTable& t) { t.key("TIMESYS", "TT").key("TIMEUNIT", "d"); }, 50001);
    write("exact", [](FitsTable& t) {
        t.key("TIMESYS", "TT").key("TIMEUNIT", "d").key("MJDREFI", 50000).key("MJDREFF", 0.25);
    });
    const Times found = order({"days"});
    EXPECT_THAT(found.starts, ElementsAre(129600));
    EXPECT_THAT(found.stops, ElementsAre(216000));
    EXPECT_EQ(found.reference, 0);
    // The whole reference day is told only where a file has it as MJDREFI. With MJDREF alone, as
    // above, the reference stays 0.
    EXPECT_EQ(order({"exact", "days"}).reference, 50000);
    EXPECT_EXIT(order({"days", "other"}), withFailure, "");
    EXPECT_EXIT(order({"days", "later"}), withFailure, "");
    EXPECT_EXIT(order({"none"}), withFailure, "");
    // multiple_ is a global of the library and outlives the call, so it is set back before the
    // next order.
    multiple_ = 1;
    EXPECT_EQ(order({"days"}).status, 9999) << "it doesn't tell its resolution";
    multiple_ = 0;
    errorsOf([&] { EXPECT_EQ(order({"days", "missing"}).status, FILE_NOT_OPENED); });
}

// A light curve is found by its HDUCLAS1, behind a table of another kind. Missing keywords become
// UNKNOWN, cut to the length of the caller's text: four characters leave "UNKN". The instrument is
// put in capitals, the date is left as it is.
TEST_F(Inputs, TellWhereTheyComeFrom) {
    writeFits(folder / "lc",
              {FitsTable("GTI", {{"START", "1D"}}), FitsTable("RATE", {{"TIME", "1D"}})
                                                        .key("HDUCLAS1", "LIGHTCURVE")
                                                        .key("INSTRUME", "zwg")
                                                        .key("DATE-OBS", "1996-02-01t")});
    Padded telescope("", 8), instrument("", 8), detector("", 8), filter("", 8), date("", 20),
        time("", 4);
    const std::string name = folder / "lc";
    const int chatter = 0, mode = 0;
    int unit = 0, status = 0;
    ftgiou_(&unit, &status);
    ck_qvzlc_(&chatter, name.c_str(), &unit, telescope.data(), instrument.data(), detector.data(),
              filter.data(), date.data(), time.data(), &status, static_cast<int>(name.size()), 8, 8,
              8, 8, 20, 4);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(telescope.text, "UNKNOWN ");
    EXPECT_EQ(instrument.text, "ZWG     ");
    EXPECT_EQ(date.trimmed(), "1996-02-01t");
    EXPECT_EQ(time.text, "UNKN");
    int hdu = 0;
    // The primary HDU counts as 1 and GTI as 2, so the unit is left at RATE.
    EXPECT_EQ(fits_get_hdu_num(CUnit2FITS(unit), &hdu), 3);
    // The unit must be closed here, since the next call opens the same file on it.
    ftclos_(&unit, &status);
    const std::string errors = errorsOf([&] {
        outputOf([&] {
            ck_qvzpha_(&chatter, name.c_str(), &unit, &mode, telescope.data(), instrument.data(),
                       detector.data(), filter.data(), date.data(), time.data(), &status,
                       static_cast<int>(name.size()), 8, 8, 8, 8, 20, 4);
        });
    });
    EXPECT_EQ(status, 1);
    EXPECT_THAT(errors, HasSubstr("** CK_QVZPHA 2.1.0   ERROR:    Cannot find SPECTRUM extension"));
}

/// With the primary HDU, one more than the extensions that are asked for.
TEST_F(Inputs, AreCopiedWithTheirExtensions) {
    // Brackets and parentheses within the names must be taken as part of them; only the "[2]"
    // added at the end asks for an extension, and it is cut from the caller's text.
    const std::string inputName = folder / "in[1].fits", outputName = folder / "out(1).fits";
    ScienceFile{0, 1, {{0, 1}}}.write(inputName);
    Padded input(inputName + "[2]"), output(outputName);
    int from = 0, to = 0, status = 0, extension = 3, hasFailed = 0;
    const int count = 1;
    ftgiou_(&from, &status);
    ftgiou_(&to, &status);
    outputOf([&] {
        fits_file_open_(&from, input.data(), &extension, &hasFailed, &status, input.size());
        // In CFITSIO a leading "!" allows an existing file to be replaced. It must not work for a
        // file that is open as input.
        Padded same("!" + inputName);
        fits_file_init_(&to, same.data(), &hasFailed, &status, same.size());
        // Reads the flag and clears it, so the next call starts without a failure.
        EXPECT_EQ(std::exchange(hasFailed, 0), 1) << "it is an input";
        fits_file_init_(&to, output.data(), &hasFailed, &status, output.size());
        fits_file_copy_(&from, &count, &to, &extension, &hasFailed, &status);
    });
    EXPECT_EQ(hasFailed, 0);
    EXPECT_EQ(input.trimmed(), inputName);
    EXPECT_EQ(extension, 1);
    const int first = 1, keyCount = 2;
    // 150 characters are more than one FITS card holds, so this value must be spread over several
    // cards and joined again when read.
    PaddedArray values({std::string(150, 'x'), "b"}), comment({"named so&"}, 20);
    qvzftpklns_(&to, "FILEN", &first, &keyCount, values.data(), comment.data(), &status, 5, 160,
                20);
    PaddedArray found({"", "", ""});
    int foundCount = 0;
    filen_find_(&to, "FILEN", &foundCount, found.data(), 5, found.length);
    EXPECT_EQ(foundCount, 2);
    EXPECT_EQ(found.at(0), std::string(150, 'x'));
    EXPECT_EQ(found.at(1), "b");
    // Closing comes before the output is read by its name, so that all that was written is in the
    // file.
    for (int* unit : {&from, &to}) {
        ftclos_(unit, &status);
        ftfiou_(unit, &status);
    }
    EXPECT_EQ(status, 0);
    EXPECT_EQ(readKey(outputName, "QVZ_SA", "FILEN1"), std::string(150, 'x'));
    // Only one extension was asked for, so the good times are left behind.
    EXPECT_THROW(countRows(outputName, "GTI"), std::runtime_error);

    // A name with a blank inside is refused.
    Padded two("a b");
    outputOf([&] { fits_file_init_(&to, two.data(), &hasFailed, &status, two.size()); });
    EXPECT_EQ(hasFailed, 1);
}

// Goes through the three answers in turn: no keywords, matching sums, stale sums. The verdict is
// in the printed text alone; the status is 0 even if the sums are wrong.
TEST_F(Inputs, AreVerifiedByTheirChecksums) {
    writeFits(folder / "in", {FitsTable("GTI", {{"START", "1D"}}).row({1})});
    const auto verify = [](const FitsUnit& unit) {
        int status = -1;
        const std::string output = outputOf([&] { qvzverify_(&unit.number, &status); });
        EXPECT_EQ(status, 0);
        return output;
    };
    const FitsUnit unit(folder / "in" + "[1]", READWRITE);
    EXPECT_EQ(verify(unit), " \nCHECKSUM/DATASUM keywords not present.\n");
    int status = 0;
    fits_write_chksum(unit.file(), &status);
    EXPECT_EQ(verify(unit), " \nCHECKSUM/DATASUM verification correct.\n");
    // Changes a value behind the checksums just written. The sum of the whole HDU covers the data
    // too, so both are reported.
    double changed = 2;
    fits_write_col(unit.file(), TDOUBLE, 1, 1, 1, 1, &changed, &status);
    EXPECT_THAT(verify(unit), testing::AllOf(HasSubstr("for DATA incorrect"),
                                             HasSubstr("for this HDU incorrect")));
}
