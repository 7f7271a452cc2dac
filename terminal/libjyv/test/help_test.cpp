/*
 * Runs the help reader as a separate program on a help file written for the test, feeds it typed
 * input and compares what it prints on its two streams. Completion is tested in this process
 * instead, because it works on readline's global variables; there the help file has to be read and
 * the browser initialised before names are asked for, and cleaned up afterwards.
 */
#include <gmock/gmock.h>

#include "ihf.h"
#include "libjyv/helpparts.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

/// A program that shows this help file; input is what the user types.
class Help : public testing::Test {
protected:
    ProgramResult browse(const std::string& text, const std::string& input,
                         const std::string& topics = "") const {
        writeText(folder / "help", text);
        return runProgram("../test/helpreader", folder.path(), {"help", topics}, {{"TERM", "dumb"}},
                          input);
    }

    const ScratchFolder folder;
};

// The line "2 words here" looks like a topic of level 2 but stays text of Top. The backslash keeps
// "2 fits" from being read as a topic and isn't printed.
const std::string topics =
    "\n1 Top\nall about\n2 words here\n2 Fit\n\\2 fits\n3 Model\nmodels\n2 Plot\nplots\n";

}  // namespace

TEST_F(Help, ShowsTopicsByAbbreviatedNames) {
    // The empty line leaves Fit for Top again, from where "fit model" goes down two levels at
    // once.
    const std::string out = browse(topics, "fi\n\nfit model\n").out;
    EXPECT_THAT(out, HasSubstr("\n     Top\n\nall about\n2 words here\n\nAvailable Subtopics: \n"
                               "Help  Fit   Plot \n"));
    EXPECT_THAT(out, HasSubstr("\n     Top\n          Fit\n\n2 fits\n\nAvailable Subtopics: \n"));
    EXPECT_THAT(out, HasSubstr("\n     Top\n          Fit\n               Model\n\nmodels\n"));
}

TEST_F(Help, TopicsCanBeNamedAtTheStart) {
    const ProgramResult result = browse(topics, "\n?\n\n\n", "plot");
    EXPECT_THAT(result.out, AllOf(HasSubstr("\n     Top\n          Plot\n\nplots\n"),
                                  HasSubstr("\nall about")));
    EXPECT_EQ(browse(topics, "", "nothing").err, "No subtopic found matching 'nothing'\n");
}

TEST_F(Help, AsksWhichOfSeveralTopicsIsMeant) {
    // Levels may be given by stars too: Top without one is the root, and Deep with two lies below
    // Data.
    const std::string data = "Top\n* Data_files\nfiles\n* Data\nitself\n** Deep\n";
    // A name spelled in full wins over a longer one that begins with it, so "data" opens Data
    // without a question.
    EXPECT_THAT(browse(data, "", "data").out,
                AllOf(HasSubstr("itself"), Not(HasSubstr("files\n\n"))));
    const ProgramResult result = browse(data, "data_\n", "d");
    EXPECT_THAT(result.out, AllOf(HasSubstr("Multiple subtopics match 'd'."),
                                  HasSubstr("Data_files  Data       \n"), HasSubstr("\nfiles\n")));
    EXPECT_EQ(browse(data, "\n", "d").err, "") << "declined";
}

TEST_F(Help, PausesAfterAScreenful) {
    std::string text = "1 Top\n";
    for (int i = 1; i <= 30; ++i) text += "line " + std::to_string(i) + "\n";
    EXPECT_THAT(browse(text, "\n").out,
                HasSubstr("line 23\n\nType <return> to continue ...\nline 24\n"));
    // Input that ends at the prompt ends the output too, so the line after the pause must not
    // appear.
    EXPECT_THAT(browse(text, "").out, Not(HasSubstr("line 24")));
}

// A level may be at most one deeper than the one before, and the root's level can't come again:
// after 1 and 2, a 2 or 3 could follow but not 4.
TEST_F(Help, FilesThatArentTopicTreesAreRefused) {
    const struct {
        std::string text, message;
    } cases[] = {
        {"\n \n", "ihf: Premature EOF encountered\nihf: Help file: help\nihf: Line number: 2\n"},
        {"1 Top\n2 Fit\n4 Deep\n",
         "ihf: Bad level number: Unable to build topic tree\n"
         "ihf: The next topic should have a level greater than 1 and less than 4\n"
         "ihf: Found level 4 instead\nihf: Help file: help\nihf: Line number 3\n"},
        {"Top\n*** Deep\n",
         "ihf: Bad level number: Unable to build topic tree\n"
         "ihf: The next topic should have a level greater than 0 and less than 3\n"
         "ihf: Found level 3 instead\nihf: Help file: help\nihf: Line number 2\n"},
        {"***\n", "ihf: No topic found on topic line\nihf: Help file: help\nihf: Line number: 1\n"},
    };
    for (const auto& [text, message] : cases) {
        const ProgramResult result = browse(text, "");
        EXPECT_EQ(result.err, message) << text;
        EXPECT_EQ(result.out, "");
    }
}

TEST_F(Help, TabCompletesNamesBelowTheWordsBefore) {
    const std::string name = folder / "help";
    writeText(name, topics);
    ASSERT_TRUE(ihf_rd_help_file(name.c_str()));
    ihf_give_help_init("Fit");
    // Follows readline's protocol for generators: state 0 starts a search, later calls continue
    // it, and a null pointer ends it. The strings belong to the caller. The global buffer points
    // into the parameter, so it is reset before that is gone.
    const auto completions = [](std::string typed, const char* word) {
        rl_line_buffer = typed.data();
        rl_point = static_cast<int>(typed.size());
        std::vector<std::string> found;
        for (int state = 0; char* text = ihf_topic_generator(word, state); state = 1) {
            found.emplace_back(text);
            std::free(text);
        }
        rl_line_buffer = nullptr;
        return found;
    };
    EXPECT_THAT(completions("p", "p"), ElementsAre("Plot"));
    EXPECT_THAT(completions("Fit m", "m"), ElementsAre("Model"));
    // The words before must match in case, unlike in the browser; the word being completed
    // needn't.
    EXPECT_THAT(completions("fit m", "m"), ElementsAre());
    ihf_give_help_cleanup();
}
