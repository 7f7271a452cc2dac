/*
 * Reads what the user types, with readline or as plain lines, and switches the terminal between
 * its usual settings and those for editing by single keys. The block edicmn_ holds whether that
 * editing is on, its keys and its line feed mode; controlEditing changes them word by word.
 * ttinit_ stores the settings that it finds and ttrset_ puts them back. While a line is read, a
 * UsualTerminal suspends the editing. readCommand builds on this: it chooses the way of reading,
 * refuses long lines and fills the history.
 */
#include "terminalinput.h"

#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include <readline/history.h>
#include <readline/readline.h>

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "jyv.h"
#include "messages.h"
#include "processes.h"
#include "words.h"

namespace jyv {
namespace {

using AllocatedText = std::unique_ptr<char, void (*)(void*)>;

// Readline takes its lines from the descriptor: whatever stdio reads ahead would be lost to it.
[[maybe_unused]] const int unbuffered = std::setvbuf(stdin, nullptr, _IONBF, 0);

std::optional<std::string> readPlainLine(const std::string& prompt) {
    std::fputs(prompt.c_str(), stdout);
    // The prompt doesn't end its line, so it might stay in the buffer while the program already
    // waits.
    std::fflush(stdout);
    return readAnswer();
}

bool isTerminal() { return isatty(STDIN_FILENO); }

bool canMoveUp() { return rl_get_termcap("up") != nullptr; }

/// Readies readline. False where TERM is unset or "dumb", for which it can't move the cursor up,
/// and reads beyond its buffer for long lines.
bool startReadline() {
    rl_initialize();
    const char* variable = std::getenv("TERM");
    const std::string_view terminal = variable ? variable : "";
    // Terminals that are too new to be known here do as xterm does.
    if (!canMoveUp() && !terminal.empty() && !terminal.starts_with("dumb"))
        rl_reset_terminal("xterm");
    // Asked again, since the reset to xterm may have changed the answer.
    return canMoveUp();
}

bool canEditLines() {
    // Readline is readied once; a later change of TERM has no effect on the choice.
    static const bool can = startReadline();
    return can;
}

/// The terminal's settings outside line editing; none before its first start.
std::optional<termios>& usualSettings() {
    static std::optional<termios> settings;
    return settings;
}

/// Gives the terminal its usual settings while somebody types a line: with those of line editing he
/// sees nothing of it, and the return key doesn't end it.
class UsualTerminal {
public:
    UsualTerminal() {
        // isOn keeps its value here, which tells the destructor to switch the settings back.
        if (edicmn_.isOn) ttrset_();
    }
    ~UsualTerminal() {
        if (edicmn_.isOn) ttinit_();
    }
    UsualTerminal(const UsualTerminal&) = delete;
    UsualTerminal& operator=(const UsualTerminal&) = delete;
};

// A letter's place here is also the place of its key in edicmn_.keys.
constexpr std::string_view functions = "UDLRBEWXZ";

// Keys are stored as control codes, with 1 for A: 18 gives R.
char keyLetter(int function) { return static_cast<char>('A' - 1 + edicmn_.keys[function]); }

void setUpEditing() {
    // In the order of the functions' letters: U is on ^B, D on ^N, L on ^D and so on to Z on ^Z.
    constexpr int usualKeys[] = {2, 14, 4, 6, 8, 5, 18, 21, 26};
    std::copy(std::begin(usualKeys), std::end(usualKeys), edicmn_.keys);
    fortyp_(&edicmn_.lineFeedMode);
    edicmn_.isOn = 0;
}

// Without a terminal there are no settings to change, and editing stays off.
void switchOn() {
    if (!isTerminal()) return;
    ttinit_();
    edicmn_.isOn = 1;
}
void switchOff() {
    if (edicmn_.isOn) ttrset_();
    edicmn_.isOn = 0;
}

// Mode 0 refuses editing with a message, and -2 puts an empty line first.
void startEditing() {
    if (edicmn_.lineFeedMode == 0)
        return write(" EDICOM--Line editing has not been implemented.", 1);
    if (edicmn_.lineFeedMode == -2) write("", 1);
    switchOn();
}

void showKeys() {
    std::string line = edicmn_.isOn ? " ON " : " OFF";
    // Each function adds its letter and its key: " UB" means that U is on ^B. With editing off, no
    // keys are shown.
    for (std::size_t i = 0; edicmn_.isOn && i < functions.size(); ++i)
        line += {' ', functions[i], keyLetter(static_cast<int>(i))};
    write(line, 1);
}

// Unknown functions and keys outside A to Z are passed over silently. A key that another function
// has is refused with a message: at the start "UE" fails, as ^E belongs to E, but "UP" stores 16
// for U.
void bindKey(char function, char key) {
    const std::size_t index = functions.find(function);
    if (index == functions.npos || key < 'A' || key > 'Z') return;
    for (std::size_t i = 0; i < functions.size(); ++i)
        if (i != index && keyLetter(static_cast<int>(i)) == key)
            return write(
                std::string(" EDICOM--Error, ^") + key + " was used in " + functions[i] + key + ".",
                1);
    edicmn_.keys[index] = key - 'A' + 1;
}

// The first letters are enough, so "OF" and "OFF" do the same. The switches are tested before the
// bindings, so "ON" is never taken for one. Words that fit nothing are ignored.
void controlWord(const std::string& word) {
    static bool wasOn = false;
    if (word.starts_with("OF")) {
        switchOff();
    } else if (word.starts_with("ON")) {
        startEditing();
    } else if (word.starts_with("RES")) {
        if (wasOn) switchOn();
    } else if (word.starts_with("SAV")) {
        // Remembered before switching off, so that a later "RES" turns editing on only if it was
        // on here.
        wasOn = edicmn_.isOn;
        switchOff();
    } else if (word.starts_with("VER")) {
        write(" EDICOM--Version: 1998-Mar-25", 1);
    } else if (word.starts_with("?")) {
        showKeys();
    } else if (word.size() == 2 && edicmn_.isOn) {
        bindKey(word[0], word[1]);
    }
}

}  // namespace

void showPrompt(std::string_view text) {
    // An empty text gives one blank, not two. The length is passed along because a view needn't
    // end with a zero byte.
    std::printf(text.empty() ? " " : " %.*s ", static_cast<int>(text.size()), text.data());
    std::fflush(stdout);
}

std::optional<std::string> readEditedLine(const std::string& prompt) {
    if (!canEditLines()) return readPlainLine(prompt);
    const UsualTerminal usual;
    // Readline allocates the line with malloc, so it is released with free; null means the end of
    // input.
    const AllocatedText line(readline(prompt.c_str()), std::free);
    return line ? std::optional<std::string>(line.get()) : std::nullopt;
}

std::optional<std::string> readAnswer() {
    const UsualTerminal usual;
    char* buffer = nullptr;
    std::size_t size = 0;
    const ssize_t length = getline(&buffer, &size, stdin);
    // getline may allocate a buffer even when it fails, so the buffer gets its owner before the
    // length is tested.
    const AllocatedText owner(buffer, std::free);
    if (length < 0) return std::nullopt;
    std::string line(buffer, length);
    // The last line of the input may lack its end and is still returned whole.
    if (line.ends_with('\n')) line.pop_back();
    return line;
}

InputStatus readCommand(const std::string& prompt, std::string& line) {
    // Being set is what counts; even an empty value turns readline off.
    const bool isPlain = std::getenv("ZJKNOREADLINE");
    const std::optional<std::string> answer =
        isPlain ? readPlainLine(prompt + ' ') : readEditedLine(prompt + ' ');
    if (!answer) return InputStatus::atEnd;
    // 999 characters pass and 1000 don't. A refused line doesn't reach the history, and the
    // caller's line stays unchanged.
    if (answer->size() > longestCommand) {
        std::fprintf(stderr, "***Error:  Input is limited to %zu chars\n", longestCommand + 1);
        return InputStatus::tooLong;
    }
    add_history(answer->c_str());
    line = *answer;
    return InputStatus::good;
}

void controlEditing(std::string_view words) {
    // The usual keys are set before the first words are carried out, and only once, so that later
    // calls keep what was bound.
    static const bool isSetUp = (setUpEditing(), true);
    // nextWord has to move the place on, or the loop wouldn't end.
    for (std::size_t place = 0; isSetUp && place < words.size();)
        controlWord(upperCase(nextWord(words, place)));
}

}  // namespace jyv

void freadline_(const char* prompt, const int*, char* line, int* lineLength, int* status,
                int promptRoom, int lineRoom) {
    std::string answer;
    *status = static_cast<int>(jyv::readCommand(cfaces::fromPadded(prompt, promptRoom), answer));
    // At the end of input or after a refused line, the caller's line and its length stay as they
    // were.
    if (*status) return;
    cfaces::toPadded(answer, line, lineRoom);
    *lineLength = static_cast<int>(answer.size());
}
// The line needs room for 1000 characters, the last for the zero byte.
void freadline(const char* prompt, int, char* line, int* lineLength, int* status) {
    std::string answer;
    *status = static_cast<int>(jyv::readCommand(prompt, answer));
    if (*status) return;
    cfaces::toTerminated(answer, line, jyv::longestCommand + 1);
    *lineLength = static_cast<int>(answer.size());
}

int zjk_rl_help() { return jyv::runProgram({"trosvik", zjktaskname}); }

int ttinit_() {
    termios settings{};
    if (!jyv::isTerminal() || tcgetattr(STDIN_FILENO, &settings) != 0) return 0;
    jyv::usualSettings() = settings;
    settings.c_lflag &= ~(ICANON | ECHO | ECHOE | ECHOK | ECHONL);
    // The return key then arrives as 13, not as the 10 of a line's end.
    settings.c_iflag &= ~ICRNL;
    // A read waits without limit for at least one character, and then returns at once.
    settings.c_cc[VMIN] = 1;
    settings.c_cc[VTIME] = 0;
    return tcsetattr(STDIN_FILENO, TCSADRAIN, &settings);
}
int ttrset_() {
    // Before the first ttinit_ there is nothing to put back, which counts as success.
    if (!jyv::isTerminal() || !jyv::usualSettings()) return 0;
    return tcsetattr(STDIN_FILENO, TCSADRAIN, &*jyv::usualSettings());
}
void cpgsze_(int* rows, int* columns) {
    winsize size{};
    // Some terminals answer with a size of 0; then 24 rows and 80 columns are assumed.
    const bool isKnown = ioctl(STDIN_FILENO, TIOCGWINSZ, &size) == 0 && size.ws_row > 0;
    *rows = isKnown ? size.ws_row : 24;
    *columns = isKnown ? size.ws_col : 80;
}

void edicom_(const char* words, const int* count, int length) {
    jyv::controlEditing({words, static_cast<std::size_t>(std::clamp(*count, 0, length))});
}

void prompt_(const char* text, const int* count, int length) {
    // A count of 0 means the text up to its last character that counts for lenact_. A negative one
    // shows no text.
    const int used = *count == 0 ? lenact_(text, length) : std::min(*count, length);
    jyv::showPrompt({text, static_cast<std::size_t>(std::max(used, 0))});
}
