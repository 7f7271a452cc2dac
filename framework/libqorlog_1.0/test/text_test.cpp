/*
 * Pins down how function signatures and paths are shortened for messages. The first tests feed
 * fixed strings to the two strip functions; the last lets real functions fail and reads their
 * names from the exception's text, which takes the path through fail() and qualifiedName().
 */
#include <gmock/gmock.h>

#include <map>

#include "qorlog.h"
#include "report.h"

using qorlog::fail;

namespace {

// For "bool f(double (*)[4], int)" the inner "(*)" goes first, then the whole list becomes "()",
// and the cut at the first blank drops "bool". With "const int* f(int)" that cut removes one word
// only, so "int*" stays.
TEST(StripFunction, LeavesTheQualifiedName) {
    const std::pair<const char*, const char*> cases[] = {
        {"void mylib::doWork(Params&, Data&)", "mylib::doWork()"},
        {"int main(int, char**)", "main()"},
        {"mylib::Table::Table(const string&, int)", "mylib::Table::Table()"},
        {"bool f(double (*)[4], int)", "f()"},
        {"doWork", "doWork()"},
        {"const int* f(int)", "int* f()"},
        {"void f(int (*)(int))", "f(int )"},
        {"double Table::at(int) const", "Table::at()"},
        {"T larger(T, T) [with T = std::pair<int, void (*)(int)>]", "larger()"},
        {"void {anonymous}::initialize(const {anonymous}::Params&)", "initialize()"},
        {"main(int, char**)::<lambda()>", "main()"},
        {"bool operator)", "operator)()"},
        {"", "()"},
    };
    for (const auto& [signature, name] : cases)
        EXPECT_EQ(qorlog::strip_function(signature), name) << signature;
}

TEST(StripPath, LeavesTheFileName) {
    for (const char* path : {"/a/b/tool", "tool", "C:\\a\\tool"})
        EXPECT_EQ(qorlog::strip_path(path), "tool") << path;
    // Nothing follows the last separator, so the name is empty.
    EXPECT_EQ(qorlog::strip_path("/a/b/"), "");
}

template <typename Key>
struct Finder {
    // The return type has a blank between its angle brackets, at which the name must not be cut.
    std::map<Key, long> find(Key) const { fail("nothing found"); }
};
const std::string& open(const std::string& name) { fail("no file " + name); }

// Both return types leave a part in front after strip_function(); qualifiedName() walks back from
// the "(" to a blank outside angle brackets and so drops it.
TEST(Fail, NamesItsCallerWithoutTypes) {
    EXPECT_THAT([] { open("a.fits"); },
                testing::ThrowsMessage<std::runtime_error>("open() -> no file a.fits"));
    EXPECT_THAT([] { Finder<int>().find(1); },
                testing::ThrowsMessage<std::runtime_error>("Finder<Key>::find() -> nothing found"));
}

}  // namespace
