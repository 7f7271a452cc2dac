#include "qwt.h"

#include <algorithm>
#include <functional>
#include <string>

#include "chain.h"
#include "fitscalls/fitscalls.h"
#include "fitshelpers.h"
#include "testing/calibrationdatabase.h"
#include "testing/captured.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;

namespace {

/// What the two modules "first" and "second" were asked to do, and their answers.
std::vector<std::string> calls;
// Set by run. The tests' functions refer to their local variables, so it is meant for use during
// that run only.
std::function<int(const std::string&)> answer;

void ask(const char* call, int* status) {
    calls.push_back(call);
    *status = answer(call);
}

// A Module holds plain function pointers, which only lambdas without captures can become. That is
// why calls and answer are globals.
#define STEP(NAME) [](int* status) { ask(NAME, status); }
#define EVENT(NAME) [](int, int, int* status) { ask(NAME, status); }
const std::vector<qwt::Module> chain = {
    {"first", STEP("startup1"), STEP("com1"), STEP("init1"), STEP("his1"), STEP("bgnrun1"),
     EVENT("ana1"), STEP("endrun1"), STEP("exit1")},
    {"second", STEP("startup2"), STEP("com2"), STEP("init2"), STEP("his2"), STEP("bgnrun2"),
     EVENT("ana2"), STEP("endrun2"), STEP("exit2")},
};

bool run(const std::function<int(const std::string&)>& answers) {
    calls.clear();
    answer = answers;
    return qwt::runChain(chain, qwt::Parameters::fromFile);
}

/// The calls from the first event on.
std::vector<std::string> callsFromEvents() {
    // Empty when the run didn't reach an event.
    return {std::ranges::find(calls, "ana1"), calls.end()};
}

}  // namespace

TEST(FitsHelpers, ReplaceKeywordsThatStandTwice) {
    fitsfile* file = nullptr;
    int status = 0;
    fits_create_file(&file, "mem://", &status);
    fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
    // fits_write_record appends a card without looking for one of the same name, which gives the
    // header SCALE twice.
    for (const char* card : {"SCALE   = 0.5", "SCALE   = 9.0"})
        fits_write_record(file, card, &status);
    zjfits_del_write_key_fixdbl(file, "SCALE", 0.25, 2, nullptr, &status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(fitscalls::readKey<double>(file, "SCALE"), 0.25);
    // Removes the new card. If one of the old two were left, the next line would still find a
    // SCALE.
    fits_delete_key(file, "SCALE", &status);
    EXPECT_FALSE(fitscalls::readKey<double>(file, "SCALE"));
    fits_close_file(file, &status);
}

TEST(Chain, PassesEventsUntilTheLast) {
    int events = 0;
    // The first module uses no odd events, and its third is the last one.
    EXPECT_TRUE(run([&](const std::string& call) {
        if (call != "ana1") return 0;
        // The first module answers 2, 0 and 1 for events 1, 2 and 3.
        return ++events == 3 ? 1 : events % 2 ? 2 : 0;
    }));
    // The second module gets all three events, as neither 2 nor 1 holds an event back from it.
    EXPECT_THAT(callsFromEvents(), ElementsAre("ana1", "ana2", "ana1", "ana2", "ana1", "ana2",
                                               "endrun1", "endrun2", "exit1", "exit2"));
    // Here -1 ends the run before the second module sees the event. The run still counts as a
    // success, and both modules get endrun and exit.
    EXPECT_TRUE(run([](const std::string& call) { return call == "ana1" ? -1 : 0; }));
    EXPECT_THAT(callsFromEvents(), ElementsAre("ana1", "endrun1", "endrun2", "exit1", "exit2"));
}

TEST(Chain, EndsAfterAFailure) {
    // Each case names the step that fails and all calls expected after it. A failing com1 is
    // followed by nothing, because no module was initialised; a failing init1 only by its own
    // exit.
    const struct {
        const char* failing;
        std::vector<std::string> later;
    } cases[] = {
        {"com1", {}},
        {"init1", {"exit1"}},
        {"init2", {"exit1", "exit2"}},
        {"bgnrun1", {"exit1", "exit2"}},
        {"endrun1", {"endrun2", "exit1", "exit2"}},
        {"exit1", {"exit2"}},
    };
    for (const auto& [failing, later] : cases) {
        EXPECT_FALSE(run([&](const std::string& call) {
            // ana1 also answers -1, so that runs which get as far as the events stop at the first.
            return call == failing || call == "ana1" ? -1 : 0;
        })) << failing;
        const std::vector<std::string> found(std::ranges::find(calls, failing) + 1, calls.end());
        EXPECT_EQ(found, later) << failing;
    }
    // The same -1 is a failure once the module has called qwt_fail.
    EXPECT_FALSE(run([](const std::string& call) {
        if (call == "ana1") qwt_fail();
        return call == "ana1" ? -1 : 0;
    }));
}

TEST(EventFlags, AreCounted) {
    // Counts are printed from chatter 2 on; the level goes back to 1 below so that later tests
    // stay quiet.
    qwt::setChatter(2);
    int cache = 0, events = 0;
    const std::string told = outputOf([&] {
        run([&](const std::string& call) {
            if (call == "init1") EvsDef("FLAG_A"), EvsDef("FLAG_B");
            if (call == "bgnrun1") EvsSet("FLAG_A");
            if (call == "ana1") EvsfSet("FLAG_B", &cache);
            // The second event ends the run, but its flag was raised before that, so FLAG_B
            // reaches 2. FLAG_A is raised once, in bgnrun1.
            return call == "ana1" && ++events == 2 ? -1 : 0;
        });
    });
    qwt::setChatter(1);
    // Names are padded to 32 columns, hence the run of blanks in the pattern.
    EXPECT_THAT(told, testing::ContainsRegex("FLAG_A +1\nFLAG_B +2\n"));
}

TEST(CalibrationFiles, AreThoseOfTheMission) {
    const ScratchFolder folder;
    writeText(folder / "gain.fits", "");
    for (const auto& [name, value] : writeCalibrationDatabase(
             folder.path(),
             {{"gain.fits", "PRUVEK", "ZHV", "GAIN"}, {"other.fits", "QORVAN", "ZHV", "AREA"}}))
        setenv(name.c_str(), value.c_str(), 1);
    norv_quirn_record record;
    // Sets the telescope to PRUVEK, which the test leaves so. Only gain.fits is listed under it.
    norv_quirn_init(&record);
    record.instrument = "ZHV";
    record.codename = "GAIN";
    EXPECT_EQ(norv_quirn_get(&record), 0);
    ASSERT_EQ(record.nfound, 1);
    EXPECT_EQ(record.files[0], folder / "gain.fits");
    record.codename = "AREA";
    EXPECT_EQ(norv_quirn_get(&record), 0);
    // AREA is listed for the other telescope only, so the search succeeds and finds nothing.
    EXPECT_EQ(record.nfound, 0);
    // Without this variable the search itself fails, unlike one that finds nothing.
    unsetenv("QUIRNCONFIG");
    EXPECT_NE(norv_quirn_get(&record), 0);
}
