/// The streams that the older tools write to, as the environment directs them: a pipeline can
/// silence, merge or divert a tool's output with ZOVTAQOUTPUT, ZOVTAQERROR, ZOVTAQPROMPT and
/// ZOVTAQNOQUERY.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <cstdio>

#pragma GCC visibility push(default)
extern "C" {

// They stand on the standard streams from the start; ZWIO_init directs them.
extern std::FILE* zovout;
extern std::FILE* zoverr;
extern std::FILE* zovprom;  ///< for questions to the user
extern std::FILE* zovin;
extern std::FILE* zovnullstream;  ///< what is written here is lost

/// The tool's chatter level; negative when it has none.
extern int zovtaq_chatpar;

/// Directs the streams. Returns 0, or the error number of a redirection that failed; its stream
/// then has a substitute.
int ZWIO_init();

/// Writes on zovout if the level is at most the tool's chatter. Returns the number of characters.
int zovtaq_chat(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
int zovtaq_printf(const char* format, ...) __attribute__((format(printf, 1, 2)));
/// Writes on zovprom.
int qmb_printf(const char* format, ...) __attribute__((format(printf, 1, 2)));

/// An environment variable as this process first saw it, or as ZW_setenv has set it since; null
/// when it is unset. The text belongs to the library.
char* ZW_getenv(const char* name);
/// Changes what ZW_getenv returns, not the environment. A null value brings the environment's back.
char* ZW_setenv(const char* name, const char* value);

// One line of text; a null text writes nothing.
void zovtaq_f77echo(const char* text);
void zovtaq_f77err(const char* text);
void zovtaq_f77chat(int level, const char* text);
// The same with arguments by address and texts of fixed length, padded with blanks.
void zwecho_(const char* text, int length);
void zwerr_(const char* text, int length);
void zwchat_(const int* level, const char* text, int length);

// --- Standard I/O on handles ---

/// A handle reads its stream from a variable at each call, so that the five standard ones follow
/// the variables above.
struct ZW_FILE {
    std::FILE** stream;
    std::uint64_t foreign;  ///< not 0: another library's handle, which every call refuses
};
extern ZW_FILE *zw_out, *zw_err, *zw_in, *zw_prompt, *zw_null;

// These do what their namesakes do. A refused handle gives -1, null or 0, as a failure would.
ZW_FILE* ZW_fopen(const char* path, const char* mode);
ZW_FILE* ZW_tmpfile();
/// Returns a new handle; the old one is gone, unless it is a standard handle.
ZW_FILE* ZW_freopen(const char* path, const char* mode, ZW_FILE* file);
int ZW_fclose(ZW_FILE* file);
int ZW_fflush(ZW_FILE* file);
void ZW_setbuf(ZW_FILE* file, char* buffer);
void ZW_setvbuf(ZW_FILE* file, char* buffer, int mode, size_t size);

int ZW_fprintf(ZW_FILE* file, const char* format, ...) __attribute__((format(printf, 2, 3)));
int ZW_vfprintf(ZW_FILE* file, const char* format, va_list arguments);
int ZW_printf(const char* format, ...) __attribute__((format(printf, 1, 2)));
int ZW_vprintf(const char* format, va_list arguments);
int ZW_sprintf(char* buffer, const char* format, ...) __attribute__((format(printf, 2, 3)));
int ZW_vsprintf(char* buffer, const char* format, va_list arguments);

int ZW_fgetc(ZW_FILE* file);
int ZW_getc(ZW_FILE* file);
int ZW_getchar();
char* ZW_fgets(char* buffer, int size, ZW_FILE* file);
int ZW_ungetc(int character, ZW_FILE* file);
int ZW_fputc(int character, ZW_FILE* file);
int ZW_putc(int character, ZW_FILE* file);
int ZW_putchar(int character);
int ZW_fputs(const char* text, ZW_FILE* file);
/// Adds no newline.
int ZW_puts(const char* text);
size_t ZW_fread(void* buffer, size_t size, size_t count, ZW_FILE* file);
size_t ZW_fwrite(const void* buffer, size_t size, size_t count, ZW_FILE* file);

int ZW_fgetpos(ZW_FILE* file, std::fpos_t* position);
int ZW_fsetpos(ZW_FILE* file, const std::fpos_t* position);
int ZW_fseek(ZW_FILE* file, long offset, int origin);
long ZW_ftell(ZW_FILE* file);
void ZW_rewind(ZW_FILE* file);
void ZW_clearerr(ZW_FILE* file);
int ZW_feof(ZW_FILE* file);
int ZW_ferror(ZW_FILE* file);

int ZW_remove(const char* path);
int ZW_rename(const char* from, const char* to);
char* ZW_tmpnam(char* buffer);
void ZW_perror(const char* text);

// Not provided: each says so and aborts the program.
int ZW_fscanf(ZW_FILE* file, const char* format, ...);
int ZW_vfscanf(ZW_FILE* file, const char* format, va_list arguments);
int ZW_scanf(const char* format, ...);
int ZW_vscanf(const char* format, va_list arguments);
int ZW_sscanf(const char* text, const char* format, ...);
int ZW_vsscanf(const char* text, const char* format, va_list arguments);
int ZW_snprintf(char* buffer, size_t size, const char* format, ...);
int ZW_vsnprintf(char* buffer, size_t size, const char* format, va_list arguments);
char* ZW_gets(char* buffer);
}
#pragma GCC visibility pop
