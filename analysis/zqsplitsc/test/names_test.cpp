/*
 * Checks how names of event files are built from the input's name or the user's stem, the module,
 * the heads and the mode.
 */
#include "zqsplitsc/names.h"

#include <gmock/gmock.h>

using namespace zqsplitsc;

// DEFAULT counts in small letters too. An underscore in a folder's name doesn't cut the stem, as
// "obs_1/ev.fits" shows.
TEST(Names, BeginWithTheInputsOrTheUsersStem) {
    const struct {
        const char *source, *stemout, *stem;
    } cases[] = {
        {"/data/obs0000000001A06_cl.evt", "DEFAULT", "obs0000000001"},
        {"obs_1/ev.fits", "default", "ev.fits"},
        {"ev_cl.evt", "DEFAULT", "ev_cl.evt_cl."},
        {"/data/obs0000000001A06_cl.evt", "mine", "mine"},
    };
    for (const auto& [source, stemout, stem] : cases) EXPECT_EQ(stemFor(source, stemout), stem);
}

// The module is found in small letters as well, and an incomplete instrument name gives none.
TEST(Names, TellModuleCombinationAndMode) {
    EXPECT_EQ(eventFileName("obs0000000001", moduleOf("QZRA"), 23, false),
              "obs0000000001A06_chu23_N_cl.evt");
    EXPECT_EQ(eventFileName("x", moduleOf("qzrb"), 1, true), "xB06_chu1_S_cl.evt");
    EXPECT_FALSE(moduleOf("QZR"));
}
