/// Plots the columns of a file of numbers.

#include <cstdio>
#include <filesystem>
#include <iomanip>
#include <sstream>
#include <string>
#include <vector>

#include "libjyv/gtbuf.h"
#include "libjyv/jyv.h"
#include "libjyv/messages.h"
#include "libvkb/vkb.h"

namespace {

constexpr int dataRoom = 2097152, columnRoom = 1024;
constexpr int commandRoom = 1000, commandLength = 100, nameRoom = 256;

/// A name may begin like a command, or have blanks.
void takeAsFile(const char* name) {
    std::error_code ignored;
    if (!std::filesystem::exists(name, ignored)) return;
    std::ostringstream word;
    word << std::quoted(name, '"', '"');
    const std::string line = word.str();
    gtbufsetcmdline_(line.data(), static_cast<int>(line.size()));
}

/// One file, read and plotted. Negative when the user wants another one.
int plotFile(std::vector<float>& data) {
    std::vector<int> errorFlags(columnRoom);
    std::string commands(commandRoom * commandLength, ' '), file(nameRoom, ' ');
    int flag = 0, flag2 = 0, columnLength = 0, rows = 0, columns = 0, commandCount = 0, status = 0;
    rdjqm_(&flag, &flag2, file.data(), data.data(), &dataRoom, errorFlags.data(), &columnRoom,
           &columnLength, &rows, &columns, commands.data(), &commandRoom, &commandCount, &status,
           nameRoom, commandLength);
    if (status != 0) return status > 0 ? 1 : 0;
    if (rows < 1) {
        std::puts(" No data found.");
        return 1;
    }
    vkb_(data.data(), errorFlags.data(), &columnLength, &rows, &columns, commands.data(),
         &commandCount, &status, commandLength);
    return status;
}

}  // namespace

int main(int argc, char** argv) {
    jyv::setTaskName("jqm");
    if (argc > 1) takeAsFile(argv[1]);
    std::vector<float> data(dataRoom);
    int status = 0;
    do status = plotFile(data);
    while (status < 0);
    constexpr int length = 3;
    edicom_("off", &length, length);
    // A plot that failed has told so, and raised the program's status.
    return status != 0 || jyv::programStatus() != 0;
}
