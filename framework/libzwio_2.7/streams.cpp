/*
 * Directs a tool's output, error and prompt streams by environment variables and writes formatted
 * text on them. ZWIO_init puts the streams back on their defaults, opens the files that the
 * variables name and only then resolves the keywords. The handles hold the addresses of the stream
 * variables, so an assignment to a variable also redirects the handle that points to it.
 */
#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "text/text.h"
#include "zwio.h"

std::FILE* zovout = stdout;
std::FILE* zoverr = stderr;
std::FILE* zovprom = stderr;
std::FILE* zovin = stdin;
std::FILE* zovnullstream = std::fopen("/dev/null", "r+");
int zovtaq_chatpar = 0;

namespace {

const char* const sourceName = "zovtaq_stdio";

bool isKeyword(const char* value, const char* keyword) {
    return value && text::isEqualNoCase(value, keyword);
}

bool namesFile(const char* value) {
    return value && !isKeyword(value, "null") && !isKeyword(value, "stderr") &&
           !isKeyword(value, "stdout");
}

/// The error number, also where the failing call has set none.
int errorNumber() { return errno ? errno : EIO; }

int reportRedirection(const char* stream, const char* variable, const char* value, int line) {
    // Read before printf, which may change errno itself.
    const int error = errorNumber();
    std::printf(
        "Unable to redirect %s to the location given by the environment variable:\n"
        "\t%s == %s (at %s:%d)\n",
        stream, variable, value, sourceName, line);
    return error;
}

void startStreams() {
    // If no temporary file can be made, the stream that was there stays in use.
    if (std::FILE* discarded = std::tmpfile()) zovnullstream = discarded;
    zovin = stdin;
    zoverr = stderr;
    zovout = stdout;
    zovprom = stderr;
    zw_in->stream = &zovin;
    zw_err->stream = &zoverr;
    zw_out->stream = &zovout;
    zw_prompt->stream = &zovprom;
    zw_null->stream = &zovnullstream;
}

/// Everything that the process writes on standard error goes to the file, so the descriptor itself
/// is redirected, and only once the file is open: a closed one would go to the next data file.
int redirectErrors(const char* value) {
    if (!namesFile(value)) return 0;
    const int file = open(value, O_RDWR | O_CREAT | O_APPEND, 0666);
    if (file < 0) {
        zoverr = stdout;
        const int error = reportRedirection("stderr", "ZOVTAQERROR", value, 84);
        std::setbuf(stdout, nullptr);
        return error;
    }
    std::fflush(stderr);
    // With descriptor 2 closed beforehand, open may return 2 itself; closing it then would lose
    // the file just opened.
    if (file != STDERR_FILENO) {
        dup2(file, STDERR_FILENO);
        close(file);
    }
    return 0;
}

int redirectOutput(const char* value) {
    if (!namesFile(value)) return 0;
    zovout = std::fopen(value, "a+");
    if (zovout) return 0;
    // The output is discarded from here on, while the report still goes to the real stdout through
    // printf.
    zovout = zovnullstream;
    return reportRedirection("stdout", "ZOVTAQOUTPUT", value, 113);
}

int redirectPrompts(const char* value) {
    // Being set is enough, whatever the value, and it outranks ZOVTAQPROMPT.
    if (ZW_getenv("ZOVTAQNOQUERY")) {
        zovprom = zovnullstream;
        return 0;
    }
    // Keywords wait for applyKeywords; an unset variable goes on to the terminal.
    if (value && !namesFile(value)) return 0;
    zovprom = std::fopen(value ? value : "/dev/tty", "a+");
    if (zovprom) return 0;
    zovprom = zovnullstream;
    if (value) return reportRedirection("prompts", "ZOVTAQPROMPT", value, 138);
    const int error = errorNumber();
    std::printf(
        "Unable to redirect prompts to the /dev/tty (at %s:%d)\n"
        "Without a terminal, set ZOVTAQNOQUERY=1 and give all parameters as name=value\n",
        sourceName, 152);
    return error;
}

void join(std::FILE*& stream, ZW_FILE* handle, std::FILE*& target) {
    // The variable gets the target's present stream, but the handle gets the target's address and
    // so follows its later changes.
    stream = target;
    handle->stream = &target;
}

/// The keywords come last, because "stdout" stands for wherever the output goes by then.
void applyKeywords(const char* errors, const char* output, const char* prompts) {
    // The order settles mutual references: with errors on "stdout" and output on "stderr", zoverr
    // first takes stdout, then zovout takes it back from zoverr, and both end on stdout.
    if (isKeyword(errors, "null")) join(zoverr, zw_err, zovnullstream);
    if (isKeyword(errors, "stdout")) join(zoverr, zw_err, zovout);
    if (isKeyword(output, "null")) join(zovout, zw_out, zovnullstream);
    if (isKeyword(output, "stderr")) join(zovout, zw_out, zoverr);
    if (ZW_getenv("ZOVTAQNOQUERY")) return;
    if (isKeyword(prompts, "null")) join(zovprom, zw_prompt, zovnullstream);
    if (isKeyword(prompts, "stderr")) join(zovprom, zw_prompt, zoverr);
    if (isKeyword(prompts, "stdout")) join(zovprom, zw_prompt, zovout);
}

}  // namespace

int ZWIO_init() {
    const char* errors = ZW_getenv("ZOVTAQERROR");
    const char* output = ZW_getenv("ZOVTAQOUTPUT");
    const char* prompts = ZW_getenv("ZOVTAQPROMPT");
    startStreams();
    // A failure here or in the output ends the set-up: later settings and all keywords stay
    // unapplied, and prompts stay on stderr.
    if (const int error = redirectErrors(errors)) return error;
    if (const int error = redirectOutput(output)) return error;
    // A run without a terminal still has its output where the user wants it.
    const int error = redirectPrompts(prompts);
    applyKeywords(errors, output, prompts);
    return error;
}

int zovtaq_chat(int level, const char* format, ...) {
    if (zovtaq_chatpar < 0) {
        std::fputs("Error: zovtaq_chat(): no chatter parameter present\n", stderr);
        return 1;
    }
    // With a chatter of 1, level 1 is written and level 2 returns 0.
    if (level > zovtaq_chatpar) return 0;
    va_list arguments;
    va_start(arguments, format);
    const int count = std::vfprintf(zovout, format, arguments);
    va_end(arguments);
    return count;
}

int zovtaq_printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int count = std::vfprintf(zovout, format, arguments);
    va_end(arguments);
    return count;
}

int qmb_printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int count = std::vfprintf(zovprom, format, arguments);
    va_end(arguments);
    return count;
}
