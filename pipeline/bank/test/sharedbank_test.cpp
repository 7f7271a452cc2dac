/*
 * Tests banks in files, most of them with a second process made by fork. They check that values
 * pass between processes and from file to file, that a failed creation loses nothing, and that
 * files which hold no bank are neither replaced nor opened. The tests of damaged files change
 * single numbers in a copy of a sound bank, so they depend on its layout in memory.
 */
#include <sys/wait.h>
#include <unistd.h>

#include <cstdint>
#include <filesystem>
#include <gmock/gmock.h>

#include "brekton.h"
#include "testing/captured.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

namespace {

class SharedBank : public testing::Test {
protected:
    // Runs before the members are destroyed, so the bank ends while the folder object still
    // exists.
    void TearDown() override { BnkEnd(); }
    const ScratchFolder folder;
    const std::string file = folder / "bank";
};

int valueOf(const char* key) {
    int value = 0, used = 0;
    EXPECT_EQ(BnkGet(key, sizeof value, &used, &value), 0) << key;
    return value;
}

void define(const char* key, int value) {
    EXPECT_EQ(BnkDef(key, sizeof value), 0);
    EXPECT_EQ(BnkPut(key, sizeof value, &value), 0);
}

/// Runs the work in another process; true when it returned true.
template <typename Work>
bool elsewhere(Work work) {
    const pid_t child = fork();
    // The child has its own copy of the test's state, so its failed expectations don't count here;
    // only the returned value does. _exit also spares it the parent's remaining tests and
    // destructors.
    if (child == 0) _exit(work() ? 0 : 1);
    int status = -1;
    waitpid(child, &status, 0);
    // Zero means a normal exit with code 0; a child killed by a signal gives another status.
    return status == 0;
}

TEST_F(SharedBank, IsSeenByAnotherProcess) {
    BnkIni(64);
    define("BEFORE", 7);
    // BEFORE moves from private memory into the file, while AFTER is defined there directly.
    ASSERT_EQ(BnkShmCreate(100, file.c_str()), 0);
    define("AFTER", 8);
    EXPECT_TRUE(elsewhere([&] {
        if (BnkShmOpen(file.c_str()) != 0 || valueOf("BEFORE") != 7 || valueOf("AFTER") != 8)
            return false;
        define("ANSWER", 9);
        // The child opened the file but didn't create it, so closing leaves it in place for the
        // parent.
        return BnkShmClose() == 0;
    }));
    EXPECT_EQ(valueOf("ANSWER"), 9);
    EXPECT_EQ(BnkEnd(), 0);
    EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(SharedBank, MovesFromFileToFile) {
    ASSERT_EQ(BnkShmCreate(64, file.c_str()), 0);
    define("KEY", 7);
    // The new bank is smaller than the old one, but the 16 bytes in use fit.
    ASSERT_EQ(BnkShmCreate(32, (folder / "second").c_str()), 0);
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(valueOf("KEY"), 7);
}

TEST_F(SharedBank, KeepsTheBankWhereTheFileCannotBeMade) {
    BnkIni(64);
    define("KEY", 7);
    define("OTHER", 8);
    // Two keys of four bytes take 16 each, so 31 is one byte too few for them.
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(BnkShmCreate(31, file.c_str()), -1); }),
                HasSubstr("too small buffer_size (31)"));
    EXPECT_FALSE(std::filesystem::exists(file));
    // The folder "none" doesn't exist, so no file can be made; the private bank stays in use.
    EXPECT_EQ(BnkShmCreate(64, (folder / "none/bank").c_str()), -1);
    EXPECT_EQ(valueOf("KEY"), 7);
}

TEST_F(SharedBank, ReplacesOnlyFilesThatHoldABank) {
    const std::string mine = folder / "mine", link = folder / "link";
    writeText(mine, "my notes");
    std::filesystem::create_symlink(mine, link);
    // The link is refused itself, though it leads to a regular file, and the folder is refused
    // like the text.
    for (const std::string& path : {mine, link, folder.path()}) {
        EXPECT_THAT(errorsOf([&] { EXPECT_EQ(BnkShmCreate(64, path.c_str()), -1); }),
                    HasSubstr(path + " holds no bank"));
    }
    EXPECT_EQ(readText(mine), "my notes");

    for (const std::size_t length : {0, 500}) {
        writeText(file, std::string(length, '\0'));
        EXPECT_EQ(BnkShmCreate(64, file.c_str()), 0) << length << " zeros";
        EXPECT_EQ(BnkShmClose(), 0);
    }
    // A process that was killed leaves its bank.
    EXPECT_TRUE(elsewhere([&] { return BnkShmCreate(64, file.c_str()) == 0; }));
    // The child ended without closing its bank, so the file is still there. It holds a sound bank
    // and may be replaced.
    ASSERT_EQ(BnkShmCreate(64, file.c_str()), 0);
    define("KEY", 7);
    // The child puts a new file at the path, while this process keeps the old one mapped and still
    // finds its value.
    EXPECT_TRUE(elsewhere([&] { return BnkShmCreate(64, file.c_str()) == 0; }));
    EXPECT_EQ(valueOf("KEY"), 7);
    // The path now names another inode, so closing must leave that file alone.
    EXPECT_EQ(BnkShmClose(), 0);
    EXPECT_TRUE(std::filesystem::exists(file)) << "another process's by now";
}

TEST_F(SharedBank, RefusesFilesThatHoldNoBank) {
    BnkIni(64);
    define("KEY", 7);
    ASSERT_EQ(BnkShmCreate(64, file.c_str()), 0);
    // Read before the first failed open, which ends this bank and removes its file.
    const std::string sound = readText(file);
    // Before the first record come 16 bytes of numbers and 5000 indices of 4 bytes: 16 + 20000.
    // Within a record, 32 bytes of name precede its size, used size and slot.
    const std::size_t record = 20016;
    // The sound bank has one key of 4 bytes, 16 bytes used and 64 in all. So index 1 and a used
    // size of 5 are just too large, 80 is more than 64, and a slot at 13 would end at 17.
    const struct {
        const char* fault;
        std::size_t place;
        std::int32_t value;
    } cases[] = {
        {"another capacity", 0, 6000},
        {"more keys than fit", 4, 5001},
        {"a negative count", 4, -1},
        {"more data than the file has", 8, 1 << 20},
        {"more used than there is", 12, 80},
        {"an index beyond the keys", 16, 1},
        {"a used size beyond the key's", record + 36, 5},
        {"a slot beyond the data", record + 40, 13},
        {"a slot before the data", record + 40, -16},
        {"a key without size", record + 32, 0},
    };
    const std::string broken = folder / "broken";
    for (const auto& [fault, place, value] : cases) {
        std::string bytes = sound;
        bytes.replace(place, 4, reinterpret_cast<const char*>(&value), 4);
        writeText(broken, bytes);
        EXPECT_THAT(errorsOf([&] { EXPECT_EQ(BnkShmOpen(broken.c_str()), -1) << fault; }),
                    HasSubstr("holds no bank"))
            << fault;
        EXPECT_EQ(BnkNdf(), 0);
    }
    for (const std::size_t length : {0, 100, 380016}) {
        writeText(broken, sound.substr(0, length));
        EXPECT_EQ(BnkShmOpen(broken.c_str()), -1) << length << " bytes";
    }
    // The unchanged copy opens, so the refusals above are due to the changes and not to copying.
    writeText(broken, sound);
    EXPECT_EQ(BnkShmOpen(broken.c_str()), 0);
}

}  // namespace
