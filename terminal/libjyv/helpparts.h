/// The steps of the help browser, for programs that show help in their own way. ihf.h tells what
/// the file looks like and starts the whole.
#pragma once

#include <cstdio>
#include <list>
#include <string>
#include <string_view>
#include <vector>

#include <readline/readline.h>

#pragma GCC visibility push(default)
struct HelpTopic {
    std::string name;
    std::vector<std::string> text;  ///< lines with their ends
    HelpTopic* parent = nullptr;
    std::list<HelpTopic> subtopics = {};
};

enum class HelpStep { up, again, down };
#pragma GCC visibility pop

// Programs have variables of such names too: this library always means its own.
#pragma GCC visibility push(protected)
extern "C" {

// The file that is read.
extern std::string filename;
extern int line_number;
extern bool eofile;
extern bool using_digits;  ///< whether levels are numbers, not stars
extern bool ihf_error;     ///< whether the request has failed

extern HelpTopic rootnode;
extern const HelpTopic* current_topic_node;

// Where the user is, and what he typed.
extern std::vector<std::string> topicpathhead;  ///< names from the first topic down
extern std::vector<std::string> topiclisthead;  ///< the line's words
extern std::size_t topiclistptr;                ///< the next one
extern std::string linehead;                    ///< the line as typed
extern std::string line;                        ///< without the blanks around it

extern rl_compentry_func_t* old_rl_completion_entry_function;
}
#pragma GCC visibility pop

#pragma GCC visibility push(default)
extern "C" {

/// Has readline complete the names of topics, until ihf_cleanup.
void ihf_init();
void ihf_cleanup();

// Reading. What fails says why on the error stream and returns false.

/// Reads a file into the tree.
bool ihf_rd_help_file(const char* name);
/// Goes to the first topic.
bool ihf_rdinit(std::FILE* file);
/// The next line, or the next 82 bytes of a longer one; false at the end and after errors.
bool ihf_rd_line(std::FILE* file);
/// Whether the line just read begins a topic.
bool ihf_ck_new_topic();
/// The name of the topic that the line just read begins, and its level: 1 below the first topic.
std::string ihf_parse_topic();
int ihf_parse_level();
/// The lines up to the next topic.
std::vector<std::string> ihf_rd_topic_text(std::FILE* file);
bool ihf_mk_topic_tree(std::FILE* file);
bool ihf_mk_root_node(std::FILE* file);
/// Puts the topic just read below the node that its level asks for; null where there is none.
HelpTopic* ihf_mk_topic_node(HelpTopic* current, int currentLevel, std::FILE* file);
HelpTopic* ihf_mk_subtopic_node(HelpTopic* parent, const std::string& name,
                                std::vector<std::string> text);
/// The line just read as text.
std::string ihf_mk_text_node();
/// The topic that explains the browser.
HelpTopic* ihf_mk_help_node();

// Browsing.

void ihf_be_helpful(const char* topics);
void ihf_give_help_init(const char* topics);
/// One step; false when the user leaves.
bool ihf_give_help();
void ihf_give_help_cleanup();
/// Makes sure that there is a line to follow, and asks for one if need be; false at the end of
/// input.
bool ihf_gt_topic_list();
HelpStep ihf_gt_topic_mode();
/// The topic that the next word means; null where there is none.
const HelpTopic* ihf_gt_next_topic();
/// Splits a line into its words.
void ihf_mk_topic_list(const char* text);
void ihf_free_topic_list();
/// The subtopic whose name begins with the word, whatever the case of letters. Asks where there are
/// several.
const HelpTopic* ihf_find_subtopic(const HelpTopic* topic, const char* word);
void ihf_push_topic_path(const char* name);
void ihf_pop_topic_path();
std::string ihf_stripsp(const char* text);
/// Asks for a line, which becomes linehead and line; false at the end of input.
bool ihf_rl(const char* prompt);

// Display.

/// Shows a piece, the first of a list or one that follows, which may have to wait for the user.
/// False means that the list ends here.
bool ihf_display(const char* piece, bool isFirst);
void ihf_display_text(const HelpTopic* topic);
void ihf_display_subs(const std::vector<std::string>& names);
void ihf_disp_topic_path();

// Completion.

char* ihf_topic_generator(const char* word, int state);
/// The topic whose subtopics complete what follows these words; null where there is none.
const HelpTopic* reset_subtopic(std::string_view wordsBefore);
}
#pragma GCC visibility pop
