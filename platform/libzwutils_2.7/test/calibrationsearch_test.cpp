/*
 * Tests the calibration search on a small database that the fixture writes into a scratch folder
 * and announces through environment variables. The tests go from the search itself, through its
 * error messages and the configuration file it reads, to the C functions ZWgtcalf and
 * simple_quirn_query that older programs call. Some of them damage the database or unset variables
 * step by step, so the order of statements within a test matters.
 */
#include "calibrationsearch.h"

#include <cstdlib>
#include <filesystem>
#include <gmock/gmock.h>

#include "configurationfile.h"
#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "vuq.h"
#include "zwutils.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StrEq;

namespace {
// The error handlers below are lambdas without captures, so what they are told has to go into a
// global. It keeps growing until a test clears it.
std::string errors;

class CalibrationSearch : public testing::Test {
protected:
    CalibrationSearch() {
        // The sets are near misses of one another: bad.fits is newer than new.fits but has a 5 in
        // its last field, future.fits begins in 2999, and wrong.fits differs from right.fits in
        // nothing but its name and its earlier row. A search that ignores one of these rules
        // returns another file.
        const std::vector<CalibrationSet> sets = {
            {"old.fits", "QORVAN", "ZRP", "GAIN", 1, "2015-01-01"},
            {"new.fits", "QORVAN", "ZRP", "GAIN", 2, "2016-02-17T12:00:00"},
            {"bad.fits", "QORVAN", "ZRP", "GAIN", 1, "2016-03-01", "-", "-", 5},
            {"future.fits", "QORVAN", "ZRP", "GAIN", 1, "2999-01-01"},
            {"window1.fits", "QORVAN", "ZRP", "TRAIL", 1, "2015-01-01", "DATAMODE(WINDOW1)"},
            {"window2.fits", "QORVAN", "ZRP", "TRAIL", 1, "2015-06-01", "DATAMODE(WINDOW2)"},
            {"det0.fits", "QORVAN", "JVD", "BADPIX", 1, "2015-01-01", "-", "DET0"},
            {"det1.fits", "QORVAN", "JVD", "BADPIX", 0, "2015-01-01", "-", "DET1"},
            {"wrong.fits", "QORVAN", "ZRP", "HOTPIX", 1, "2015-01-01"},
            {"other.fits", "QORVAN", "ZRP", "HOTPIX", 1, "2015-01-01", "DATAMODE(WINDOW1)"},
            {"right.fits", "QORVAN", "ZRP", "HOTPIX", 1, "2015-01-01"},
            {"leap.fits", "GEN", "INS", "LEAPSECS"},
        };
        // Variables outlive a test, and some tests change or unset them, so each test sets them
        // again and replaces what is there.
        for (const auto& [name, value] : writeCalibrationDatabase(folder.path(), sets))
            setenv(name.c_str(), value.c_str(), 1);
        // Makes JVD1 another name of JVD, which the case with DET1 relies on.
        writeText(folder / "quirn.alias", "QORVAN JVD1 JVD\n");
    }

    /// The first file found, without its folder and with its extension.
    static std::string best(const calibration::Query& query) {
        const auto files = calibration::find(query);
        if (files.empty()) return "none";
        const auto& [path, extension] = files.front();
        // Gives "new.fits[2]" for extension 2 of new.fits in whatever folder. Without a slash
        // rfind returns npos, and npos + 1 is 0, so the whole path would remain.
        return path.substr(path.rfind('/') + 1) + "[" + std::to_string(extension) + "]";
    }
    // The message of the search's exception. A search that merely finds nothing gives "none", too,
    // so it can't pass for a reported fault.
    static std::string failure(const calibration::Query& query) {
        try {
            calibration::find(query);
        } catch (const std::runtime_error& error) {
            return error.what();
        }
        return "none";
    }

    const ScratchFolder folder;
    const calibration::Query gain{.instrument = "ZRP", .codeName = "GAIN"};
};
}  // namespace

// A set is valid from its start on. The date 2016-02-17 without a time comes before the 12:00:00
// at which new.fits begins and still gives old.fits, while 2016-02-17T12:00:00 gives new.fits.
TEST_F(CalibrationSearch, TakesTheNewestGoodSetThatFits) {
    const struct {
        const char* what;
        calibration::Query query;
        const char* file;
    } cases[] = {
        {"now", gain, "new.fits[2]"},
        {"before the newer one", {"", "ZRP", "GAIN", "2016-02-17"}, "old.fits[1]"},
        {"just at its start", {"", "ZRP", "GAIN", "2016-02-17T12:00:00"}, "new.fits[2]"},
        {"before all", {"", "ZRP", "GAIN", "2014-12-31T23:59:59"}, "none"},
        {"an expression", {"", "ZRP", "TRAIL", "-", "DATAMODE.eq.WINDOW1"}, "window1.fits[1]"},
        {"a detector of an instrument by its other name",
         {.instrument = "JVD1", .codeName = "BADPIX", .detector = "DET1"},
         "det1.fits[0]"},
        {"names in other letters",
         {.instrument = "ins", .codeName = "leapsecs", .telescope = "gen"},
         "leap.fits[1]"},
        {"a correction further down", {"", "ZRP", "HOTPIX"}, "right.fits[1]"},
        {"an unknown code name", {"", "ZRP", "GRADE"}, "none"},
    };
    for (const auto& [what, query, file] : cases) EXPECT_EQ(best(query), file) << what;

    // A relative $QUIRN has to give a path that is relative as well. The working directory belongs
    // to the whole process, so it is put back for the tests that follow.
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    setenv("QUIRN", ".", 1);
    EXPECT_EQ(calibration::findBest(gain).path, "./new.fits");
    std::filesystem::current_path(before);
}

TEST_F(CalibrationSearch, NamesWhatIsMissing) {
    calibration::Query query = gain;
    query.date = "yesterday";
    EXPECT_THAT(failure(query), HasSubstr("'yesterday'"));
    EXPECT_THAT(failure({.instrument = "QMV", .codeName = "GAIN"}),
                HasSubstr("no entry for QORVAN QMV"));

    // The 12 rows are the fixture's 12 sets. Whoever adds a set must change this text, or find
    // returns npos and replace throws. Both texts are equally long, so the rest of the header
    // stays in its place and just the number of rows becomes absurd.
    const std::string index = readText(folder / "index.fits"),
                      rows = "NAXIS2  =                   12",
                      more = "NAXIS2  =           2147483647";
    writeText(folder / "index.fits",
              std::string(index).replace(index.find(rows), rows.size(), more));
    EXPECT_THAT(failure(gain), HasSubstr("index.fits: can't read it"));

    writeText(folder / "quirn.config", "# comment\n\nQORVAN ZRP QUIRN . index.fits QUIRN\n");
    EXPECT_THAT(failure(gain), HasSubstr("quirn.config line 3 has 6 words instead of 7"));
    writeText(folder / "quirn.config", "QORVAN ZRP QUIRN . absent.fits QUIRN .\nQORVAN JVD\n");
    EXPECT_THAT(failure(gain), HasSubstr("absent.fits")) << "faults of later lines don't matter";
    // QUIRN goes before QUIRNCONFIG: with both unset the message is about QUIRNCONFIG, so the
    // other order would never show the one about $QUIRN.
    unsetenv("QUIRN");
    EXPECT_THAT(failure(gain), HasSubstr("is $QUIRN right?"));
    unsetenv("QUIRNCONFIG");
    EXPECT_THAT(failure(gain), HasSubstr("QUIRNCONFIG isn't set"));
}

TEST_F(CalibrationSearch, HasAConfigurationThatOthersCanRead) {
    const std::string path = folder / "quirn.config";
    writeText(path, "# comment\n\nQORVAN JVD QUIRN . a.fits QUIRN .\n\tqorvan\tzrp QUIRN x\n");
    const auto line = calibration::findLine(path, 7, "qorvan", "jvd");
    ASSERT_TRUE(line);
    EXPECT_EQ(line->number, 3);
    EXPECT_EQ(line->words[4], "a.fits");
    EXPECT_EQ(calibration::findLine(path, 4, "QORVAN", "QMV"), std::nullopt);
    try {
        calibration::findLine(path, 7, "QORVAN", "ZRP");
        ADD_FAILURE() << "the line is too short";
    } catch (const calibration::ShortLine& fault) {
        EXPECT_EQ(fault.line.number, 4);
        EXPECT_EQ(fault.line.words.size(), 4u);
    }

    // Blanks at the end are dropped, and a value of nothing but blanks counts as unset, for which
    // the path is a slash and the variable's name.
    setenv("SHELF", "/absent/shelf ", 1);
    EXPECT_EQ(calibration::devicePath("SHELF"), "/absent/shelf");
    setenv("SHELF", "  ", 1);
    EXPECT_EQ(calibration::devicePath("SHELF"), "/SHELF");
    unsetenv("SHELF");
    EXPECT_EQ(calibration::devicePath("SHELF"), "/SHELF");
}

TEST_F(CalibrationSearch, ServesTheOlderPrograms) {
    char first[200], second[200], online[20];
    // Both entries share one buffer, as the test looks at the first set's answer alone.
    char *files[] = {first, second}, *onlines[] = {online, online};
    long extensions[2];
    int returned = 0, found = 0, status = 0;
    const auto query = [&](const char* instrument, const char* codeName, int maxFiles) {
        return ZWgtcalf("QORVAN", instrument, "-", "-", codeName, "2016-02-17", "12:00:00", "now",
                        "now", "-", maxFiles, sizeof first, files, extensions, onlines, &returned,
                        &found, &status);
    };
    EXPECT_EQ(query("ZRP", "GAIN", 2), 0);
    EXPECT_EQ(found, 1) << "an older set for the same conditions is no match of its own";
    EXPECT_THAT(first, StrEq(folder / "new.fits"));
    EXPECT_THAT(online, StrEq("OFFLINE"));

    // The limit cuts what is returned but not what is counted: two detectors match, so a limit of
    // 1 gives returned 1 and found 2.
    EXPECT_EQ(query("JVD", "BADPIX", 1), 0);
    EXPECT_EQ(returned, 1);
    EXPECT_EQ(found, 2);
    EXPECT_EQ(query("JVD", "BADPIX", 2), 0);
    EXPECT_THAT(second, StrEq(folder / "det1.fits"));
    EXPECT_THAT(extensions, ElementsAre(1, 0));

    // Finding nothing is a success with a count of 0, unlike an instrument that the configuration
    // doesn't have, which gives a nonzero result and a message.
    EXPECT_EQ(query("ZRP", "GRADE", 1), 0);
    EXPECT_EQ(found, 0);

    vuq_msg_set_err_handler([](const char* message) { errors += message; });
    EXPECT_NE(query("QMV", "GAIN", 1), 0);
    vuq_msg_set_err_handler(nullptr);
    EXPECT_THAT(errors, HasSubstr("no entry for QORVAN QMV"));
}

TEST_F(CalibrationSearch, TakesTheObservationFromAFilesHeaders) {
    const auto writeObservation = [&](const char* instrument, const char* date) {
        writeFits(folder / "events.fits", {FitsTable("EVENTS", {{"TIME", "1D"}})
                                               .key("TELESCOP", std::string("QORVAN"))
                                               .key("INSTRUME", std::string(instrument))
                                               .key("DATE-OBS", std::string(date))});
    };
    const std::string events = folder / "events.fits";
    // The query holds a pointer into events, which must therefore outlive it.
    const ZWquirn_query query{"GAIN", events.c_str()};
    char path[200];

    // Lies between the starts of old.fits in January 2015 and new.fits in February 2016.
    writeObservation("ZRP", "2015-05-05");
    EXPECT_EQ(simple_quirn_query(&query, path, sizeof path), 0);
    EXPECT_THAT(path, StrEq(folder / "old.fits"));

    errors.clear();
    vuq_msg_set_err_handler([](const char* message) { errors += message; });
    // Earlier than all sets. path still holds the name found before, so the check for an empty
    // text shows that a failure clears it.
    writeObservation("ZRP", "2014-05-05");
    EXPECT_NE(simple_quirn_query(&query, path, sizeof path), 0);
    EXPECT_THAT(path, StrEq(""));
    EXPECT_THAT(errors, HasSubstr("date 2014-05-05"));
    // The same table without the keywords that tell the telescope and instrument.
    writeFits(events, {FitsTable("EVENTS", {{"TIME", "1D"}})});
    EXPECT_NE(simple_quirn_query(&query, path, sizeof path), 0);
    vuq_msg_set_err_handler(nullptr);
    EXPECT_THAT(errors, HasSubstr("events.fits doesn't tell TELESCOP and INSTRUME"));
}
