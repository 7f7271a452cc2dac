#include "keywordcheck.h"

#include <gmock/gmock.h>

#include "libqorfits_1.0/openfile.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

TEST(RequireKeyword, NamesTheCallerThePlaceAndTheLegalValues) {
    const ScratchFolder folder;
    writeFits(folder / "events.fits", {FitsTable("EVENTS", {{"TIME", "1D"}}).key("DETNAM", "B")});
    const OpenFile events(folder / "events.fits", "EVENTS");
    EXPECT_EQ(requireKeyword(events, "DETNAM", {"A", "B"}, "input file"), "B");
    const struct {
        std::vector<std::string> legal;
        const char* message;
    } cases[] = {
        {{"A"}, "DETNAM keyword in input file should be A, not B"},
        {{"A", "C"}, "DETNAM keyword in input file should be A or C, not B"},
        {{"A", "C", "D"}, "DETNAM keyword in input file should be A, C, or D, not B"},
    };
    for (const auto& [legal, message] : cases)
        EXPECT_THAT([&] { requireKeyword(events, "DETNAM", legal, "input file"); },
                    testing::ThrowsMessage<std::runtime_error>(testing::AllOf(
                        testing::HasSubstr("TestBody"), testing::EndsWith(message))));
}
