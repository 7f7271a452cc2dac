/*
 * Tests a bank in private memory: defining keys, storing and cutting values, aliases, lookup, the
 * listing and the calls that take padded names. The fixture begins a bank of 1024 bytes and ends
 * it after the test, so no key passes from one test to the next. The helpers put and get expect
 * success themselves, and the messages of refused calls are compared through errorsOf.
 */
#include "bankfaces.h"
#include "brekton.h"

#include <climits>
#include <gmock/gmock.h>

#include "testing/captured.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class Bank : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(BnkIni(1024), 0); }
    void TearDown() override { BnkEnd(); }
};

void put(const char* key, const std::string& value) {
    // A failed ASSERT leaves only this helper; the test that called it goes on.
    ASSERT_EQ(BnkPut(key, static_cast<int>(value.size()), value.data()), 0);
}

/// The value that a reader with room for size bytes gets; used becomes its whole size.
std::string get(const char* key, int size, int& used) {
    // The dots show which bytes BnkGet has left alone.
    std::string value(size, '.');
    EXPECT_EQ(BnkGet(key, size, &used, value.data()), 0);
    return value;
}

TEST_F(Bank, KeepsWhatFitsTheKey) {
    BnkDef("PI", 8);
    int used = -1;
    // Reading a key that was never put succeeds, but leaves the buffer untouched and the size at
    // 0.
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(get("PI", 4, used), "...."); }),
                HasSubstr("BNKGET without BNKPUT: PI"));
    EXPECT_EQ(used, 0);

    // Twelve bytes meet a key of eight, so "twelve b" is kept. A reader with room for four gets
    // "twel", yet is told of all eight.
    EXPECT_THAT(errorsOf([] { put("PI", "twelve bytes"); }),
                HasSubstr("DATA Overflow in BNKPUT: PI\n"
                          "       define -> 8\n       now    -> 12\n"));
    EXPECT_EQ(get("PI", 4, used), "twel");
    EXPECT_EQ(used, 8);
    // The shorter value ends after three bytes; nothing of the longer one shows behind it.
    put("PI", "abc");
    EXPECT_EQ(get("PI", 5, used), "abc..");
}

TEST_F(Bank, RefusesWhatItCannotDefine) {
    const std::string longName = "a name of more than thirty-two characters";
    // Room is given out in steps of 16 bytes, so 500 takes 512 and leaves 512. A further 513 would
    // take 528, which gives the 1040 in the message.
    BnkDef(longName.substr(0, 32).c_str(), 500);
    const struct {
        const char* fault;
        std::string name;
        int size;
        const char* message;
    } cases[] = {
        {"the same first 32 characters", longName, 4, "double definition"},
        {"no size", "EMPTY", 0, "data size must be grater than 1: EMPTY"},
        {"more than is left", "LARGE", 513, "expand bufsize in BNKINI (now size = 1040)"},
        {"a size that overflows when it is rounded", "HUGE", INT_MAX, "expand bufsize"},
    };
    for (const auto& [fault, name, size, message] : cases) {
        EXPECT_THAT(errorsOf([&] { EXPECT_EQ(BnkDef(name.c_str(), size), -1) << fault; }),
                    HasSubstr(message));
        // A refused definition mustn't leave a half-made key behind.
        EXPECT_EQ(BnkNdf(), 1) << fault;
    }
    // Exactly what is left still fits, so the refusals have used up nothing.
    EXPECT_EQ(BnkDef("FITS", 512), 0);
}

TEST_F(Bank, TakesThirtyTwoCharactersOfALongName) {
    const std::string name(33, 'n');
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(BnkDef(name.c_str(), 4), 0); }),
                HasSubstr("keyword length exceed"));
    // The name was cut to 32 characters, and a lookup must match all of them: 31 aren't enough.
    EXPECT_EQ(BnkIsDef(name.substr(0, 32).c_str()), 0);
    EXPECT_EQ(BnkIsDef(name.substr(0, 31).c_str()), -1);
}

TEST_F(Bank, AliasesSharePartOfAValue) {
    BnkDef("POSITION", 8);
    // Starts count from 1, so Y covers bytes 5 to 8. Putting Y also raises the used size of
    // POSITION from 4 to 8.
    ASSERT_EQ(BnkEqv("Y", 4, "POSITION", 5), 0);
    put("POSITION", "1111");
    put("Y", "2222");
    int used = 0;
    EXPECT_EQ(get("POSITION", 8, used), "11112222");
    EXPECT_EQ(used, 8);
}

TEST_F(Bank, AliasesStayWithinTheirKey) {
    // Fills the 16 bytes before POSITION, so an alias that starts at -15 would land on this key's
    // first byte.
    BnkDef("BEFORE", 16);
    BnkDef("POSITION", 8);
    const struct {
        int size, start;
    } cases[] = {{5, 5}, {4, 0}, {4, -15}, {INT_MAX, 2}, {1, INT_MAX}, {0, 1}};
    // 5 bytes from 5 would end at byte 9 of 8, starts of 0 and -15 lie before the key, the two
    // with INT_MAX would overflow a sum of size and start, and the last has no size.
    for (const auto& [size, start] : cases)
        EXPECT_EQ(BnkEqv("ALIAS", size, "POSITION", start), -1) << size << " from " << start;
    EXPECT_EQ(BnkEqv("ALIAS", 4, "UNKNOWN", 1), -1);
    EXPECT_EQ(BnkIsDef("ALIAS"), -1);
}

TEST_F(Bank, FindsKeysByNameAndByCache) {
    for (const char* name : {"TIME", "PI", "ZHV:TIME", "DETX"}) BnkDef(name, 4);
    int index = 0, cache = 0, used = 0;
    EXPECT_EQ(BnkKey("PI", &index), 0);
    EXPECT_EQ(index, 1);
    EXPECT_EQ(BnkfPut("DETX", &cache, 4, "detx"), 0);
    // The cache holds the index plus one, here 3 + 1, so that 0 can mean that nothing has been
    // looked up yet.
    EXPECT_EQ(cache, 4);
    std::string value(4, '.');
    // With a filled cache the name isn't looked at, so even a wrong one finds DETX.
    EXPECT_EQ(BnkfGet("another name", &cache, 4, &used, value.data()), 0);
    EXPECT_EQ(value, "detx");
    // The beginning of a name doesn't match a longer key.
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(BnkKey("DET", &index), -1); }),
                HasSubstr("illegal keyword detected ---> DET"));
    EXPECT_EQ(index, -1);
}

TEST_F(Bank, HoldsFiveThousandKeys) {
    BnkEnd();
    // Each key of one byte takes 16, so there is room for one key more than the limit. The last
    // definition fails for the number of keys, not for want of space.
    BnkIni(16 * 5001);
    // 7919 and 5000 have no common factor, so each name from 0 to 4999 comes up once, but out of
    // order: 0, 2919, 838 and so on.
    for (int i = 0; i < 5000; ++i) ASSERT_EQ(BnkDef(std::to_string(i * 7919 % 5000).c_str(), 1), 0);
    EXPECT_THAT(errorsOf([] { EXPECT_EQ(BnkDef("one more", 1), -1); }),
                HasSubstr("too many definition in BNKdef: 5000"));
    int index = 0;
    EXPECT_EQ(BnkKey("4999", &index), 0);
    // An index is the place in the order of definition, so the same formula leads back to the
    // name.
    EXPECT_EQ(index * 7919 % 5000, 4999);
}

TEST_F(Bank, ListsKeysInTheirOrderOfDefinition) {
    BnkDef("TIME", 8);
    BnkDef("PI", 4);
    // An alias takes no room of its own: the 32 bytes used are 16 each for TIME and PI. Puts are
    // counted for the name they were made with.
    BnkEqv("ALIAS", 4, "PI", 1);
    put("PI", "1234");
    EXPECT_THAT(
        outputOf(BnkLst),
        HasSubstr(
            "    # of key    : 3/5000\n    buffer size : 1024\n    buffer used : 32\n" +
            std::string(78, '-') +
            "\nName                            Allocated     Used      #Put      #Get  Attrib\n" +
            std::string(78, '-') +
            "\nTIME                                    8        0         0         0  SINGLE\n"
            "PI                                      4        4         1         0  FAMILY\n"
            "ALIAS                                   4        0         0         0  FAMILY\n" +
            std::string(78, '-') + "\n"));
}

TEST_F(Bank, TakesPaddedNames) {
    const int size = 4, start = 1;
    EXPECT_EQ(bnkdef_("KEY   ", &size, 6), 0);
    EXPECT_EQ(BnkIsDef("KEY"), 0);
    // The lengths follow the other arguments, as Fortran passes them. Four characters of the first
    // name give "AL" and its padding; the "KEY" behind them must not be read.
    EXPECT_EQ(bnkeqv_("AL   KEY", &size, "KEY", &start, 4, 3), 0);
    EXPECT_EQ(bnkput_("AL", &size, "text", 2), 0);
    int used = 0, cache = 0;
    std::string value(4, '.');
    EXPECT_EQ(bnkfget_("KEY ", &cache, &size, &used, value.data(), 4), 0);
    EXPECT_EQ(value, "text");
}

// Uses no fixture, so there is no bank. Counting the keys then gives 0 rather than an error.
TEST(NoBank, IsAnError) {
    int cache = 0, used = 0;
    char value = 0;
    EXPECT_EQ(BnkDef("KEY", 1), -1);
    EXPECT_EQ(BnkfGet("KEY", &cache, 1, &used, &value), -1);
    EXPECT_EQ(BnkNdf(), 0);
}

}  // namespace
