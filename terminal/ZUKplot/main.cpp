/// Shows the plots that other programs send to its access point, "zuk" or what ZUK_DISPLAY names.
/// Without a display it keeps them.

#include <tk.h>
#include <xpa.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "drawing.h"
#include "messages.h"
#include "widgetaccess/widgetaccess.h"
#include "zukclient.h"

namespace {

/// The widget's Tcl library stands beside the suite's others.
void setLibrary() {
    const auto program = std::filesystem::read_symlink("/proc/self/exe");
    const auto library = program.parent_path().parent_path() / "lib" / "zuk";
    setenv("ZUK_LIBRARY", library.c_str(), 0);
}

bool openWindow(Tcl_Interp* interpreter) {
    const char* display = std::getenv("DISPLAY");
    return display && *display && Tk_Init(interpreter) == TCL_OK;
}

}  // namespace

int main(int, char** argv) {
    setLibrary();
    if (!widgetaccess::restrictToUser()) return 1;
    Tcl_FindExecutable(argv[0]);
    Tcl_Interp* interpreter = Tcl_CreateInterp();
    if (Tcl_Init(interpreter) != TCL_OK) {
        std::fprintf(stderr, "ZUKplot: %s\n", Tcl_GetStringResult(interpreter));
        return 1;
    }
    const bool hasWindow = openWindow(interpreter);
    zukplot::createMessageCommands(interpreter);
    zukplot::createDrawingCommands(interpreter);
    if (Zukclient_Init(interpreter) != TCL_OK) {
        std::fprintf(stderr, "ZUKplot: %s\n", Tcl_GetStringResult(interpreter));
        return 1;
    }
    // Messages wake the poll at once; the window's events wait for its end.
    constexpr int longestWait = 20;  // ms
    while (!hasWindow || Tk_GetNumMainWindows() > 0) {
        XPAPoll(longestWait, 1);
        while (Tcl_DoOneEvent(TCL_ALL_EVENTS | TCL_DONT_WAIT)) continue;
    }
    return 0;
}
