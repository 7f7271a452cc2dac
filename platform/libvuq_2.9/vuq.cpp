/*
 * Offers the engine as C functions that return a status, and keeps the hooks through which
 * messages go out. The work runs inside statusOf, which turns a thrown Error into its status for
 * the caller. Texts handed out are copied by newText into memory from malloc. The setters for
 * bool, int and double only spell the value as text and pass it to vuq_trad_set_string. The four
 * handlers are shared by the whole process and are never null.
 */
#include "vuq.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>

#include "faces.h"
#include "text/numbers.h"

using vuq::engine;

namespace {

// Adds no line break; a message has to bring its own.
void printOut(const char* message) { std::fputs(message, stdout); }
void printErr(const char* message) { std::fputs(message, stderr); }
// The terminal handlers drop the level, so messages of every level are printed.
void printInfo(int, const char* message) { printOut(message); }
void printWarning(int, const char* message) { printErr(message); }

VuqTextHandler outHandler = printOut, errHandler = printErr;
VuqLevelHandler infoHandler = printInfo, warnHandler = printWarning;

/// Callers that let a number be undefined test the status, and a message would mislead their users.
int statusOf(const std::function<void()>& call) {
    return vuq::statusOf(call, [](const vuq::Error& error) {
        if (error.status != VUQ_UNDEFINED) vuq::reportError(error);
    });
}

// Uses malloc because callers release the memory with free. No constructor runs, so T must be a
// plain type such as char or a pointer.
template <typename T>
T* allocate(size_t count) {
    void* memory = std::malloc(count * sizeof(T));
    if (!memory) throw std::bad_alloc();
    return static_cast<T*>(memory);
}

char* newText(const std::string& text) {
    return std::strcpy(allocate<char>(text.size() + 1), text.c_str());
}

}  // namespace

int vuq_trad_init(int argc, char** argv) {
    return statusOf([&] {
        // Must come before the next line: with argc 0 the range from argv + 1 to argv + argc would
        // run backwards. With argc 1 the list of arguments is empty.
        if (argc < 1) throw vuq::Error(VUQ_BAD_ARGUMENT, "a program needs a name");
        engine().open(argv[0], {argv + 1, argv + argc});
    });
}

int vuq_trad_close(int save) {
    // Returns without going through statusOf, so closing when nothing is open gives a status but
    // no message.
    if (!engine().isOpen()) return VUQ_NOT_OPEN;
    return statusOf([&] { engine().close(save != 0); });
}

int vuq_trad_query_bool(const char* name, char* value) {
    return statusOf([&] { *value = engine().queryBool(name); });
}
int vuq_trad_query_int(const char* name, int* value) {
    return statusOf([&] { *value = engine().queryInt(name); });
}
int vuq_trad_query_long(const char* name, long* value) {
    return statusOf([&] { *value = engine().queryLong(name); });
}
int vuq_trad_query_double(const char* name, double* value) {
    return statusOf([&] { *value = engine().queryDouble(name); });
}
int vuq_trad_query_string(const char* name, char** value) {
    // The pointer is stored last: when the query or the allocation throws, *value is untouched and
    // there is nothing to free.
    return statusOf([&] { *value = newText(engine().queryText(name)); });
}
int vuq_trad_query_file_name(const char* name, char** value) {
    return statusOf([&] { *value = newText(engine().queryFile(name)); });
}

int vuq_trad_get_string(const char* name, char** value) {
    return statusOf([&] { *value = newText(engine().currentText(name)); });
}

int vuq_trad_get_par_names(char*** names) {
    return statusOf([&] {
        // One pointer more than there are names, for the null at the end: three names take four.
        // vuq_util_free_string_array relies on that null.
        const std::vector<std::string> all = vuq::names();
        *names = allocate<char*>(all.size() + 1);
        char** next = *names;
        for (const std::string& name : all) *next++ = newText(name);
        *next = nullptr;
    });
}

int vuq_trad_set_bool(const char* name, char value) {
    return vuq_trad_set_string(name, value ? "yes" : "no");
}
int vuq_trad_set_int(const char* name, int value) {
    // The temporary string lives until the call has returned, so its c_str() stays valid
    // throughout.
    return vuq_trad_set_string(name, std::to_string(value).c_str());
}
int vuq_trad_set_double(const char* name, double value) {
    return vuq_trad_set_string(name, text::shortest(value).c_str());
}
int vuq_trad_set_string(const char* name, const char* value) {
    return statusOf([&] { engine().set(name, value); });
}

VuqTextHandler vuq_msg_get_out_handler() { return outHandler; }
VuqTextHandler vuq_msg_get_err_handler() { return errHandler; }
VuqLevelHandler vuq_msg_get_info_handler() { return infoHandler; }
VuqLevelHandler vuq_msg_get_warn_handler() { return warnHandler; }
// A null is replaced by the terminal's function, here and in the other setters, so vuq_msg_warn
// can call its handler without a test.
void vuq_msg_set_out_handler(VuqTextHandler handler) { outHandler = handler ? handler : printOut; }
void vuq_msg_set_err_handler(VuqTextHandler handler) { errHandler = handler ? handler : printErr; }
void vuq_msg_set_info_handler(VuqLevelHandler handler) {
    infoHandler = handler ? handler : printInfo;
}
void vuq_msg_set_warn_handler(VuqLevelHandler handler) {
    warnHandler = handler ? handler : printWarning;
}
void vuq_msg_warn(int level, const char* message) { warnHandler(level, message); }

int vuq_util_copy_string(const char* text, char** copy) {
    return vuq_util_cat_string(text, "", copy);
}
int vuq_util_cat_string(const char* first, const char* second, char** joined) {
    // Neither text may be null, since a std::string is built from the first and the second is
    // appended to it.
    return statusOf([&] { *joined = newText(std::string(first) + second); });
}
void vuq_util_free_string_array(char** strings) {
    if (!strings) return;
    // The strings go before the array, because the loop reads their addresses from it.
    for (char** string = strings; *string; ++string) std::free(*string);
    std::free(strings);
}
