/// Makes an image of the calorimeter's events.

#include "zandrok.h"
#include "zwinitrun/olderrun.h"

int main(int argc, char** argv) {
    return zwinitrun::runOlderTool(argc, argv, [] {
        const int status = zhvimage();
        // Two statuses of its own would be explained as CFITSIO's.
        if (status != 0)
            throw zwinitrun::ReportedFailure{status == 100 || status == 101 ? 1 : status};
    });
}
