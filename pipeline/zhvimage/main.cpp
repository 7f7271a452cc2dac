/// Makes an image of the calorimeter's events.

#include "zandrok.h"
#include "zwinitrun/olderrun.h"

int main(int argc, char** argv) {
    return zwinitrun::runOlderTool(argc, argv, [] {
        if (const int status = zhvimage()) throw zwinitrun::ReportedFailure{status};
    });
}
