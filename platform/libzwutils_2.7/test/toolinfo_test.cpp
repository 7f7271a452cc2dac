/*
 * Sets the tool's name, version and history setting and reads them back, through the C calls and
 * through those that take a length. The values outlast a test, so each test sets what it checks.
 */
#include <gmock/gmock.h>

#include "zwutils.h"

using testing::StrEq;

TEST(ToolInfo, KeepsNameAndVersion) {
    char path[] = "/opt/bin/vendask", name[ZW_MAXNAME], version[ZW_MAXNAME], both[ZW_MAXNAME];
    set_toolname(zwbasename(path));
    set_toolversion("");
    get_toolnamev(both);
    EXPECT_THAT(both, StrEq("vendask"));

    set_toolversion("1.2");
    get_toolname(name);
    get_toolversion(version);
    get_toolnamev(both);
    EXPECT_THAT(name, StrEq("vendask"));
    EXPECT_THAT(version, StrEq("1.2"));
    EXPECT_THAT(both, StrEq("vendask_1.2"));

    // The length 6 ends the name before " and more"; the version's padding is dropped.
    zwnameset_("zhvqlp and more", 6);
    zwverset_("3.0  ", 5);
    get_toolnamev(both);
    EXPECT_THAT(both, StrEq("zhvqlp_3.0"));
}

TEST(ToolInfo, CutsWhatACallerHasNoRoomFor) {
    char name[ZW_MAXNAME];
    set_toolname(std::string(500, 'x').c_str());
    get_toolname(name);
    EXPECT_EQ(std::string(name), std::string(ZW_MAXNAME - 1, 'x'));
    // The name alone fills the buffer, so the result is the same whether or not a version is set.
    get_toolnamev(name);
    EXPECT_EQ(std::string(name), std::string(ZW_MAXNAME - 1, 'x'));
}

TEST(ToolInfo, TakesAMissingHistoryParameterAsOff) {
    int on = 5;
    // Switched on first, so that the 0 below can only come from the -1.
    set_history(1);
    get_history(&on);
    EXPECT_EQ(on, 1);
    set_history(-1);
    get_history(&on);
    EXPECT_EQ(on, 0);
}
