/// The interpreter, in a program that is built like the module: the sanitizers must be there from
/// the start.
#define PY_SSIZE_T_CLEAN
#include <Python.h>

#pragma GCC visibility push(default)
extern "C" {

/// What the interpreter and the plot package's fonts lose isn't ours. All that the module allocates
/// is also called by the interpreter, but not from so few calls away.
const char* __asan_default_options() { return "malloc_context_size=6"; }
const char* __lsan_default_suppressions() { return "leak:libpython\nleak:libfontconfig"; }
}
#pragma GCC visibility pop

int main(int argc, char** argv) { return Py_BytesMain(argc, argv); }
