/// Start-up and shut-down of the older tools.
///
///     int main(int argc, char** argv) {
///         int status = zovtaq_init(argc, argv);
///         if (status == 0) status = run();
///         return zovtaq_close(status);
///     }
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Sets the tool's name, directs the streams of zwio.h, opens the parameter file and takes chatter,
/// clobber and history from it. Returns 0 or the first failure, which also stands on the error
/// stack.
int zovtaq_init(int argc, char** argv);

/// Saves the parameter file and, for a status other than 0, reports the errors and the status.
/// Returns the status to exit with.
int zovtaq_close(int status);
}
#pragma GCC visibility pop
