/// Plots the calorimeter's events: the sky, the detector and the counts of its pixels.

#include "zandrok.h"
#include "zwinitrun/olderrun.h"

int main(int argc, char** argv) {
    return zwinitrun::runOlderTool(argc, argv, [] {
        if (const int status = zhvqlp_()) throw zwinitrun::ReportedFailure{status};
    });
}
