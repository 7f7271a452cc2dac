#include "qorapp.h"

#include <gmock/gmock.h>

#include <array>
#include <cstdlib>

#include "testing/scratchfolder.h"
#include "zwutils.h"

namespace {

TEST(StartUp, KnowsNameAndVersionOfTheTool) {
    const ScratchFolder folder;
    writeText(folder / "tool.par", "logfile,s,h,\"NONE\",,,\"\"\nchatter,i,h,0,0,3,\"\"\n");
    setenv("PFILES", folder.path().c_str(), 1);
    const struct {
        const char *program, *tag, *version;
    } cases[] = {
        {"tool", "$Name: v3_2 $", "v3_2 "},
        {"/opt/bin/tool", "$Name$", ""},
        {"tool", "$Name:  $", " "},
        {"tool", "release 3", "release 3"},
        {"tool", "", ""},
    };
    for (const auto& [program, tag, version] : cases) {
        std::string name = program;
        std::array<char*, 2> arguments{name.data(), nullptr};
        ASSERT_EQ(qorapp::startUp(1, arguments.data(), tag), 0);
        std::array<char, ZW_MAXNAME> text{};
        get_toolname(text.data());
        EXPECT_STREQ(text.data(), "tool") << program;
        get_toolversion(text.data());
        EXPECT_STREQ(text.data(), version) << tag;
        EXPECT_EQ(qorapp::shutDown(), 0);
    }
}

TEST(Parameters, TellThatNobodyAnswered) {
    const ScratchFolder folder;
    writeText(folder / "tool.par",
              "infile,s,q,\"\",,,\"Event file\"\nlogfile,s,h,\"NONE\",,,\"\"\n");
    setenv("PFILES", folder.path().c_str(), 1);
    unsetenv("ZOVTAQNOQUERY");
    ASSERT_TRUE(std::freopen("/dev/null", "r", stdin));
    std::string name = "tool";
    std::array<char*, 2> arguments{name.data(), nullptr};
    ASSERT_EQ(qorapp::startUp(1, arguments.data(), ""), 0);
    EXPECT_THAT([] { qorapp::getParString("infile"); },
                testing::ThrowsMessage<std::runtime_error>(
                    "qorapp::getParString() -> problem getting parameter: infile (VUQ status: 42): "
                    "no answer for the parameter infile; it can be given as infile=value"));
    EXPECT_EQ(qorapp::shutDown(), 0);
}

TEST(Status, KeepsTheFirstFailure) {
    EXPECT_EQ(qorapp::setStatus(0), 0);
    EXPECT_EQ(qorapp::setStatus(5), 5);
    EXPECT_EQ(qorapp::setStatus(7), 5);
    qorapp::resetStatus();
    EXPECT_EQ(qorapp::getStatus(), 0);
}

}  // namespace
