/*
 * Builds the tree of help topics under rootnode from a text file in one pass. The line read last
 * stays in a shared buffer and serves as lookahead: collecting a topic's text stops at the next
 * heading, which the parsing functions then take from that buffer. A heading's level and name
 * therefore have to be fetched before the next read. Failures set ihf_error, which stops the
 * reading and the loop that builds the tree.
 */
#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <memory>
#include <new>
#include <utility>

#include "helpparts.h"
#include "text/text.h"

std::string filename;
int line_number = 0;
bool eofile = false, using_digits = false, ihf_error = false;
HelpTopic rootnode;

namespace {

constexpr std::size_t longestPiece = 82;

constexpr char helpOnHelp[] =
    "The Interactive Help Facility (IHF) provides a topical help interface \n"
    "similar to the VMS help facility.\n"
    "\n"
    "Enter the shortest, unique, case-insensitive match for the subtopic you would\n"
    "like to see.  Multiple subtopics can be entered on the command line.\n"
    "\n"
    "To ascend the topic tree, type <return> at the 'help>' prompt.  Ascending \n"
    "from the uppper-most topic will cause you to exit from the IHF.\n"
    "\n"
    "To exit the IHF at any level, type the appropriate end of file character for\n"
    "the system you are using.  For unix users, this will be '<control> d'.  VMS \n"
    "users should use '<control> z'.\n"
    "\n"
    "Unix users may also use the command line editing, history recall and command\n"
    "line completion features of GNU's readline package.  The up-arrow and \n"
    "down-arrow keys will allow you to cycle through previous commands, and the\n"
    "<tab> key will complete your partially typed subtopic on the command line in\n"
    "the same way the t-shell does.  Typing '<meta> ?' (i.e. '<esc> ?') will \n"
    "produce a list of possible completions.\n"
    "\n";

/// The line read last.
std::string piece;

/// Writes the message and where in the file it happened.
bool fail(const char* message) {
    std::fprintf(stderr, "ihf: %s\nihf: Help file: %s\nihf: Line number: %d\n", message,
                 filename.c_str(), line_number);
    std::fflush(stderr);
    ihf_error = true;
    return false;
}

// Warns once per process, not once per file.
void warnOfLongLine() {
    static bool isTold = false;
    if (std::exchange(isTold, true)) return;
    std::fprintf(stderr,
                 "ihf: Warning: Line %d is greater than 81 bytes long.\n"
                 "ihf: Warning: Line numbers in error messages may be incorrect.\n"
                 "ihf: Warning: Help text may overrun window boundary.\n"
                 "ihf: Warning: Help file: %s\n",
                 line_number, filename.c_str());
    std::fflush(stderr);
}

// The parameter is unsigned because the ctype functions aren't defined for negative characters.
bool isSpace(unsigned char c) { return std::isspace(c); }
bool isPrintable(unsigned char c) { return std::isgraph(c); }

std::size_t markerLength() {
    const auto isMarker = [](unsigned char c) { return using_digits ? std::isdigit(c) : c == '*'; };
    return std::ranges::find_if_not(piece, isMarker) - piece.begin();
}

// Levels count from 0 inside but from 1 in numbered files, so shift turns them back into what the
// file shows. With currentLevel 1 in a numbered file, the message asks for more than 1 and less
// than 4.
void refuseLevel(int level, int currentLevel) {
    const int shift = using_digits ? 1 : 0;
    std::fprintf(stderr,
                 "ihf: Bad level number: Unable to build topic tree\n"
                 "ihf: The next topic should have a level greater than %d and less than %d\n"
                 "ihf: Found level %d instead\nihf: Help file: %s\nihf: Line number %d\n",
                 shift, currentLevel + 2 + shift, level + shift, filename.c_str(), line_number);
    std::fflush(stderr);
    ihf_error = true;
}

}  // namespace

bool ihf_rd_help_file(const char* name) {
    filename = name;
    line_number = 0;
    eofile = false;
    // Frees the tree read before, so pointers into it end here. ihf_error isn't cleared: while it
    // is set, ihf_rd_line returns false, so the caller has to clear it first, as ihf does.
    rootnode = {};
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(name, "r"), std::fclose);
    if (!file) {
        std::fprintf(stderr, "ihf: Unable to open help file: %s\n", name);
        ihf_error = true;
        return false;
    }
    try {
        return ihf_rdinit(file.get()) && ihf_mk_root_node(file.get()) &&
               ihf_mk_topic_tree(file.get());
    } catch (const std::bad_alloc&) {
        return fail("Out of Memory");
    }
}

bool ihf_rdinit(std::FILE* file) {
    do {
        if (!ihf_rd_line(file))
            return fail(eofile ? "Premature EOF encountered" : "Error reading help file");
    } while (isSpace(piece[0]));
    // The first character of the first topic's line settles the notation for the whole file.
    using_digits = std::isdigit(static_cast<unsigned char>(piece[0]));
    return true;
}

// Line feeds count towards the 82 bytes. Each piece raises line_number, so a line of 200 bytes
// comes as 82, 82 and 36 and counts three times.
bool ihf_rd_line(std::FILE* file) {
    piece.clear();
    for (int c = 0; piece.size() < longestPiece && c != '\n';) {
        c = std::getc(file);
        if (c == EOF) break;
        piece += static_cast<char>(c);
    }
    // A last line without a line feed is still delivered; eofile is set by the call after it,
    // which reads nothing.
    eofile = piece.empty() && !std::ferror(file);
    if (std::ferror(file)) ihf_error = true;
    if (piece.empty() || ihf_error) return false;
    ++line_number;
    if (piece.size() == longestPiece) warnOfLongLine();
    return true;
}

// A heading is a marker and one word: "2 Usage" is one, but "2 apples remain" is text, because
// isgraph rejects the blanks between words.
bool ihf_ck_new_topic() {
    const std::size_t marker = markerLength();
    if (marker == 0) return false;
    const std::string_view word = text::trimmed(std::string_view(piece).substr(marker));
    return !word.empty() && std::ranges::all_of(word, isPrintable);
}

std::string ihf_parse_topic() {
    const std::string_view words = text::trimmed(std::string_view(piece).substr(markerLength()));
    return std::string(words.substr(0, words.find_first_of(text::blanks)));
}

int ihf_parse_level() {
    const std::size_t marker = markerLength();
    if (!using_digits) return static_cast<int>(marker);
    const long highest = 1000000;
    // strtol yields the largest long for a number that doesn't fit, and the cap keeps the result
    // within int. "2" gives 1; "0" gives -1, which ihf_mk_topic_node refuses.
    return static_cast<int>(std::min(std::strtol(piece.c_str(), nullptr, 10), highest)) - 1;
}

std::vector<std::string> ihf_rd_topic_text(std::FILE* file) {
    std::vector<std::string> lines;
    while (ihf_rd_line(file) && !ihf_ck_new_topic()) lines.push_back(ihf_mk_text_node());
    return lines;
}

// Drops just one backslash: "\2 Usage", which ihf_ck_new_topic takes for text, becomes "2 Usage".
std::string ihf_mk_text_node() { return piece.starts_with('\\') ? piece.substr(1) : piece; }

bool ihf_mk_root_node(std::FILE* file) {
    rootnode.name = ihf_parse_topic();
    if (rootnode.name.empty()) return fail("No topic found on topic line");
    rootnode.text = ihf_rd_topic_text(file);
    return true;
}

bool ihf_mk_topic_tree(std::FILE* file) {
    HelpTopic* current = ihf_mk_help_node();
    for (int level = 1; !eofile && !ihf_error;) {
        // Kept for the next round, because ihf_mk_topic_node reads on to the following heading.
        // When that returns null, ihf_error is set and the loop ends before the pointer is used.
        const int next = ihf_parse_level();
        current = ihf_mk_topic_node(current, level, file);
        level = next;
    }
    return !ihf_error;
}

HelpTopic* ihf_mk_topic_node(HelpTopic* current, int currentLevel, std::FILE* file) {
    const int level = ihf_parse_level();
    if (level < 1 || level > currentLevel + 1) {
        refuseLevel(level, currentLevel);
        return nullptr;
    }
    HelpTopic* parent = current;
    // Climbs currentLevel - level + 1 nodes. From level 3 to a new topic of level 2 that is two
    // steps, up to level 1; a topic one level deeper takes none and goes below current.
    for (int above = level; above <= currentLevel; ++above) parent = parent->parent;
    // Copied in a statement of its own, since reading the text overwrites the heading.
    const std::string name = ihf_parse_topic();
    return ihf_mk_subtopic_node(parent, name, ihf_rd_topic_text(file));
}

HelpTopic* ihf_mk_subtopic_node(HelpTopic* parent, const std::string& name,
                                std::vector<std::string> text) {
    // A list keeps its elements in place as it grows, so the parent pointers and the returned
    // address stay valid.
    return &parent->subtopics.emplace_back(HelpTopic{name, std::move(text), parent});
}

HelpTopic* ihf_mk_help_node() { return ihf_mk_subtopic_node(&rootnode, "Help", {helpOnHelp}); }
