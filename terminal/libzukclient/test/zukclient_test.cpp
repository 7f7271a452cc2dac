/*
 * Runs the commands in a real Tcl interpreter and checks the stored arrays, the results and the
 * error texts. The fixture supplies what Zukclient_Init looks for, and each test then works
 * through scripts and the table's C functions.
 */
#include "zukclient.h"

#include <gmock/gmock.h>

#include "testing/scratchfolder.h"

using testing::StartsWith;

namespace {

/// An interpreter with the package; the widget's messaging does nothing.
class Client : public testing::Test {
protected:
    Client() {
        // The stub and the folder must be there before Zukclient_Init, which reads ZUK_LIBRARY and
        // calls zukXPA::init.
        Tcl_Eval(tcl, "namespace eval zukXPA {}; proc zukXPA::init {} {}");
        Tcl_SetVar2(tcl, "env", "ZUK_LIBRARY", folder.path().c_str(), TCL_GLOBAL_ONLY);
        EXPECT_EQ(Zukclient_Init(tcl), TCL_OK) << Tcl_GetStringResult(tcl);
    }
    ~Client() override { Tcl_DeleteInterp(tcl); }

    // Gives back the result or the error message alike, as the completion code is dropped.
    std::string run(const std::string& script) const {
        Tcl_Eval(tcl, script.c_str());
        return Tcl_GetStringResult(tcl);
    }
    static void destroy(const char* name) {
        int status = 0;
        ZukDestroyData(name, &status);
        EXPECT_EQ(status, 0) << name;
    }

    const ScratchFolder folder;
    Tcl_Interp* const tcl = Tcl_CreateInterp();
};

}  // namespace

TEST_F(Client, MakesDataFromLists) {
    EXPECT_THAT(run("zukCreateDataFromList rates {1 2.5 4}"), StartsWith("0x"));
    const ZUKData* rates = ZukFindData("rates");
    ASSERT_TRUE(rates);
    EXPECT_EQ(rates->type, 4);
    EXPECT_EQ(rates->length, 3);
    EXPECT_EQ(static_cast<const double*>(rates->data)[1], 2.5);
    // The inner braces keep "the other" one element, and the flag stores the texts as type 5
    // without parsing them.
    run("zukCreateDataFromList names {one {the other}} yes");
    const ZUKData* names = ZukFindData("names");
    ASSERT_TRUE(names);
    EXPECT_EQ(names->type, 5);
    EXPECT_STREQ(static_cast<char**>(names->data)[1], "the other");
    destroy("rates");
    destroy("names");
    // The entry is gone after the first call, so a second one must report an error.
    int status = 0;
    ZukDestroyData("names", &status);
    EXPECT_EQ(status, 1);
    EXPECT_STREQ(Tcl_GetStringResult(tcl), "Can't find ZUKData Object names to destroy");
}

TEST_F(Client, ReadsChannelsByteForByte) {
    // Line ends, the end mark of other systems and what is no valid UTF-8, and one byte too many.
    const std::string bytes = std::string("\r\n\x1a\xff\x00\x01\r\r", 8);
    std::string all;
    // 256 times 8 bytes are 2048, two full pieces of the reading loop, so the "x" arrives in a
    // third.
    for (int i = 0; i < 256; ++i) all += bytes;
    writeText(folder / "data", all + "x");
    // The file is opened with Tcl's usual text settings, which the command itself has to switch
    // off.
    EXPECT_EQ(run("set f [open " + (folder / "data") + "]; zukCreateDataFromChannel $f all 2 1"),
              "");
    const ZUKData* data = ZukFindData("all");
    ASSERT_TRUE(data);
    // 2049 bytes in elements of 4 make 512, and the odd byte is dropped.
    EXPECT_EQ(data->length, 512);
    EXPECT_EQ(std::string(static_cast<char*>(data->data), all.size()), all);
    // Order 0 reverses each group of four, so 0d 0a 1a ff becomes ff 1a 0a 0d.
    run("seek $f 0; zukCreateDataFromChannel $f turned 2 0; close $f");
    EXPECT_EQ(std::string(static_cast<char*>(ZukFindData("turned")->data), 4), "\xff\x1a\n\r");
    destroy("all");
    destroy("turned");
}

TEST_F(Client, CopiesMemory) {
    const double values[] = {1, 2, 3, 4, 5, 6};
    char address[32];
    std::snprintf(address, sizeof address, "%p", static_cast<const void*>(values));
    const std::string at = address;
    // Two by three elements of 8 bytes make 48.
    EXPECT_EQ(run("string length [zukCreateStrFromPtr " + at + " 4 {2 3}]"), "48");
    EXPECT_EQ(run("zukCreateDataFromPtr {" + at + " 4 {2 3}} copy 1"), "");
    EXPECT_EQ(static_cast<double*>(ZukFindData("copy")->data)[5], 6);
    destroy("copy");
}

TEST_F(Client, RefusesWhatItCannotMake) {
    const struct {
        const char *script, *message;
    } cases[] = {
        {"zukCreateDataFromList a",
         "usage: zukCreateDataFromList data_name list_o_data ?stringflag?"},
        {"zukCreateDataFromList a \"\\{\"", "Couldn't split input data list"},
        {"zukCreateDataFromList a {1 x}", "\"x\" is no number"},
        {"zukCreateDataFromChannel none a 2 1", "Unable to find channel none"},
        {"zukCreateDataFromChannel stdin a 5 1", "Unsupported bitpix value"},
        {"zukCreateDataFromPtr {0x10 4} a 1", "Bad dataList parameter: address dataType naxes"},
        {"zukCreateStrFromPtr nowhere 4 2", "Couldn't parse data address into an integer"},
        {"zukCreateStrFromPtr 0x10 4 {2 -3}", "Bad naxes parameter"},
    };
    // The address 0x10 is never read and stdin never waited for, since each of these scripts fails
    // while its words are checked.
    for (const auto& [script, message] : cases) EXPECT_EQ(run(script), message);
    // Type 9 is neither a bit count nor within -7 to 7.
    int value = 7, type = 9, status = 0;
    const int one = 1;
    ZukCreateData("a", &value, &type, &one, &one, &status);
    EXPECT_EQ(status, 1);
    EXPECT_FALSE(ZukFindData("a"));
    // This type is valid, so the object is made; only the lookup refuses its name.
    type = -32;
    ZukCreateData("a NULL", &value, &type, &one, &one, &status);
    EXPECT_FALSE(ZukFindData("a NULL"));
}
