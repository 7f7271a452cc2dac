/*
 * Tests the general helpers for numbers, settings, file names, reference data, random numbers and
 * comparing doubles. Some of what they rest on outlives a call: the buffer setting, two
 * environment variables and a random generator for each thread. The random and reference data
 * tests therefore put that state where they need it first, and the tests that write files do so in
 * a ScratchFolder.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <set>
#include <thread>

#include "qorfile.h"
#include "qorgen.h"
#include "qorrandom.h"
#include "qortest.h"
#include "testing/commalocale.h"
#include "testing/scratchfolder.h"

namespace {

TEST(IsNumber, WantsTheWholeText) {
    const CommaLocale callersLocale;
    for (const char* text : {" 12", "-1.5e3", "0x1F", "inf"})
        EXPECT_TRUE(qorgen::isNumber(text)) << text;
    for (const char* text : {"12 ", "", " ", "1,5", "QUIRN"})
        EXPECT_FALSE(qorgen::isNumber(text)) << text;
}

TEST(Settings, StoreAnyNegativeBufferAsAutomatic) {
    EXPECT_EQ(qorgen::getBuffer(), -1);
    // The last pair leaves -1 stored again, which the check above needs if the test is run twice
    // in one process.
    for (const auto& [set, stored] : {std::pair{100, 100}, {0, 0}, {-7, -1}}) {
        qorgen::setBuffer(set);
        EXPECT_EQ(qorgen::getBuffer(), stored);
    }
}

TEST(Bang, MarksAFileToOverwrite) {
    EXPECT_EQ(qorgen::stripBang("!!a"), "!a");
    EXPECT_EQ(qorgen::addBang("!a", true), "!a");
    EXPECT_EQ(qorgen::addBang("a", true), "!a");
    EXPECT_EQ(qorgen::addBang("!a", false), "a");
    EXPECT_TRUE(qorgen::isFileClobbered("!a", false));
    EXPECT_TRUE(qorgen::isFileClobbered("a", true));
    EXPECT_FALSE(qorgen::isFileClobbered("", false));
}

TEST(Files, AreKnownByWhatTheyAre) {
    const ScratchFolder folder;
    writeText(folder / "file", "");
    writeText(folder / "other", "");
    std::filesystem::create_symlink(folder / "file", folder / "link");
    std::filesystem::create_symlink(folder / "nothing", folder / "broken");

    EXPECT_TRUE(qorgen::fileExists("!" + folder / "file"));
    // The name is taken by the link even though its target is missing. With no file behind it
    // there is nothing to compare, so further down the broken link isn't equivalent even to
    // itself.
    EXPECT_TRUE(qorgen::fileExists(folder / "broken"));
    EXPECT_FALSE(qorgen::fileExists(folder / "nothing"));

    EXPECT_TRUE(qorgen::filePathsEquivalent("!" + folder / "file", folder / "link"));
    EXPECT_FALSE(qorgen::filePathsEquivalent(folder / "file", folder / "other"));
    EXPECT_FALSE(qorgen::filePathsEquivalent(folder / "broken", folder / "broken"));

    EXPECT_TRUE(qorgen::filePathSymbolic(folder / "link", true));
    EXPECT_FALSE(qorgen::filePathSymbolic(folder / "file", true));
    EXPECT_FALSE(qorgen::filePathSymbolic("nothing", false));
    EXPECT_THAT([] { qorgen::filePathSymbolic("!nothing", true); },
                testing::ThrowsMessage<std::runtime_error>(
                    "qorgen::filePathSymbolic() -> cannot stat file (does it exist?): !nothing"));
}

TEST(Files, OnTwoDevicesAreNotTheSame) {
    // Both are inode 1 of their own file system.
    EXPECT_FALSE(qorgen::filePathsEquivalent("/proc", "/sys"));
}

TEST(RefData, IsLookedForInBothFolders) {
    const ScratchFolder folder;
    std::filesystem::create_directories(folder / "data/refdata");
    std::filesystem::create_directories(folder / "root/refdata");
    writeText(folder / "root/refdata/leapsec.fits", "");
    // A value from the caller's environment could otherwise decide the first lookup.
    unsetenv("ZEMP_DATA");
    setenv("ZOVTAQ", (folder / "root").c_str(), 1);
    EXPECT_EQ(qorgen::getRefDataPath("RefData", "leapsec.fits"),
              folder / "root/refdata/leapsec.fits");
    // The folder in ZEMP_DATA comes first, but it doesn't hold the file yet, so the search goes on
    // to ZOVTAQ. Once the file is written there, it wins.
    setenv("ZEMP_DATA", (folder / "data").c_str(), 1);
    EXPECT_EQ(qorgen::getRefDataPath("RefData", "leapsec.fits"),
              folder / "root/refdata/leapsec.fits");
    writeText(folder / "data/refdata/leapsec.fits", "");
    EXPECT_EQ(qorgen::getRefDataPath("REFDATA", "leapsec.fits"),
              folder / "data/refdata/leapsec.fits");
    EXPECT_EQ(qorgen::getRefDataPath("own.fits", "leapsec.fits"), "own.fits");
    EXPECT_EQ(qorgen::getRefDataPath("REFDATA", "missing.fits"), "REFDATA");
}

TEST(Random, RepeatsWithItsSeed) {
    qorgen::freeRandom();
    EXPECT_THROW(qorgen::getRandom(), std::logic_error);
    const auto draws = [](unsigned long seed) {
        qorgen::seedRandom(seed);
        return std::vector{qorgen::getRandom(), qorgen::getRandom()};
    };
    EXPECT_EQ(draws(7), draws(7));
    EXPECT_NE(draws(7), draws(8));
    qorgen::freeRandom();
    qorgen::freeRandom();
}

TEST(Random, ThreadsAndRunsDrawNumbersOfTheirOwn) {
    qorgen::seedRandom(7);
    std::set<double> drawn;
    // The generator belongs to a thread, so the seed set above doesn't count in here. Seed 0 must
    // give a new sequence at each call, even for a thousand calls in quick succession.
    std::thread([&drawn] {
        EXPECT_THROW(qorgen::getRandom(), std::logic_error);
        for (int i = 0; i < 1000; ++i) {
            qorgen::seedRandom(0);
            drawn.insert(qorgen::getRandom());
        }
    }).join();
    EXPECT_EQ(drawn.size(), 1000);
    const double first = qorgen::getRandom();
    qorgen::seedRandom(7);
    EXPECT_EQ(qorgen::getRandom(), first) << "another thread changed the sequence";
}

TEST(Random, CoversAWholeRange) {
    qorgen::seedRandom(1);
    std::vector<int> counts(4);
    // Values -1 to 2 become indexes 0 to 3, and at() throws for one outside. Each count should be
    // near 1000; its standard deviation is about 27, so the bounds leave more than five of them.
    for (int i = 0; i < 4000; ++i) ++counts.at(qorgen::getRandomInt(-1, 2) + 1);
    EXPECT_THAT(counts, testing::Each(testing::AllOf(testing::Gt(850), testing::Lt(1150))));
    EXPECT_THROW(qorgen::getRandomInt(5, 4), std::logic_error);

    qorgen::seedRandom(1);
    const double next = qorgen::getRandom();
    qorgen::seedRandom(1);
    EXPECT_EQ(qorgen::getRandomInt(4, 4), 4);
    EXPECT_EQ(qorgen::getRandom(), next) << "a single choice takes no random number";
}

TEST(IsEqual, ComparesRelativeToTheMean) {
    const double infinity = INFINITY, large = 1.5e308;
    // 1001 differs from 1000 by 1 over a mean of 1000.5, just under 0.001. 1 and -1 have mean 0,
    // which no tolerance can make up for. The difference of equal infinities is NaN, so
    // subtracting can't show them equal, and the sum of the last pair overflows, which would make
    // a plain mean infinite and the relative difference 0.
    const struct {
        double a, b, tolerance;
        bool equal;
    } cases[] = {
        {0, 1e-9, 1e-8, true},
        {1000, 1001, 1e-3, true},
        {1000, 1002, 1e-3, false},
        {1, -1, 10, false},
        {infinity, infinity, 0, true},
        {infinity, 1, 1e9, false},
        {infinity, -infinity, 9, false},
        {NAN, NAN, 9, false},
        {NAN, 0, 9, false},
        {large, large * 0.9, 1e-3, false},
    };
    for (const auto& [a, b, tolerance, equal] : cases) {
        EXPECT_EQ(qorgen::isEqual(a, b, tolerance), equal) << a << " and " << b;
        EXPECT_EQ(qorgen::isEqual(b, a, tolerance), equal) << b << " and " << a;
    }
}

}  // namespace
