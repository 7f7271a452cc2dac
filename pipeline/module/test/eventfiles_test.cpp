/*
 * Sends a five-row event file through a real chain of reader, one test module and writer, and
 * checks what arrives in the output file. Each test puts its own function into the shared work,
 * which the middle module calls once for each event while the values of that event lie in the
 * bank. The fixture sets up the bank before the keys are made, since the keys refer to values held
 * there. File names reach the chain as written answers to the menus, read through zovin.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <cstdint>
#include <functional>

#include "bank/bankkey.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zandrok.h"
#include "zwio.h"

using brekton::Key;
using testing::ElementsAre;

namespace {

/// What the module between reader and writer does with an event.
std::function<int()> work;

void succeed(int* status) { *status = 0; }
const qwt::Module middle{"middle",
                         succeed,
                         succeed,
                         succeed,
                         succeed,
                         succeed,
                         [](int, int, int* status) { *status = work(); },
                         succeed,
                         succeed};

/// Five events, and a chain whose menus are answered.
class EventFiles : public testing::Test {
protected:
    EventFiles() {
        FitsTable events(
            "EVENTS",
            {{"PHA", "1J"}, {"TYPE", "2A"}, {"CCSDS_HEADER", "6B"}, {"TI", "1V"}, {"EPI", "1E"}});
        // TI starts at 4294967295, the highest number of 32 bits, so a detour through a signed
        // number would show. EPI is null in all rows and has to come out as NaN.
        for (int row = 1; row <= 5; ++row)
            events.row({row, "Hp", std::vector<double>{1, 2, 3, 4, 5, 6}, 4294967295.0, null});
        writeFits(folder_ / "in.fits", {events, FitsTable("GTI", {{"START", "1D"}}).row({0})});
        BnkIni(10000);
    }
    ~EventFiles() override {
        BnkEnd();
        // The stream that run() gave to zovin is closed by then, so the global goes back to the
        // standard input for later tests.
        zovin = stdin;
    }

    bool run(const std::function<int()>& task) {
        work = task;
        // The answers must stand in the order in which the modules ask: the reader's menu up to
        // its exit, then the writer's. The clobber answer lets a second run in the same test
        // replace out.fits.
        writeText(folder_ / "answers", "infile\n" + folder_ / "in.fits" + "\nexit\noutfile\n" +
                                           out() + "\nclobber\nyes\nexit\n");
        std::FILE* const answers = std::fopen((folder_ / "answers").c_str(), "r");
        zovin = answers;
        const bool succeeded =
            qwt::runChain({QWT_MODULE(ZHVeventFitsRD), middle, QWT_MODULE(ZHVeventFitsWT)},
                          qwt::Parameters::fromMenus);
        std::fclose(answers);
        return succeeded;
    }
    std::string out() const { return folder_ / "out.fits"; }

    const ScratchFolder folder_;
};

}  // namespace

TEST_F(EventFiles, KeepWhatTheModulesMakeOfTheEvents) {
    Key<int> pulseHeight("ZHV:PHA");
    Key<std::array<char, 2>> type("ZHV:TYPE");
    Key<std::array<unsigned char, 6>> header("ZHV:CCSDS_HEADER");
    Key<unsigned> ti("ZHV:TI");
    ASSERT_TRUE(run([&] {
        if (pulseHeight.get() == 2) {
            type.put({'L', 's'});
            header.put({6, 5, 4, 3, 2, 1});
        }
        if (pulseHeight.get() == 4) ti.put(ti.get() - 1);
        return 0;
    }));
    EXPECT_THAT(readTextColumn(out(), "EVENTS", "TYPE"), ElementsAre("Hp", "Ls", "Hp", "Hp", "Hp"));
    EXPECT_THAT(readColumn(out(), "EVENTS", "TI"),
                ElementsAre(4294967295, 4294967295, 4294967295, 4294967294, 4294967295));
    const std::vector<double> headers = readColumn(out(), "EVENTS", "CCSDS_HEADER");
    // The column comes back as one flat list with six numbers for each row. Places 6 to 11 are
    // thus the changed second row, and place 12 is the first byte of the untouched third.
    EXPECT_THAT(std::vector(headers.begin() + 6, headers.begin() + 13),
                ElementsAre(6, 5, 4, 3, 2, 1, 1));
    EXPECT_TRUE(std::isnan(readColumn(out(), "EVENTS", "EPI")[1]));
}

TEST_F(EventFiles, HoldOnlyTheRowsThatWereWritten) {
    Key<std::int64_t> row("ZHV:EVENT:IROW");
    Key<int> pulseHeight("ZHV:PHA");
    // The row behind the second and the fourth isn't read.
    ASSERT_TRUE(run([&] {
        // The reader goes on from the row number in the bank. At row 2 it becomes 3, so row 4 is
        // read next; there it becomes 5 and the input ends, which leaves 1, 2 and 4.
        if (row.get() % 2 == 0) row.put(row.get() + 1);
        return 0;
    }));
    EXPECT_THAT(readColumn(out(), "EVENTS", "PHA"), ElementsAre(1, 2, 4));

    BnkIni(10000);
    Key<int> again("ZHV:PHA");
    // A status of -1 at the third event ends the loop before the writer sees it, yet the chain as
    // a whole succeeds and the two earlier rows stay.
    ASSERT_TRUE(run([&] { return again.get() == 3 ? -1 : 0; }));
    EXPECT_THAT(readColumn(out(), "EVENTS", "PHA"), ElementsAre(1, 2));
    EXPECT_EQ(countRows(out(), "GTI"), 1);
}
