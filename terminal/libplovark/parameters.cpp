/*
 * Collects the parameter values of one command and hands them to the parameter library before the
 * program reads them. ldpospar_ must run first: it clears what the last command left and loads the
 * names by position, which ldcmdpar_ needs to place arguments that carry no name. The reading
 * functions then go through read_zjk_buffer_, which keeps a value from the command line and
 * otherwise captures the one in the parameter file or the user's answer. These steps share cmdpar_
 * and the set of given names. Prompts and the listing of a command's parameters draw on the same
 * records.
 */
#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "jyv.h"
#include "libjyv/words.h"
#include "plovark.h"
#include "selectioncore.h"
#include "text/text.h"
#include "ucl.h"

namespace {

// The first two must match the dimensions of names in PositionalParameters, since they bound the
// indices into it and the length of each name.
constexpr int mostPositions = 100, nameRoom = 30, answerRoom = 200;

/// The names, in lower case, of parameters to which the line of the running command gave a value.
std::set<std::string>& givenNames() {
    // Being local, the set is built at the first call and doesn't depend on the order in which
    // globals are initialized. ldpospar_ empties it for each command.
    static std::set<std::string> names;
    return names;
}

struct KeyEntry {
    std::string command, parameter;
    // Counts from 1; 0 marks a parameter that can't be given by position.
    int position;
};

// Walks the whole key table and keeps the entries of one command, whatever the case of its name.
// An unknown command gives an empty list.
std::vector<KeyEntry> entriesOf(const std::string& command) {
    std::vector<KeyEntry> entries;
    // tbgtky_ gets index by address and moves it. The loop ends once it is 0 or less, but the
    // entry fetched by that last call is still examined.
    for (int index = 1; index > 0;) {
        char key[16], parameter[nameRoom];
        int position = 0, unused = 0;
        tbgtky_(&index, key, parameter, &position, &unused, &unused, sizeof key, sizeof parameter);
        const std::string found = cfaces::fromPadded(key, sizeof key);
        if (!found.empty() && text::isEqualNoCase(found, command))
            entries.push_back({found, cfaces::fromPadded(parameter, sizeof parameter), position});
    }
    return entries;
}

struct Record {
    std::string prompt, type, value;
    bool isHidden = false;
};

// Wraps fndfilpar_ for callers that want strings. The name must match in case, unlike the names
// given on a command line.
std::optional<Record> findRecord(const std::string& wanted) {
    char prompt[80], type[2], minimum[60], maximum[60], value[1000];
    int found = 0;
    // The limits are fetched only because the call fills them; Record leaves them out.
    fndfilpar_(wanted.c_str(), prompt, type, minimum, maximum, value, &found,
               static_cast<int>(wanted.size()), sizeof prompt, sizeof type, sizeof minimum,
               sizeof maximum, sizeof value);
    if (found < 0) return std::nullopt;
    return Record{cfaces::fromPadded(prompt, sizeof prompt), cfaces::fromPadded(type, sizeof type),
                  cfaces::fromPadded(value, sizeof value), found == 1};
}

// Hands a name and its value to the library as a pair, the name first. Both go as texts padded
// with blanks, with their lengths passed by value.
void capture(const std::string& name, const std::string& value) {
    const std::string parameter = cfaces::padded(name, nameRoom),
                      text = cfaces::padded(value, answerRoom);
    ycappar_(parameter.c_str(), static_cast<int>(parameter.size()));
    ycapval_(text.c_str(), static_cast<int>(text.size()));
}

void show(const std::string& line) {
    const int level = 5;
    xwrite_(line.c_str(), &level, static_cast<int>(line.size()));
}

// Empty for a position out of range and for one that has no parameter, whose name is all blanks
// after ldpospar_. Callers test for the empty name instead of checking the range.
std::string positionalName(int position) {
    if (position < 1 || position > mostPositions) return "";
    return cfaces::fromPadded(cmdpar_.names[position - 1], nameRoom);
}

// length covers the whole reference with its $ and braces, so adding it to the start gives the
// first character behind it.
struct Reference {
    std::string name;
    std::size_t length;
};

/// The variable that an answer names at its start, as $NAME or ${NAME}.
Reference referenceAt(std::string_view text) {
    // The first character is taken to be the $ without a test. "${AB}x" gives the name AB and
    // length 5, "$AB-1" gives AB and length 3.
    const std::size_t start = text.substr(0, 2) == "${" ? 2 : 1;
    std::size_t end = start;
    while (end < text.size() &&
           (std::isalnum(static_cast<unsigned char>(text[end])) || text[end] == '_'))
        ++end;
    // Without its closing brace, "${AB" still names AB, with length 4.
    const bool isClosed = start == 2 && end < text.size() && text[end] == '}';
    return {std::string(text.substr(start, end - start)), end + (isClosed ? 1 : 0)};
}

const char* variableValue(const std::string& name) {
    // A lone $ gives an empty name and counts as not set, so it stays in the answer. The flags 0
    // make Tcl look in the scope of the running procedure, not only among globals.
    return name.empty() ? nullptr : Tcl_GetVar(jlv_interp, name.c_str(), 0);
}

/// An answer with the values of its Tcl variables. One that isn't set stays as typed, and so does
/// what follows it.
std::string expanded(const std::string& answer) {
    std::string result;
    for (std::size_t i = 0; i < answer.size();) {
        // A backslash keeps the $ from starting a reference: \$A becomes $A, whatever A holds.
        if (answer.compare(i, 2, "\\$") == 0) {
            result += '$';
            i += 2;
        } else if (answer[i] == '$') {
            const Reference reference = referenceAt(std::string_view(answer).substr(i));
            const char* value = variableValue(reference.name);
            // With A set to 3 and B not set, "$A/$B/$A" becomes "3/$B/$A".
            if (!value) return result + answer.substr(i);
            // The value is appended as it is; a $ inside it isn't expanded again.
            result += value;
            i += reference.length;
        } else {
            result += answer[i++];
        }
    }
    return result;
}

// Prompts once and returns the expanded answer, or nothing when receive_ans reports a failure.
std::optional<std::string> ask(const std::string& prompt, const std::string& type,
                               const std::string& otherwise) {
    prompt_cmd(prompt.c_str(), otherwise.c_str());
    char typed[1000] = "";
    if (receive_ans(type.c_str(), typed) != 0) return std::nullopt;
    std::string answer = typed;
    // For an answer of blanks alone, find_last_not_of gives npos, and adding 1 wraps it to 0,
    // which leaves an empty text.
    answer.resize(answer.find_last_not_of(text::blanks) + 1);
    const std::string value = expanded(answer);
    writelog((prompt + value).c_str(), -1);
    // The test is on the typed text, not on its expansion: a variable that holds nothing gives an
    // empty value, while plain Enter gives the default, which isn't expanded.
    return answer.empty() ? otherwise : value;
}

/// Makes sure that a parameter has its value, then reads it.
template <typename Read>
void readWhenReady(const char* name, int length, int* status, Read read) {
    *status = read_zjk_buffer_(name, length);
    // status was just overwritten, so a failure from an earlier call doesn't stop this one. When
    // no value could be had, the caller's variable keeps its old content.
    if (*status == 0) read();
}

void listParameter(const std::string& label, const std::string& value, const std::string& prompt) {
    char line[200];
    // The precisions cut the label to 20, the value to 16 and the prompt to 32 characters, so a
    // line has at most 76 and fits its buffer.
    std::snprintf(line, sizeof line, " %20.20s = %-16.16s    %-.32s", label.c_str(), value.c_str(),
                  prompt.c_str());
    show(line);
}

/// False when the parameter file has no such parameter.
bool listEntry(const KeyEntry& entry) {
    const std::optional<Record> record = findRecord(entry.parameter);
    if (!record) return false;
    const std::string label = entry.parameter + "[" + record->type + "]";
    // Parameters without a position are shown in parentheses, which open before the label and
    // close behind the value.
    if (entry.position)
        listParameter(label, record->value, record->prompt);
    else
        listParameter("(" + label, record->value + ")", record->prompt);
    return true;
}

/// In the order in which they are listed: up to the first gap in the positions, then the others.
std::vector<KeyEntry> listed(const std::vector<KeyEntry>& entries) {
    std::vector<KeyEntry> result;
    // With positions 1, 2, 4 and 0, the result holds 1, 2 and 0; the entry at 4 is left out. If
    // two entries share a position, the first is taken.
    for (int position = 1;; ++position) {
        const auto found = std::ranges::find(entries, position, &KeyEntry::position);
        if (found == entries.end()) break;
        result.push_back(*found);
    }
    std::ranges::copy_if(entries, std::back_inserter(result),
                         [](const KeyEntry& entry) { return entry.position == 0; });
    return result;
}

}  // namespace

void ldpospar_(const char* command, int length) {
    cmdpar_ = {};
    // Names are texts padded with blanks, so zeros alone wouldn't mark a position as empty.
    std::memset(cmdpar_.names, ' ', sizeof cmdpar_.names);
    givenNames().clear();
    yinit_();
    const std::string name = cfaces::fromPadded(command, length);
    // For this name the state is only cleared; no table is searched and no command is passed to
    // the library.
    if (name == "PLOVARK_INIT") return;
    for (const KeyEntry& entry : entriesOf(name)) {
        // Skips parameters without a position, so that count covers only those that have one.
        if (entry.position < 1 || entry.position > mostPositions) continue;
        cfaces::toPadded(entry.parameter, cmdpar_.names[entry.position - 1], nameRoom);
        ++cmdpar_.count;
    }
    ycapcmd_(command, length);
}

void ldcmdpar_(const int* i, const char* text, int length) {
    const std::string argument = cfaces::fromPadded(text, length);
    // Only the first = splits the argument: "a=b=c" gives parameter a the value "b=c".
    const std::size_t equals = argument.find('=');
    const std::string name =
        equals == argument.npos ? positionalName(*i) : argument.substr(0, equals);
    // Drops arguments beyond the last position, and those with nothing or a blank before the =.
    if (name.empty() || name.starts_with(' ')) return;
    capture(name, equals == argument.npos ? argument : argument.substr(equals + 1));
    // Lower case here and in read_zjk_buffer_ makes the lookup independent of how the user typed
    // the name.
    givenNames().insert(jyv::lowerCase(name));
    // A parameter without a position finds no match here and is known as given only through the
    // set.
    for (int position = 1; position <= mostPositions; ++position)
        if (text::isEqualNoCase(positionalName(position), name)) cmdpar_.given[position - 1] = 1;
}

void fnpospar_(const int* i, char* name, int room) {
    cfaces::toPadded(*i <= cmdpar_.count ? positionalName(*i) : "", name, room);
}

int read_zjk_buffer_(const char* name, int length) {
    const std::string wanted = cfaces::fromPadded(name, length);
    // ldcmdpar_ has already captured this value, so neither the parameter file nor the user is
    // asked.
    if (givenNames().contains(jyv::lowerCase(wanted))) return 0;
    const std::optional<Record> record = findRecord(wanted);
    if (!record) {
        show("Error in reading parameter " + wanted);
        return -1;
    }
    std::string value = record->value;
    if (!record->isHidden) {
        const std::optional<std::string> answer = ask(record->prompt, record->type, value);
        if (!answer) return 1;
        // An interrupt during the prompt discards the answer before it is captured.
        if (qinter()) return -1;
        value = *answer;
    }
    // The name isn't added to the given ones, so reading a parameter that isn't hidden asks again,
    // even within the same command.
    capture(wanted, value);
    return 0;
}

void fndfilpar_(const char* name, char* prompt, char* type, char* minimum, char* maximum,
                char* value, int* found, int nameLength, int promptRoom, int typeRoom,
                int minimumRoom, int maximumRoom, int valueRoom) {
    const std::string wanted = cfaces::fromPadded(name, nameLength);
    for (int index = 1; index > 0;) {
        char key[nameRoom], mode[4];
        // Each record is read straight into the caller's buffers, so on a match they already hold
        // the result.
        tbgtpr_(&index, key, prompt, type, minimum, maximum, value, mode, sizeof key, promptRoom,
                typeRoom, minimumRoom, maximumRoom, valueRoom, sizeof mode);
        if (cfaces::fromPadded(key, sizeof key) != wanted) continue;
        *found = mode[0] == 'h';
        return;
    }
    *found = -1;
    // The buffers still hold the last record that was read, which belongs to another parameter, so
    // they are blanked.
    const std::pair<char*, int> texts[] = {{prompt, promptRoom},
                                           {type, typeRoom},
                                           {minimum, minimumRoom},
                                           {maximum, maximumRoom},
                                           {value, valueRoom}};
    for (const auto& [text, room] : texts) cfaces::toPadded("", text, room);
}

int cget_val(const char* prompt, const char* type, char* value) {
    const auto withoutBlanks = [](const char* text) {
        return std::string(jyv::trimmedEnd(text ? text : ""));
    };
    const std::optional<std::string> answer =
        ask(withoutBlanks(prompt), withoutBlanks(type), withoutBlanks(value));
    // The terminating zero needs a place, so 199 characters is the longest answer. On failure
    // value keeps the default.
    if (!answer || answer->size() >= answerRoom) return 1;
    cfaces::toTerminated(*answer, value, answerRoom);
    return 0;
}
int get_val_(const char* prompt, const char* type, char* value, int promptLength, int typeLength,
             int valueRoom) {
    const std::optional<std::string> answer =
        ask(cfaces::fromPadded(prompt, promptLength), cfaces::fromPadded(type, typeLength),
            cfaces::fromPadded(value, valueRoom));
    // A padded text needs no terminating zero, so an answer may fill the room completely.
    if (!answer || static_cast<int>(answer->size()) > valueRoom) return 1;
    cfaces::toPadded(*answer, value, valueRoom);
    return 0;
}

int expand_pval(char* position, int* failed) {
    const Reference reference = referenceAt(position);
    const char* value = variableValue(reference.name);
    // Built in a string of its own, because the text behind the reference lies in the buffer that
    // is about to be overwritten.
    const std::string replaced = (value ? value : "") + std::string(position + reference.length);
    // failed is set only here and is left alone on success, so a caller can expand several
    // references and test it once, if it starts at 0.
    if (!value || replaced.size() >= answerRoom) return *failed = 1;
    cfaces::toTerminated(replaced, position, answerRoom);
    return 0;
}

void prparm_(const char* command, int length) {
    // Gathered during the listing so that the warnings come after it.
    std::vector<std::string> missing;
    for (const KeyEntry& entry : listed(entriesOf(cfaces::fromPadded(command, length))))
        if (!listEntry(entry)) missing.push_back(entry.parameter);
    for (const std::string& name : missing) {
        char line[100];
        std::snprintf(line, sizeof line, " Warning: %20sis not found.", name.c_str());
        show(line);
    }
}

void jlv_uclgsb_(const char* name, int* value, int* status, int nameLength) {
    // The lambda holds references to the arguments, which is fine because readWhenReady calls it
    // before returning.
    readWhenReady(name, nameLength, status, [&] { uclgsb_(name, value, status, nameLength); });
}
void jlv_uclgsi_(const char* name, int* value, int* status, int nameLength) {
    readWhenReady(name, nameLength, status, [&] { uclgsi_(name, value, status, nameLength); });
}
void jlv_uclgsr_(const char* name, float* value, int* status, int nameLength) {
    readWhenReady(name, nameLength, status, [&] { uclgsr_(name, value, status, nameLength); });
}
void jlv_uclgsd_(const char* name, double* value, int* status, int nameLength) {
    readWhenReady(name, nameLength, status, [&] { uclgsd_(name, value, status, nameLength); });
}
void jlv_uclgst_(const char* name, char* value, int* status, int nameLength, int valueLength) {
    readWhenReady(name, nameLength, status,
                  [&] { uclgst_(name, value, status, nameLength, valueLength); });
}
void jlv_uclgstd_(const char* name, char* value, int* status, int nameLength, int valueLength) {
    readWhenReady(name, nameLength, status,
                  [&] { uclgstd_(name, value, status, nameLength, valueLength); });
}

void jlv_uclpsb_(const char* name, const int* value, int* status, int nameLength) {
    uclpsb_(name, value, status, nameLength);
}
void jlv_uclpsi_(const char* name, const int* value, int* status, int nameLength) {
    uclpsi_(name, value, status, nameLength);
}
void jlv_uclpsr_(const char* name, const float* value, int* status, int nameLength) {
    uclpsr_(name, value, status, nameLength);
}
void jlv_uclpsd_(const char* name, const double* value, int* status, int nameLength) {
    // Tests status itself, so after an earlier failure nothing is written; the other writers pass
    // status on untested.
    if (*status == 0) uclpsd_(name, value, status, nameLength);
}
void jlv_uclpst_(const char* name, const char* value, int* status, int nameLength,
                 int valueLength) {
    uclpst_(name, value, status, nameLength, valueLength);
}
