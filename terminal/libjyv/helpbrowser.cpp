#include <algorithm>
#include <cstring>

#include <readline/history.h>

#include "helpparts.h"
#include "terminalinput.h"
#include "text/text.h"
#include "words.h"

const HelpTopic* current_topic_node = nullptr;
std::vector<std::string> topicpathhead, topiclisthead;
std::size_t topiclistptr = 0;
std::string linehead, line;
rl_compentry_func_t* old_rl_completion_entry_function = nullptr;

namespace {

std::vector<std::string> namesOf(const std::list<HelpTopic>& topics) {
    std::vector<std::string> names;
    for (const HelpTopic& topic : topics) names.push_back(topic.name);
    return names;
}

void show(bool withText) {
    std::puts("");
    ihf_disp_topic_path();
    if (withText && !current_topic_node->text.empty()) {
        std::puts("");
        ihf_display_text(current_topic_node);
    }
    if (current_topic_node->subtopics.empty()) return;
    std::puts("\nAvailable Subtopics: ");
    ihf_display_subs(namesOf(current_topic_node->subtopics));
}

std::size_t longestOf(const std::vector<std::string>& names) {
    std::size_t longest = 0;
    for (const std::string& name : names) longest = std::max(longest, name.size());
    return longest;
}

bool goUp() {
    if (!current_topic_node->parent) return false;
    current_topic_node = current_topic_node->parent;
    ihf_pop_topic_path();
    show(false);
    return true;
}

void goDown() {
    const HelpTopic* next = ihf_gt_next_topic();
    if (!next) {
        ihf_free_topic_list();
        show(false);
        return;
    }
    current_topic_node = next;
    ihf_push_topic_path(next->name.c_str());
    if (topiclistptr == topiclisthead.size()) show(true);
}

bool beginsWith(const std::string& name, const std::string& word) {
    return jyv::lowerCase(name).starts_with(jyv::lowerCase(word));
}

const HelpTopic* chooseAmong(const HelpTopic* topic, const std::vector<std::string>& names,
                             const char* word) {
    std::printf("Multiple subtopics match '%s'.  Please make a unique selection:\n", word);
    ihf_display_subs(names);
    const std::string choice = ihf_stripsp(jyv::readEditedLine("subtopic> ").value_or("").c_str());
    return choice.empty() ? nullptr : ihf_find_subtopic(topic, choice.c_str());
}

}  // namespace

void ihf_init() {
    old_rl_completion_entry_function = rl_completion_entry_function;
    rl_completion_entry_function = ihf_topic_generator;
}
void ihf_cleanup() { rl_completion_entry_function = old_rl_completion_entry_function; }

void ihf_be_helpful(const char* topics) {
    ihf_give_help_init(topics);
    while (ihf_give_help()) continue;
    ihf_give_help_cleanup();
}

void ihf_give_help_init(const char* topics) {
    current_topic_node = &rootnode;
    topicpathhead = {rootnode.name};
    ihf_free_topic_list();
    line = ihf_stripsp(topics ? topics : "");
    if (line.empty())
        show(true);
    else
        ihf_mk_topic_list(line.c_str());
}

bool ihf_give_help() {
    if (!ihf_gt_topic_list()) return false;
    switch (ihf_gt_topic_mode()) {
        case HelpStep::up:
            return goUp();
        case HelpStep::again:
            ihf_free_topic_list();
            show(true);
            return true;
        default:
            goDown();
            return true;
    }
}

void ihf_give_help_cleanup() {
    line.clear();
    linehead.clear();
    ihf_free_topic_list();
    topicpathhead.clear();
    current_topic_node = nullptr;
}

bool ihf_gt_topic_list() {
    if (topiclistptr < topiclisthead.size()) return true;
    ihf_free_topic_list();
    if (!ihf_rl("\nhelp> ")) {
        std::puts("");
        return false;
    }
    if (line.empty()) return true;
    add_history(line.c_str());
    ihf_mk_topic_list(line.c_str());
    return true;
}

HelpStep ihf_gt_topic_mode() {
    if (line.empty()) return HelpStep::up;
    return line.starts_with('?') ? HelpStep::again : HelpStep::down;
}

const HelpTopic* ihf_gt_next_topic() {
    return ihf_find_subtopic(current_topic_node, topiclisthead[topiclistptr++].c_str());
}

void ihf_mk_topic_list(const char* text) {
    if (!topiclisthead.empty()) {
        std::fputs(
            "ihf: Improper initialization\n"
            "ihf: Topiclisthead not NULL before using ihf_mk_topic_list\n",
            stderr);
        ihf_error = true;
        return;
    }
    const std::string_view words(text);
    for (std::size_t start = words.find_first_not_of(text::blanks); start != words.npos;) {
        const std::size_t end = std::min(words.find_first_of(text::blanks, start), words.size());
        topiclisthead.emplace_back(words.substr(start, end - start));
        start = words.find_first_not_of(text::blanks, end);
    }
}
void ihf_free_topic_list() {
    topiclisthead.clear();
    topiclistptr = 0;
}

const HelpTopic* ihf_find_subtopic(const HelpTopic* topic, const char* word) {
    std::vector<const HelpTopic*> matches;
    for (const HelpTopic& subtopic : topic->subtopics) {
        if (!beginsWith(subtopic.name, word)) continue;
        if (subtopic.name.size() == std::strlen(word)) return &subtopic;
        matches.push_back(&subtopic);
    }
    if (matches.size() == 1) return matches[0];
    if (matches.empty()) {
        std::fprintf(stderr, "No subtopic found matching '%s'\n", word);
        return nullptr;
    }
    std::vector<std::string> names;
    for (const HelpTopic* match : matches) names.push_back(match->name);
    return chooseAmong(topic, names, word);
}

void ihf_push_topic_path(const char* name) { topicpathhead.emplace_back(name); }
void ihf_pop_topic_path() { topicpathhead.pop_back(); }

std::string ihf_stripsp(const char* text) { return std::string(text::trimmed(text)); }

bool ihf_rl(const char* prompt) {
    const std::optional<std::string> answer = jyv::readEditedLine(prompt);
    if (!answer) return false;
    linehead = *answer;
    line = ihf_stripsp(linehead.c_str());
    return true;
}

bool ihf_display(const char* piece, bool isFirst) {
    constexpr int screenful = 23;
    static int shown = 0;
    if (isFirst) shown = 0;
    if (shown == screenful) {
        std::fputs("\nType <return> to continue ...\n", stdout);
        std::fflush(stdout);
        if (!jyv::readAnswer()) return false;
        shown = 0;
    }
    ++shown;
    std::fputs(piece, stdout);
    std::fflush(stdout);
    return true;
}

void ihf_display_text(const HelpTopic* topic) {
    for (const std::string& text : topic->text)
        if (!ihf_display(text.c_str(), &text == &topic->text[0])) return;
}

void ihf_display_subs(const std::vector<std::string>& names) {
    const std::size_t width = longestOf(names) + 2, inRow = std::max<std::size_t>(81 / width, 1);
    for (std::size_t start = 0; start < names.size(); start += inRow) {
        std::string row;
        for (std::size_t i = start; i < std::min(start + inRow, names.size()); ++i)
            row += names[i] + std::string(width - names[i].size(), ' ');
        row.back() = '\n';
        if (!ihf_display(row.c_str(), start == 0)) return;
    }
}

void ihf_disp_topic_path() {
    const std::size_t step = 5, lineWidth = 75, longest = longestOf(topicpathhead);
    std::size_t indentation = 0;
    for (const std::string& name : topicpathhead) {
        if (indentation + longest <= lineWidth) indentation += step;
        const std::string row = std::string(indentation, ' ') + name + '\n';
        if (!ihf_display(row.c_str(), &name == &topicpathhead[0])) return;
    }
}

char* ihf_topic_generator(const char* word, int state) {
    static std::vector<std::string> candidates;
    static std::size_t next = 0;
    if (state == 0) {
        const std::size_t start = std::max<int>(rl_point - static_cast<int>(std::strlen(word)), 0);
        const HelpTopic* topic = reset_subtopic(std::string_view(rl_line_buffer).substr(0, start));
        candidates = topic ? namesOf(topic->subtopics) : std::vector<std::string>();
        next = 0;
    }
    while (next < candidates.size())
        if (const std::string& name = candidates[next++]; beginsWith(name, word))
            return strdup(name.c_str());
    return nullptr;
}

const HelpTopic* reset_subtopic(std::string_view wordsBefore) {
    const HelpTopic* topic = current_topic_node;
    for (std::size_t place = 0; topic;) {
        const std::size_t start = wordsBefore.find_first_not_of(text::blanks, place);
        if (start == wordsBefore.npos) break;
        place = std::min(wordsBefore.find_first_of(text::blanks, start), wordsBefore.size());
        const std::string_view word = wordsBefore.substr(start, place - start);
        const auto found = std::ranges::find_if(
            topic->subtopics, [&](const HelpTopic& sub) { return sub.name.starts_with(word); });
        topic = found == topic->subtopics.end() ? nullptr : &*found;
    }
    return topic;
}
