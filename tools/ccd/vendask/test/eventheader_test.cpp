/*
 * Tests how integer lists in header values are parsed, and how readKeywords() lets the parameters
 * choose thresholds and the null of the start column. The second test writes a small event file
 * and reads it several times with different parameters.
 */
#include "eventheader.h"

#include <cmath>
#include <gmock/gmock.h>

#include "libqorfits_1.0/openfile.h"
#include "testdata/ccdevents.h"
#include "testing/scratchfolder.h"

using namespace vendasklib;
using testing::Each;
using testing::ElementsAre;

// A short list is filled up with its last number, a long one cut off, and text without a number
// gives 0.
TEST(ParseIntegerList, ReadsWhatHeadersHold) {
    const struct {
        const char* text;
        std::vector<int> values;
    } cases[] = {
        {"(0,1,-2,30)", {0, 1, -2, 30}},
        {" ( 5, 6 ,7x,y) \n", {5, 6, 7, 0}},
        {"(10,20)", {10, 20, 20, 20}},
        {"1,2,3,4,5,6", {1, 2, 3, 4}},
        {"", {0, 0, 0, 0}},
        {"()", {0, 0, 0, 0}},
    };
    for (const auto& [text, values] : cases) {
        // Starts from 99 so that an element left unwritten would show.
        std::vector<int> found(4, 99);
        parseIntegerList(text, 4, found.data());
        EXPECT_EQ(found, values) << text;
    }
}

TEST(ReadKeywords, FollowsTheParameters) {
    const ScratchFolder folder;
    FitsTable events = ccdEvents({});
    // CCD_ID is the 13th column.
    events.key("EVENTTHR", "(1,2,3,4,5,6,7,8)").key("TLMAX13", 200);
    writeFits(folder / "events.fits", {events});
    const qorfits::OpenFile file(folder / "events.fits", "EVENTS");

    Params par;
    par.evtthre = "default";
    par.startcol = "PHAS";
    Keywords keywords = readKeywords(file, par);
    EXPECT_THAT(keywords.m_eventThresholds, ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
    EXPECT_EQ(keywords.m_nullStartcol, -32768);
    EXPECT_EQ(keywords.m_maxCcdid, 3);  // there are no more, whatever the column allows

    // A number replaces the header's list for all eight segments.
    par.evtthre = "25";
    par.startcol = "PHA";
    keywords = readKeywords(file, par);
    EXPECT_THAT(keywords.m_eventThresholds, Each(25));
    EXPECT_EQ(keywords.m_nullStartcol, 4096);

    par.startcol = "PHAS_CTICORR";
    // A real column has NaN as its null, which equals nothing, itself included.
    EXPECT_TRUE(std::isnan(readKeywords(file, par).m_nullStartcol));
}
