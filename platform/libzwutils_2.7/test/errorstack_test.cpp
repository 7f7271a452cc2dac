/*
 * Tests the error stack, which the whole process shares. ZWerror_throw records a status and hands
 * it back, ZWerror_get tells the latest one, and ZWerror_dump prints them all and empties the
 * stack. The second test asks ZWerror_get_info whose a status is.
 */
#include <cstdlib>
#include <gmock/gmock.h>

#include "zwutils.h"

using testing::StrEq;

namespace {
std::string dump() {
    char* text = nullptr;
    std::size_t size = 0;
    FILE* stream = open_memstream(&text, &size);
    ZWerror_dump(stream);
    // open_memstream sets text and size for good when the stream is closed, so this comes before
    // reading them. The buffer is the caller's to free.
    std::fclose(stream);
    const std::string result = text;
    std::free(text);
    return result;
}
}  // namespace

TEST(ErrorStack, ReportsAllErrorsOnce) {
    EXPECT_EQ(ZWerror_throw("can't open a.fits", "reader.cpp", 12, 104), 104);
    EXPECT_EQ(ZWerror_init(0), 0);  // what start-up met before this must not be lost
    EXPECT_EQ(ZWerror_throw(nullptr, nullptr, 0, 5), 5);
    // A status of 0 isn't recorded even with a message, so 5 remains the latest.
    EXPECT_EQ(ZWerror_throw("all is well", nullptr, 0, 0), 0);
    EXPECT_EQ(ZWerror_get(), 5);
    EXPECT_EQ(dump(), "Error 104: can't open a.fits (reader.cpp:12)\nError 5\n");
    EXPECT_EQ(ZWerror_get(), 0);
    EXPECT_EQ(dump(), "");
}

TEST(ErrorStack, KnowsWhoseAStatusIs) {
    const struct {
        int status, known;
        const char *name, *code, *message;
    } cases[] = {
        {104, 1, "CFITSIO", "104", "could not open the named file"},
        {-3005, 1, "parameter", "-3005", ""},
        {5, 0, "", "", ""},
        {9999, 0, "", "", ""},
    };
    for (const auto& expected : cases) {
        // Neither 0 nor 1, so that an answer left unset is noticed.
        int known = -1;
        char name[ZW_MAXNAME], code[ZW_MAXNAME], message[ZW_MAXNAME];
        ZWerror_get_info(expected.status, &known, name, code, message);
        EXPECT_EQ(known, expected.known) << expected.status;
        EXPECT_THAT(name, StrEq(expected.name)) << expected.status;
        EXPECT_THAT(code, StrEq(expected.code)) << expected.status;
        EXPECT_THAT(message, StrEq(expected.message)) << expected.status;
    }
}
