/*
 * Drives record input and output through Fortran-style entry points and compares the statuses and
 * the bytes that reach the disk. The fixture keeps one file in a scratch folder and reaches it
 * through unit 7, with helpers that turn the pointer arguments into plain calls. Unit 7 lives in a
 * table outside the fixture, so a unit that a test leaves open is closed by the next successful
 * open. The last tests take a unit from the list instead, and check the texts printed for codes.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "kostrav.h"
#include "testing/captured.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;

namespace {

enum Mode { reading = 1, writing = 2, both = 3 };

struct Records : testing::Test {
    // The lengths of both strings follow the other arguments, as Fortran passes them.
    int open(int mode, const std::string& format, int blockSize, int recordLength = 0,
             int unit = 7) const {
        const std::string name = folder / "records";
        const int tape = 0;
        return fopen_(&mode, &unit, name.c_str(), &tape, format.c_str(), &blockSize, &recordLength,
                      static_cast<int>(name.size()), static_cast<int>(format.size()));
    }
    static int write(const std::string& record) {
        const int unit = 7, length = static_cast<int>(record.size());
        return fwrite_(record.c_str(), &unit, &length);
    }
    /// The next record, or its status.
    static std::string next() {
        const int unit = 7;
        // fread_ isn't told the room, so blocks that are read here must not exceed 100 bytes.
        char record[100];
        int length = 0;
        const int status = fread_(record, &unit, &length);
        return status ? std::to_string(status) : std::string(record, length);
    }
    static int close() {
        const int unit = 7;
        return fclose_(&unit);
    }
    std::string content() const { return readText(folder / "records"); }

    const ScratchFolder folder;
};

TEST_F(Records, OfVariableLengthFillBlocks) {
    ASSERT_EQ(open(writing, "vb", 100), 0);
    EXPECT_EQ(write("0123456789"), 0);
    EXPECT_EQ(write(std::string(20, 'x')), 0);
    EXPECT_EQ(close(), 0);
    // The block's length takes 4 bytes and the records 4 + 10 and 4 + 20, which makes 42 or 0x2a.
    // The first record's length, 0x0e, is 14 and so counts its own 4 bytes.
    EXPECT_EQ(content().size(), 42);
    EXPECT_EQ(content().substr(0, 8), std::string("\x2a\0\0\0\x0e\0\0\0", 8));

    ASSERT_EQ(open(writing, "V", 20), 0);
    // The record needs 4 + 4 + 13 = 21 bytes, one more than the block has. Its refusal leaves the
    // old file as it was, which the reads below rely on.
    EXPECT_EQ(write(std::string(13, 'x')), 1);
    EXPECT_EQ(close(), 0);

    ASSERT_EQ(open(reading, "VB", 100), 0);
    EXPECT_EQ(next(), "0123456789");
    EXPECT_EQ(next(), std::string(20, 'x'));
    EXPECT_EQ(next(), "10");
    EXPECT_EQ(close(), 0);
}

TEST_F(Records, OfFixedLengthFillBlocks) {
    ASSERT_EQ(open(writing, "FB", 8, 4), 0);
    for (const char* record : {"aaaa", "bbbb", "cccc"}) EXPECT_EQ(write(record), 0);
    // Two records fill a block of 8, which goes out when the third arrives. The third stays in
    // memory until the unit is closed.
    EXPECT_EQ(content(), "aaaabbbb");
    EXPECT_EQ(close(), 0);
    ASSERT_EQ(open(reading, "FB", 8, 4), 0);
    // Braces make the four calls run from left to right, and the outer parentheses keep their
    // commas from splitting the macro's arguments.
    EXPECT_THAT((std::vector{next(), next(), next(), next()}),
                ElementsAre("aaaa", "bbbb", "cccc", "1"));
}

/// A limit on the file's size stands for a full disk.
TEST_F(Records, WaitForRoomOnTheDisk) {
    ASSERT_EQ(open(writing, "FB", 8, 4), 0);
    // The signal would end the process by default. When it is ignored, the write fails with an
    // error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    ::getrlimit(RLIMIT_FSIZE, &usual);
    // The hard limit stays as it was, so that the soft one can be raised again.
    const rlimit small{5, usual.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &small);
    std::vector<int> found;
    // The first two records wait in memory. The third needs the block of 8 written where 5 bytes
    // fit, so it and its repeat get 9. With room again the same record is accepted, and the
    // content shows nothing lost or doubled.
    for (const char* record : {"aaaa", "bbbb", "cccc", "cccc"}) found.push_back(write(record));
    ::setrlimit(RLIMIT_FSIZE, &usual);
    found.push_back(write("cccc"));
    EXPECT_THAT(found, ElementsAre(0, 0, 9, 9, 0));
    EXPECT_EQ(close(), 0);
    EXPECT_EQ(content(), "aaaabbbbcccc");
}

TEST_F(Records, StartAnewAfterRewinding) {
    const int unit = 7;
    ASSERT_EQ(open(both, "FB", 8, 4), 0);
    write("aaaa");
    // Rewinding writes out the half-filled block, so the record is on disk without a close.
    EXPECT_EQ(rewind_(&unit), 0);
    EXPECT_EQ(content(), "aaaa");
    EXPECT_EQ(next(), "aaaa");
    EXPECT_EQ(rewind_(&unit), 0);
    EXPECT_EQ(next(), "aaaa");
    write("bbbb");
    // Opening unit 7 again closes its old file, which writes out the second record. Format U then
    // gives the 8 bytes as one record.
    EXPECT_EQ(open(reading, "U", 100), 0);
    EXPECT_EQ(next(), "aaaabbbb");
}

TEST_F(Records, WithBadLengthsAreRefused) {
    // Blocks have 8 bytes here and fixed records 4, so 6 bytes end within a record. A length
    // counts its own 4 bytes, so 3 is too small, and a record of 5 exceeds the 4 bytes that remain
    // after the block's length.
    const struct {
        const char* fault;
        std::string content, format;
        const char* status;
    } cases[] = {
        {"part of a record", "aaaabb", "FB", "2"},
        {"part of a block's length", "ab", "V", "1"},
        {"a block shorter than its length", std::string("\x03\0\0\0", 4), "V", "2"},
        {"a negative length", std::string("\xff\xff\0\0", 4), "V", "2"},
        {"a block longer than the buffer", std::string("\x09\0\0\0", 4), "V", "2"},
        {"a record shorter than its length", std::string("\x08\0\0\0\x03\0\0\0", 8), "V", "2"},
        {"a record that leaves its block", std::string("\x08\0\0\0\x05\0\0\0", 8), "V", "2"},
    };
    for (const auto& [fault, bytes, format, status] : cases) {
        writeText(folder / "records", bytes);
        ASSERT_EQ(open(reading, format, 8, 4), 0) << fault;
        EXPECT_EQ(next(), status) << fault;
    }
}

TEST_F(Records, NeedUsableSettings) {
    // Blocked fixed records must divide the block, which neither 0 nor 3 does for 8.
    const struct {
        std::string format;
        int blockSize, recordLength, unit, status;
    } cases[] = {{"F", 32761, 1, 7, 6}, {"FB", 8, 0, 7, 6}, {"FB", 8, 3, 7, 6}, {"V", 3, 1, 7, 6},
                 {"4", 8, 1, 7, 7},     {" ", 8, 1, 7, 7},  {"F", 8, 1, 151, 3}};
    for (const auto& [format, blockSize, recordLength, unit, status] : cases)
        EXPECT_EQ(open(writing, format, blockSize, recordLength, unit), status)
            << format << ", " << blockSize;
    ASSERT_EQ(open(writing, "F", 4), 0);
    // Reading a unit that is open for writing gives the same status as using a closed one.
    EXPECT_EQ(next(), "12");
    EXPECT_EQ(close(), 0);
    EXPECT_EQ(close(), 12);
}

TEST_F(Records, HaveUnitsFromAList) {
    writeText(folder / "records", "abcdef");
    const std::string name = folder / "records";
    const int tape = 0, blockSize = 6, recordLength = 6, room = 4;
    int mode = reading, unit = 0, status = 0, length = 0;
    char record[4];
    ftio_open_(&mode, name.c_str(), &tape, "F", &blockSize, &recordLength, &unit, &status,
               static_cast<int>(name.size()), 1);
    EXPECT_EQ(unit, 1);
    EXPECT_EQ(status, 0);
    // Four of the six bytes fit, and status 1 tells that the record was cut.
    ftio_read_(&unit, &room, record, &length, &status);
    EXPECT_EQ(std::string(record, length), "abcd");
    EXPECT_EQ(status, 1);
    ftio_close_(&unit, &status);
    EXPECT_EQ(status, 0);
    ftio_read_(&unit, &room, record, &length, &status);
    EXPECT_EQ(status, 12);
}

TEST(Messages, ComeFromCodes) {
    const struct {
        int code;
        const char* text;
    } cases[] = {{-1, "FTN - End of File\n"},
                 {105, " FTN - sequential io not allowed\n"},
                 {99, "FTN Error -   99\n"}};
    for (const auto& [code, text] : cases) EXPECT_EQ(errorsOf([&] { ftn_errmsg_(&code); }), text);
    const int status = 10;
    EXPECT_EQ(errorsOf([&] { ftio_errmsg_(&status); }), "  FTIO End Of File\n");
    // The function called last leaves its name here, followed by a blank.
    EXPECT_EQ(std::string(id_, 13), "ftio_errmsg_ ");
}

}  // namespace
