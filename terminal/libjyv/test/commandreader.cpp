// Shows the lines that it gets, and carries out a few that are calls for the library.
#include <cstdio>
#include <string>

#include "gtbuf.h"

namespace {

// Each call takes the next word of the current command, so the order of calls matters.
std::string word() {
    char text[100];
    int length = 0;
    gtchar_(text, &length, sizeof text);
    return {text, static_cast<std::size_t>(length)};
}

std::string rest() {
    char text[1000];
    int length = 0;
    gtrest_(text, &length, sizeof text);
    return {text, static_cast<std::size_t>(length)};
}

void load(int count) {
    std::string lines;
    for (int i = 1; i <= count; ++i) lines += i < 10 ? "line  " : "line 1";
    int leftOut = 0;
    ldbuf_(lines.c_str(), &count, &leftOut, 6);
    std::printf("without room: %d\n", leftOut);
}

void call(const std::string& line) {
    const int one = 1;
    int leftOut = 0;
    ldbuf_(line.c_str(), &one, &leftOut, static_cast<int>(line.size()));
}

void readNumbers() {
    // Values of -1 show afterwards which numbers a call left alone.
    int whole = -1, status[3];
    float real = -1;
    double longer = -1;
    gtint_(&whole, &status[0]);
    gtreal_(&real, &status[1]);
    gtdble_(&longer, &status[2]);
    // 17 digits are enough to tell any two doubles apart.
    std::printf("%d %g %.17g, %d%d%d\n", whole, real, longer, status[0], status[1], status[2]);
}

}  // namespace

int main() {
    const std::string prompt = "ask>";
    const int yes = 1;
    // A positive status is shown and reading goes on; a negative one is shown too, and then ends
    // the loop.
    for (int status = 0; status >= 0;) {
        gtbuf_(prompt.c_str(), &status, 4);
        if (status) {
            std::printf("status %d\n", status);
            continue;
        }
        int level = 0, held = 0;
        gtlev_(&level);
        // Taken before the branches, so that rest() gives just what stands behind the first word.
        const std::string command = word();
        if (command == "load")
            load(std::stoi(word()));
        else if (command == "warn")
            stwarn_(&yes);
        else if (command == "numbers")
            readNumbers();
        else if (command == "hold")
            ldbuf1_("held", &held, 4);
        else if (command == "plainnames")
            xsetin_("", 0);
        else if (command == "call")
            call(rest());
        else
            std::printf("%d: [%s|%s]\n", level, command.c_str(), rest().c_str());
    }
}
