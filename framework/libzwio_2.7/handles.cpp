/*
 * Provides the C stdio calls on handles that don't hold a stream but point at a variable holding
 * it. The standard handles point at the tool's own stream variables and so follow when these are
 * redirected; a handle for an opened file brings its own variable. Calls on a handle look its
 * stream up through streamOf, and a handle without a usable one gets a failure value. Closing and
 * reopening also release the handle and turn tool streams away from a stream that is gone.
 * Scanning, bounded printing and ZW_gets end the process instead.
 */
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string>

#include "zwio.h"

namespace {

/// A handle made here brings the variable that holds its stream.
struct OwnHandle : ZW_FILE {
    // The base keeps the address of this object's own variable, so a handle must not be copied:
    // the copy would still point into the first one.
    explicit OwnHandle(std::FILE* file) : ZW_FILE{&variable, 0}, variable(file) {}
    std::FILE* variable;
};

// The order is fixed by the indexes with which zw_out to zw_null are set below.
ZW_FILE standardHandles[] = {
    {&zovout, 0}, {&zoverr, 0}, {&zovin, 0}, {&zovprom, 0}, {&zovnullstream, 0}};

bool isStandard(const ZW_FILE* file) {
    for (const ZW_FILE& handle : standardHandles)
        if (file == &handle) return true;
    return false;
}

std::FILE* streamOf(const ZW_FILE* file) {
    // Null stands for four cases: no handle, a foreign one, a released one, and a variable that
    // holds no stream.
    return file && file->foreign == 0 && file->stream ? *file->stream : nullptr;
}

/// Applies an operation to the handle's stream, or gives the value of a refused handle.
template <typename Operation, typename Result>
Result apply(const ZW_FILE* file, Result refused, Operation operation) {
    std::FILE* stream = streamOf(file);
    return stream ? operation(stream) : refused;
}

// Takes over the stream. If there is no memory for the handle, the stream is closed here, as the
// caller has no way to reach it. errno is set after fclose, which may change it; after a failed
// open it keeps the reason of that failure.
ZW_FILE* newHandle(std::FILE* stream) {
    if (!stream) return nullptr;
    if (auto* handle = new (std::nothrow) OwnHandle(stream)) return handle;
    std::fclose(stream);
    errno = ENOMEM;
    return nullptr;
}

// A standard handle is static and must not be deleted; it is only cut off from its variable, and
// calls on it are refused from then on. Others are deleted as OwnHandle, the type they were
// allocated with.
void release(ZW_FILE* file) {
    file->stream = nullptr;
    if (!isStandard(file)) delete static_cast<OwnHandle*>(file);
}

/// The tool's streams must not stay on one that is closed.
void forget(const std::FILE* closed) {
    // The null stream is replaced first, because the loop hands it to the other variables.
    if (zovnullstream == closed) zovnullstream = std::fopen("/dev/null", "r+");
    // More than one variable may hold the same stream, so the loop doesn't stop at the first
    // match.
    for (std::FILE** stream : {&zovout, &zoverr, &zovin, &zovprom})
        if (*stream == closed) *stream = zovnullstream;
}

[[noreturn]] void refuseToServe(std::FILE* stream, const char* operation, const char* message) {
    if (stream) std::fputs(message, stream);
    // abort needn't write out buffered text, so all streams are flushed before it.
    std::fflush(nullptr);
    std::fprintf(stderr, "zovtaq_stdio: %s: Assertion failed.\n", operation);
    std::abort();
}

/// For the calls that are not provided.
[[noreturn]] void notImplemented(const char* operation, const char* text) {
    refuseToServe(streamOf(zw_err), operation, (std::string(operation) + text).c_str());
}

}  // namespace

ZW_FILE* zw_out = &standardHandles[0];
ZW_FILE* zw_err = &standardHandles[1];
ZW_FILE* zw_in = &standardHandles[2];
ZW_FILE* zw_prompt = &standardHandles[3];
ZW_FILE* zw_null = &standardHandles[4];

ZW_FILE* ZW_fopen(const char* path, const char* mode) { return newHandle(std::fopen(path, mode)); }
ZW_FILE* ZW_tmpfile() { return newHandle(std::tmpfile()); }

ZW_FILE* ZW_freopen(const char* path, const char* mode, ZW_FILE* file) {
    std::FILE* stream = streamOf(file);
    if (!stream) {
        errno = EBADF;
        return nullptr;
    }
    // The old handle is gone whether or not reopening works, so the caller must go on with the
    // returned one. The stream had to be fetched before this.
    release(file);
    std::FILE* reopened = std::freopen(path, mode, stream);
    // freopen closes the old stream even when it fails. When it succeeds the stream stays the same
    // object, so variables that hold it remain valid.
    if (!reopened) forget(stream);
    return newHandle(reopened);
}

int ZW_fclose(ZW_FILE* file) {
    std::FILE* stream = streamOf(file);
    if (!stream) return -1;
    release(file);
    // The tool's variables are moved away first, so that none is left on a closed stream.
    forget(stream);
    return std::fclose(stream);
}

// No handle at all means all open streams, as with fflush; a handle that is refused gives -1.
int ZW_fflush(ZW_FILE* file) { return file ? apply(file, -1, std::fflush) : std::fflush(nullptr); }

void ZW_setbuf(ZW_FILE* file, char* buffer) {
    if (std::FILE* stream = streamOf(file)) std::setbuf(stream, buffer);
}
void ZW_setvbuf(ZW_FILE* file, char* buffer, int mode, size_t size) {
    if (std::FILE* stream = streamOf(file)) std::setvbuf(stream, buffer, mode, size);
}

int ZW_fprintf(ZW_FILE* file, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int count = ZW_vfprintf(file, format, arguments);
    va_end(arguments);
    return count;
}
// ZW_fprintf, ZW_printf and ZW_vprintf all end here, so a refused handle gives -1 for each of
// them.
int ZW_vfprintf(ZW_FILE* file, const char* format, va_list arguments) {
    std::FILE* stream = streamOf(file);
    return stream ? std::vfprintf(stream, format, arguments) : -1;
}
int ZW_printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int count = ZW_vfprintf(zw_out, format, arguments);
    va_end(arguments);
    return count;
}
int ZW_vprintf(const char* format, va_list arguments) {
    return ZW_vfprintf(zw_out, format, arguments);
}
// The buffer must have room for the whole text and its terminating zero, as no size is passed.
int ZW_sprintf(char* buffer, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int count = std::vsprintf(buffer, format, arguments);
    va_end(arguments);
    return count;
}
int ZW_vsprintf(char* buffer, const char* format, va_list arguments) {
    return std::vsprintf(buffer, format, arguments);
}

// The usual C libraries define EOF as -1, so a refused handle reads like the end of a file.
int ZW_fgetc(ZW_FILE* file) { return apply(file, -1, std::fgetc); }
int ZW_getc(ZW_FILE* file) { return apply(file, -1, std::fgetc); }
int ZW_getchar() { return ZW_getc(zw_in); }
char* ZW_fgets(char* buffer, int size, ZW_FILE* file) {
    std::FILE* stream = streamOf(file);
    return stream ? std::fgets(buffer, size, stream) : nullptr;
}
int ZW_ungetc(int character, ZW_FILE* file) {
    return apply(file, -1, [=](std::FILE* stream) { return std::ungetc(character, stream); });
}
int ZW_fputc(int character, ZW_FILE* file) {
    return apply(file, -1, [=](std::FILE* stream) { return std::fputc(character, stream); });
}
int ZW_putc(int character, ZW_FILE* file) { return ZW_fputc(character, file); }
int ZW_putchar(int character) { return ZW_fputc(character, zw_out); }
int ZW_fputs(const char* text, ZW_FILE* file) {
    return apply(file, -1, [=](std::FILE* stream) { return std::fputs(text, stream); });
}
// Goes through fputs, so no newline is added to the text.
int ZW_puts(const char* text) { return ZW_fputs(text, zw_out); }
size_t ZW_fread(void* buffer, size_t size, size_t count, ZW_FILE* file) {
    std::FILE* stream = streamOf(file);
    // A refused handle counts as no items read, which callers see as a short read.
    return stream ? std::fread(buffer, size, count, stream) : 0;
}
size_t ZW_fwrite(const void* buffer, size_t size, size_t count, ZW_FILE* file) {
    std::FILE* stream = streamOf(file);
    return stream ? std::fwrite(buffer, size, count, stream) : 0;
}

int ZW_fgetpos(ZW_FILE* file, std::fpos_t* position) {
    return apply(file, -1, [=](std::FILE* stream) { return std::fgetpos(stream, position); });
}
int ZW_fsetpos(ZW_FILE* file, const std::fpos_t* position) {
    return apply(file, -1, [=](std::FILE* stream) { return std::fsetpos(stream, position); });
}
int ZW_fseek(ZW_FILE* file, long offset, int origin) {
    return apply(file, -1, [=](std::FILE* stream) { return std::fseek(stream, offset, origin); });
}
// The type of the refused value is also the type apply returns: with a plain -1 the position would
// be narrowed to int.
long ZW_ftell(ZW_FILE* file) { return apply(file, -1L, std::ftell); }
void ZW_rewind(ZW_FILE* file) {
    if (std::FILE* stream = streamOf(file)) std::rewind(stream);
}
void ZW_clearerr(ZW_FILE* file) {
    if (std::FILE* stream = streamOf(file)) std::clearerr(stream);
}
// The -1 of a refused handle counts as true, so a loop that waits for the end of the file stops.
int ZW_feof(ZW_FILE* file) { return apply(file, -1, std::feof); }
int ZW_ferror(ZW_FILE* file) { return apply(file, -1, std::ferror); }

int ZW_remove(const char* path) { return std::remove(path); }
int ZW_rename(const char* from, const char* to) { return std::rename(from, to); }
void ZW_perror(const char* text) { std::perror(text); }

/// The name is free when it is returned, as with tmpnam, for which linkers warn.
char* ZW_tmpnam(char* buffer) {
    // Used when the caller passes no buffer; the next such call overwrites the name.
    static char own[L_tmpnam];
    // The name takes 16 characters with its terminating zero, which a caller's buffer must hold.
    // mkstemp replaces the six X in place.
    char* name = std::strcpy(buffer ? buffer : own, "/tmp/fileXXXXXX");
    // Creating the file is how a free name is found; the file is then closed and removed, as only
    // the name is wanted.
    const int file = mkstemp(name);
    if (file < 0) return nullptr;
    close(file);
    unlink(name);
    return name;
}

int ZW_fscanf(ZW_FILE* file, const char*, ...) {
    // A refused handle still fails in the ordinary way; only a usable one leads to the abort.
    if (!streamOf(file)) return -1;
    notImplemented("ZW_fscanf", " not yet implemented.\n");
}
int ZW_vfscanf(ZW_FILE* file, const char*, va_list) {
    if (!streamOf(file)) return -1;
    notImplemented("ZW_vfscanf", " not yet implemented.\n");
}
int ZW_scanf(const char*, ...) {
    if (!streamOf(zw_in)) return -1;
    notImplemented("ZW_scanf", " not yet implemented.\n");
}
int ZW_vscanf(const char*, va_list) {
    if (!streamOf(zw_in)) return -1;
    notImplemented("ZW_vscanf", " not yet implemented.\n");
}
// There is no handle to refuse here, so every call ends the process.
int ZW_sscanf(const char*, const char*, ...) {
    notImplemented("ZW_sscanf", " not yet implemented.\n");
}
int ZW_vsscanf(const char*, const char*, va_list) {
    notImplemented("ZW_vsscanf", " not yet implemented.\n");
}
int ZW_snprintf(char*, size_t, const char*, ...) {
    notImplemented("ZW_snprintf", " not implemented.\n");
}
int ZW_vsnprintf(char*, size_t, const char*, va_list) {
    notImplemented("ZW_vsnprintf", " not implemented.\n");
}
char* ZW_gets(char*) {
    refuseToServe(zoverr, "ZW_gets", "Do not use ZW_gets. Use ZW_fgets instead.\n");
}
