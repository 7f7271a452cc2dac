/// Selects events: an interactive shell, or a run of a script.

#include <tcl.h>

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>

#include "core.h"
#include "defaultlog/defaultlog.h"
#include "jyv.h"
#include "libjyv/messages.h"
#include "plovark.h"
#include "selectioncore.h"
#include "session.h"
#include "ucl.h"

using plovark::Session;

namespace {

/// The command list and tables lie beside the program.
void findInstallation() {
    std::error_code failed;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", failed);
    // For "/opt/x/bin/plovark" this gives "/opt/x", to which core.cpp adds the folder "bin". The 0
    // keeps a value that the user has set.
    setenv("QUVELS", program.parent_path().parent_path().c_str(), 0);
}

void startShell(const char* program) {
    // Tcl wants this call before an interpreter is made.
    Tcl_FindExecutable(program);
    jlv_interp = Tcl_CreateInterp();
    if (Tcl_Init(jlv_interp) != TCL_OK) jyv::error(Tcl_GetStringResult(jlv_interp));
    Common_AppInit();
    plovopenlog(defaultlog::pathFor("plovark").c_str());
}

/// A command may go on over several lines.
std::optional<std::string> readCommand() {
    std::optional<std::string> command = Session::current().input.read(jlv_pfix);
    // "foreach i $list {" is incomplete, so lines are added until the brace is closed. If the
    // input ends before that, the unfinished text goes to Tcl as it is, which reports the error.
    while (command && !Tcl_CommandComplete(command->c_str())) {
        const std::optional<std::string> more = Session::current().input.read(">");
        if (!more) break;
        *command += '\n' + *more;
    }
    return command;
}

/// A script ends with its first error: its next lines may be answers for the failed command.
void work(bool isScript) {
    plov_control_ = isScript;
    while (!Session::current().isOver()) {
        // Counts continuation lines and answers too. If 12 lines were read before and a failing
        // command took 3, the record goes back to 12, and a saved script doesn't repeat the
        // failure.
        const std::size_t linesBefore = Session::current().input.linesRead();
        const std::optional<std::string> command = readCommand();
        if (!command) return;
        const int code = Tcl_Eval(jlv_interp, command->c_str());
        const std::string result = Tcl_GetStringResult(jlv_interp);
        if (code == TCL_ERROR)
            jyv::error(result);
        else if (!result.empty())
            writelog(result.c_str(), 5);
        // A command can fail in two ways: Tcl returns an error, or plov_proc_command_ has caught
        // an exception and raised the flag.
        if (code != TCL_ERROR && !plovark::isErrorPending()) continue;
        if (isScript) return;
        Session::current().input.forgetBehind(linesBefore);
        // Otherwise the next command would count as failed, however it went.
        plovark::forgetError();
    }
}

void endShell() {
    plovcloselog();
    Tcl_DeleteInterp(jlv_interp);
    Tcl_Finalize();
}

int run(int argc, char** argv) {
    const std::string script = argc > 1 ? argv[1] : "";
    // An argument must begin with "@": "@night.txt" runs the script "night.txt".
    if (argc > 2 || (argc > 1 && !script.starts_with('@'))) {
        std::fprintf(stderr, "Usage: %s [@script]\n", argv[0]);
        return 1;
    }
    // Read before the shell starts, so an unreadable script ends the program early.
    if (!script.empty()) Session::current().input.startScript(script.substr(1));
    const int all = 10;
    morvek_(&all, &all);
    // The count of 1 passes on the program's name alone and keeps the script argument out.
    OpenDefaultPF(1, argv);
    startShell(argv[0]);
    work(!script.empty());
    endShell();
    CloseDefaultPF();
    // work() returns normally even when an error has stopped a script, so the exit code has to
    // come from the recorded status.
    return jyv::programStatus() ? 1 : 0;
}

}  // namespace

int main(int argc, char** argv) {
    jyv::setTaskName("plovark");
    // Has to come before run(), since the session hands out the variable's name when the shell
    // starts.
    findInstallation();
    try {
        return run(argc, argv);
    } catch (const std::exception& error) {
        jyv::error(error.what());
        return 1;
    }
}
