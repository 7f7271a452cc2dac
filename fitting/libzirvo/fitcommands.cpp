/*
 * Turns the commands for fits, statistics, methods and chains into settings of the one global Fit
 * or into calls of it. Each hands its work to carriedOut and returns the result, and settings stay
 * for later fits and chains.
 */
#include "commands.h"
#include "statistics.h"
#include "words.h"

using namespace zirvo;

int QXGlobal::doFit(const Words&) {
    return carriedOut([] { QXContainer::fit->perform(); });
}

int QXGlobal::doStatistic(const Words& words) {
    return carriedOut([&] {
        std::string names;
        for (const std::string& name : statisticNames())
            names += (names.empty() ? "" : " | ") + name;
        requireWords(words, 2, 2, "statistic " + names);
        if (!findStatistic(words[1])) throw YellowAlert("The command is: statistic " + names);
        // Stored only after the test, as Fit uses the statistic of this name without one.
        QXContainer::fit->statisticName = words[1];
    });
}

int QXGlobal::doMethod(const Words& words) {
    return carriedOut([&] {
        Fit& fit = *QXContainer::fit;
        const std::string form = "method " + fit.methodName + " [ITERATIONS [PRECISION]]";
        requireWords(words, 2, 4, form);
        const int iterations = words.size() > 2 ? countIn(words[2]) : fit.iterations;
        const double precision = words.size() > 3 ? numberIn(words[3]) : fit.precision;
        // Everything is tested before anything is set, so a wrong precision leaves the iterations
        // alone, too. Numbers left out keep their present values.
        if (words[1] != fit.methodName || iterations < 1 || precision <= 0)
            throw YellowAlert("The command is: " + form);
        fit.iterations = iterations;
        fit.precision = precision;
    });
}

int QXGlobal::doChain(const Words& words) {
    return carriedOut([&] {
        const char* form = "chain length N, chain burn N, or chain run FILE";
        requireWords(words, 3, 3, form);
        Fit& fit = *QXContainer::fit;
        // A burn of 0 is allowed, but a length of 0 ends in the message below.
        if (words[1] == "run")
            fit.runChain(words[2]);
        else if (words[1] == "burn")
            fit.chainBurn = countIn(words[2]);
        else if (words[1] == "length" && countIn(words[2]) > 0)
            fit.chainLength = countIn(words[2]);
        else
            throw YellowAlert(std::string("The command is: ") + form);
    });
}
