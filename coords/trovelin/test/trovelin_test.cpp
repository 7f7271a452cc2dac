#include <gmock/gmock.h>

#include <filesystem>

#include "testing/testevents.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsNan;

namespace {

struct Trovelin : ToolTest {
    Trovelin()
        : ToolTest("trovelin", {"infile=in.fits", "outfile=!out.fits", "driftfile=drift.fits",
                                "dgfile=gain.fits", "offsetfile=offset.fits"}) {
        writeEvents({{}});
        writeDrift(
            {{1e6, 0.5, 1}, {null, 0.1, 1}, {1.5e6, null, 1}, {1.6e6, -999, 1}, {2e6, 0.5, 1}});
        FitsTable gains("GAIN", {{"GAIN", "1D"}}), offsets("OFFSET", {{"OFFSET", "1D"}});
        for (int pixel = 0; pixel < 36; ++pixel) {
            gains.row({pixel == 1 ? 20 : 10});
            offsets.row({pixel == 1 ? 1 : 0});
        }
        writeFits(folder / "gain.fits", {gains});
        writeFits(folder / "offset.fits", {offsets});
        std::filesystem::copy(folder / "gain.fits", folder / "qorqmv_dggain.fits");
        std::filesystem::copy(folder / "offset.fits", folder / "qorqmv_offsets.fits");
    }
    void writeEvents(const std::vector<EventValues>& events) const {
        const std::vector<EventColumn> columns{{{"TIME", "1D", "s"}, 1500},
                                               {{"PIXEL", "1B"}, 0},
                                               {{"ITYPE", "1B"}, 0},
                                               {{"EPI", "1D", "eV"}, 6582.93},
                                               {{"EPI2", "1D", "eV"}, 6582.93},
                                               {{"PI", "1J", "chan", -1}, 7, LegalRange{0, 32767}}};
        writeFits(folder / "in.fits",
                  {eventTable(columns, events), FitsTable("GTI", {{"START", "1D"}})});
        writeFits(folder / "kev.fits", {eventTable(columns, {{}}).key("TUNIT5", "keV")});
    }
    void writeDrift(const std::vector<std::vector<Cell>>& rows,
                    const char* kind = "cal-pix") const {
        FitsTable drift("Drift_energy",
                        {{"TIME", "1D", "ms"}, {"COR_FIT", "1D"}, {"COR_AVE", "1D"}});
        drift.key("CALTYPE", kind);
        for (const auto& row : rows) drift.row(row);
        writeFits(folder / "drift.fits", {drift});
    }
    void correct(const std::vector<std::string>& changes = {}) const {
        const ProgramResult result = run(changes);
        ASSERT_EQ(result.status, 0) << result.err;
    }
    std::vector<double> output(const char* column) const {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }

    // The gain is 2 all the time.
    const double excess = 2 - 1.000197;
};

TEST_F(Trovelin, CorrectsEnergiesAndChannels) {
    writeEvents({{},
                 {{"PIXEL", 1}},
                 {{"PIXEL", 12}},
                 {{"TIME", null}},
                 {{"EPI", null}},
                 {{"EPI2", null}},
                 {{"TIME", 2001}}});
    correct({"outrange=null"});
    const double first = 6582.93 - 10 * excess, second = 6582.93 - 20 * excess;
    const std::vector<double> epi2 = output("EPI2");
    EXPECT_NEAR(epi2[0], first, 1e-9);
    EXPECT_NEAR(epi2[1], second - second / 5894.57, 1e-9);
    EXPECT_EQ(epi2[2], 6582.93);
    EXPECT_THAT(epi2[5], IsNan());
    EXPECT_THAT(output("EPI"), ElementsAre(DoubleNear(first, 1e-9), epi2[1], 6582.93, 6582.93,
                                           IsNan(), DoubleNear(first, 1e-9), IsNan()));
    EXPECT_THAT(output("PI"), ElementsAre(13145, 13123, 7, 7, 7, -1, -1));

    correct({"outrange=const", "method=average"});
    EXPECT_NEAR(output("EPI")[0], 6582.93 + 10 * 0.000197, 1e-9);
    EXPECT_EQ(countRows(folder / "out.fits", "GTI"), 0);
    const std::string events = readText(folder / "in.fits");
    EXPECT_EQ(run({"infile=-", "outfile=read.fits"}, {}, events).status, 0);
}

TEST_F(Trovelin, ExtendedChannelsAreThoseOfEPI2) {
    writeEvents({{}, {{"PIXEL", 12}}, {{"EPI", null}}, {{"EPI2", null}}});
    const std::vector<std::string> extended{"extended=yes", "binwidth=2", "offset=0", "tlmax=4000"};
    correct(extended);
    EXPECT_THAT(output("PIE"), ElementsAre(3287, 3292, 3292, -4001));
    EXPECT_THAT(output("PI"), ElementsAre(7, 7, 7, 7));
    const std::vector<std::string> columns = columnNames(folder / "out.fits", "EVENTS");
    correct(withChanges(extended, {"infile=out.fits", "outfile=again.fits", "tlmax=3290"}));
    EXPECT_EQ(columnNames(folder / "again.fits", "EVENTS"), columns);
    EXPECT_EQ(readColumn(folder / "again.fits", "EVENTS", "PIE")[1], 3290);
    EXPECT_EQ(readKey(folder / "again.fits", "EVENTS", "TNULL7"), "-3291");
}

TEST_F(Trovelin, FindsTheReferenceData) {
    const std::vector<std::string> arguments{"infile=in.fits", "outfile=out.fits",
                                             "driftfile=drift.fits"};
    const ProgramResult result =
        runProgram("trovelin", folder.path(), arguments, {{"ZEMP_DATA", folder.path()}});
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(runProgram("trovelin", folder.path(), arguments).err,
                HasSubstr("Use of REFDATA requires ZEMP_DATA"));
}

TEST_F(Trovelin, SaysWhatIsWrong) {
    writeText(folder / "out.fits", "old");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=none.fits"}, "none.fits"},
        {{"infile=kev.fits"}, "Wrong unit in kev.fits"},
        {{"outfile=out.fits"}, "out.fits"},
        {{"outfile=!gain.fits"}, "gain.fits is named by the parameters"},
        {{"driftfile=none"}, "The gain history file can't be NONE"},
        {{"driftfile=gain.fits"}, "expected CAL-PIX, make sure qmvgain was run: gain.fits"},
        {{"method=best"}, "The parameter method must be FIT or AVERAGE, not best"},
        {{"dgfile=offset.fits"}, "GAIN"},
        {{"extended=yes", "tlmax=0"}, "tlmax parameter must be positive"},
        {{"extended=yes", "binwidth=0"}, "binwidth parameter must be positive"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    writeDrift({{2e6, 0.5, 1}, {1e6, 0.5, 1}});
    expectError({}, "The corrections in drift.fits aren't in the order of TIME");
    writeDrift({{1e6, 0.5, 1}, {2e6, 0.5, 1}});
    writeEvents({{{"PIXEL", 36}}});
    EXPECT_THAT(run().err, HasSubstr("There is no gain and offset for pixel 36"));
    writeEvents({{}});
    writeDrift({{1e6, 1, 1}, {1e6, 1, 1}});
    EXPECT_EQ(run().status, 2);
    EXPECT_EQ(readText(folder / "out.fits"), "old");
}

}  // namespace
