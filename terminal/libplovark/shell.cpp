#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "cfaces/cfaces.h"
#include "jyv.h"
#include "plovark.h"
#include "selectioncore.h"
#include "tcltext.h"

int ftout_buffer = 0;
char jlv_pfix[256] = "";
const char* othercmd[] = {"lparm", "xlog", "script", "lcmd", "term"};
int nothercmd = 5;

namespace {

constexpr int mostCommands = 100, commandRoom = 17;
constexpr int pendingError = 506, tableStatus = 507, argumentCount = 515;

int& number(int element) { return plov3i_.elements[element - 1]; }

std::string variable(const char* name, const char* otherwise) {
    const char* value = Tcl_GetVar(jlv_interp, name, TCL_GLOBAL_ONLY);
    return value ? value : otherwise;
}

void setPrompt() {
    const std::string prompt = tcltext::list({"puts", "-nonewline", jlv_pfix});
    Tcl_SetVar(jlv_interp, "tcl_prompt1", prompt.c_str(), TCL_GLOBAL_ONLY);
    Tcl_SetVar(jlv_interp, "jlv_prompt", jlv_pfix, TCL_GLOBAL_ONLY);
}

void takeSettings() {
    ftout_buffer = std::atoi(variable("quvel_out_buffer", "0").c_str());
    setterm(6);
    const std::string window = variable("qlorp_window", " "), shade = variable("qlorp_isbkg", " ");
    const int hasViewer = variable("using_qj", " ").starts_with("yes");
    xset_qlorpwin_(window.c_str(), shade.c_str(), &hasViewer, static_cast<int>(window.size()),
                   static_cast<int>(shade.size()));
}

std::string commandName(std::string line) {
    line.resize(std::min(line.find_first_of(" \t"), line.size()));
    std::erase(line, '*');
    line.resize(std::min<std::size_t>(line.size(), commandRoom - 2));
    while (line.size() > 1 && line.ends_with('@')) line.pop_back();
    return line;
}

std::vector<std::string> commandNames(int* status) {
    char names[mostCommands][commandRoom];
    int count = 0;
    plov_read_cmd(names, &count, status);
    return {names, names + count};
}

/// Where a table lies whose name begins like this.
std::string tablePath(const std::string& start) {
    std::string path = start + cfaces::fromPadded(plov_zjk_.stem, sizeof plov_zjk_.stem);
    path.resize(4096, ' ');
    ptend_(plov_zjk_.folderVariable, plov_zjk_.folder, path.data(), sizeof plov_zjk_.folderVariable,
           sizeof plov_zjk_.folder, static_cast<int>(path.size()));
    return path.substr(0, path.find_last_not_of(' ') + 1);
}

bool loadTables() {
    const struct {
        void (*load)(const char* file, int* status, int length);
        std::string path;
    } tables[] = {
        {zjktbldcm_, tablePath("t") + ".cmd1"},
        {tbldkw1_, tablePath("t") + ".kw"},
        {tbldky_, tablePath("t") + ".key"},
        {tbldal_, tablePath("") + ".udc1"},
    };
    constexpr int nameRoom = 255;
    for (const auto& [load, path] : tables) {
        const std::string name = cfaces::padded(path, nameRoom);
        load(name.c_str(), &number(tableStatus), static_cast<int>(name.size()));
        if (number(tableStatus)) return false;
    }
    return true;
}

}  // namespace

int Common_AppInit() {
    takeSettings();
    int length = 0;
    std::string prefix(255, ' ');
    plov_init_(prefix.data(), &length, static_cast<int>(prefix.size()));
    prefix.resize(std::clamp<std::size_t>(length, 0, prefix.size()));
    cfaces::toTerminated(prefix, jlv_pfix, sizeof jlv_pfix);
    setPrompt();

    int status = 0;
    const std::vector<std::string> names = commandNames(&status);
    if (status) {
        std::fputs("Error in read in the available plovark commands \n", stderr);
        return TCL_OK;
    }
    // The library's index needs Tcl's own commands, of which one may take the name.
    Tcl_Eval(jlv_interp, "catch auto_load_index");
    Tcl_ResetResult(jlv_interp);
    for (const std::string& name : names)
        if (!name.empty()) Tcl_CreateCommand(jlv_interp, name.c_str(), JLVCmd, nullptr, nullptr);
    Tcl_CmdProc* const own[] = {JLVLparm, JLVXlog, JLVScript, JLVLcmd, JLVTerm};
    for (int i = 0; i < nothercmd; ++i)
        Tcl_CreateCommand(jlv_interp, othercmd[i], own[i], nullptr, nullptr);
    return TCL_OK;
}

void plov_init_(char* prefix, int* prefixLength, int room) {
    plov_common_init_(prefix, prefixLength, room);
    if (!loadTables()) return;
    ldpospar_("PLOVARK_INIT", 12);
    plov_set_control_();
}

int plov_read_cmd(char (*names)[commandRoom], int* count, int* status) {
    *count = 0;
    *status = 1;
    const char* folder = std::getenv("QUVELS");
    if (!folder) {
        c_fcerr("The Enviroment variable of QUVELS is not defined. ");
        return *status;
    }
    const std::string name = std::string(folder) + "/bin/tplovark.cmd";
    std::ifstream file(name);
    if (!file) {
        c_fcerr(("Can not find the file: " + name + ". ").c_str());
        return *status;
    }
    for (std::string line; *count < mostCommands && std::getline(file, line); ++*count)
        cfaces::toTerminated(commandName(line), names[*count], commandRoom);
    return *status = 0;
}

void plov_cmd_(const char* command, const int* count, int length) {
    if (const int error = std::exchange(number(pendingError), 0)) {
        char line[64];
        const int written = std::snprintf(line, sizeof line, "Error in Plovark, no. %4d", error),
                  level = 7;
        xwrite_(line, &level, written);
        if (plov_control_) std::exit(1);
        return;
    }
    number(argumentCount) = *count;
    const int isBatch = 0, isParsed = 1;
    plov_proc_command_(command, &isBatch, &isParsed, length);
    plov_set_control_();
}

int JLVCmd(ClientData, Tcl_Interp*, int count, const char* words[]) {
    std::string echo = jlv_pfix;
    for (int i = 0; i < count; ++i) echo += std::string(" ") + words[i];
    writelog(echo.c_str(), -2);

    std::string name = words[0];
    name.resize(16, ' ');
    upc_(name.data(), 16);
    ldpospar_(name.c_str(), 16);
    for (int i = 1; i < count; ++i)
        ldcmdpar_(&i, words[i], static_cast<int>(std::string_view(words[i]).size()));
    const int arguments = count - 1;
    plov_cmd_(name.c_str(), &arguments, 16);
    return TCL_OK;
}

int JLVXlog(ClientData, Tcl_Interp*, int count, const char* words[]) {
    const std::string name = count > 1 ? words[1] : "plovark";
    if (name == "none" || name == "close" || name == "off")
        plovcloselog();
    else
        plovopenlog((name + ".log").c_str());
    return TCL_OK;
}

int JLVLparm(ClientData, Tcl_Interp*, int count, const char* words[]) {
    if (count > 1)
        prparm_(words[1], static_cast<int>(std::string_view(words[1]).size()));
    else
        writelog("Usage: lparm <cmd>", 5);
    return TCL_OK;
}

int JLVLcmd(ClientData, Tcl_Interp*, int, const char**) {
    int status = 0;
    std::string line;
    for (int i = 0; i < nothercmd; ++i) line += (i ? "," : "") + std::string(othercmd[i]);
    for (const std::string& name : commandNames(&status)) line += "," + name;
    writelog(line.c_str(), 5);
    return TCL_OK;
}

int JLVScript(ClientData, Tcl_Interp* interpreter, int count, const char* words[]) {
    if (count < 2) {
        writelog("Usage: script <script file>", 5);
        return TCL_OK;
    }
    const int code = Tcl_EvalFile(interpreter, words[1]);
    if (code == TCL_OK || code == TCL_ERROR) writelog(Tcl_GetStringResult(interpreter), 5);
    return code;
}

int JLVTerm(ClientData, Tcl_Interp*, int count, const char* words[]) {
    const std::string wanted = count > 1 ? words[1] : "on";
    if (wanted == "on") setterm(6);
    if (wanted == "off") setterm(3);
    return TCL_OK;
}
