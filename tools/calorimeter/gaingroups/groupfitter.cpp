/*
 * Reads the settings of a line search, checks them and fits one group of events with them. The
 * caller has to set uncertainties before readSearch, which drops the numbers of trials without it,
 * and fitWidth before check, which only then looks at the width parameters. fitGroup passes the
 * settings on to qorgain and adds the uncertainties when the fit itself has worked.
 */
#include "groupfitter.h"

#include <algorithm>
#include <cmath>

#include "libqorlog_1.0/report.h"
#include "parametervalues/steplimit.h"
#include "qorapp.h"

namespace gaingroups {
namespace {

/// The background by its first letter: NONE, CONST or SLOPE, in any case.
int parseBackground(const std::string& value) {
    // An empty value gives 0, which matches no case and ends in the failure below like an unknown
    // letter.
    switch (value.empty() ? 0 : value[0]) {
        case 'N':
        case 'n':
            return qorgain::noBackground;
        case 'C':
        case 'c':
            return qorgain::constantBackground;
        case 'S':
        case 's':
            return qorgain::slopingBackground;
    }
    fail("invalid value for background parameter; expecting NONE, CONST, or SLOPE");
}

double readFinite(const char* name) {
    const double value = qorapp::getParDouble(name);
    if (!std::isfinite(value)) fail(name + std::string(" parameter must be a finite number"));
    return value;
}

void requirePositive(const std::string& name, double value) {
    // The negation also refuses NaN, for which value > 0 is false.
    if (!(value > 0)) fail(name + " parameter must be greater than zero");
}

void checkTrials(const std::string& name, int trials) {
    // Each trial takes room in the memory, and in each row of the output if asked for.
    constexpr int enough = 20, most = 1000000;
    requirePositive(name, trials);
    if (trials > most) fail(name + " parameter must not exceed " + std::to_string(most));
    if (trials < enough)
        logInfo(2) << "small value of " << name << " parameter given (" << trials
                   << "); likelihood uncertainty may be inaccurate" << std::endl;
}

}  // namespace

void FitParameters::readSearch(double binWidth) {
    // These parameters count bins: a value of 4 with a binWidth of 0.25 becomes 1 channel.
    const auto inChannels = [&](const char* name) { return readFinite(name) * binWidth; };
    averageRadius = inChannels("avgwinrad");
    startWidth = inChannels("minwidth0");
    maxCycles = qorapp::getParInt("maxitcycle");
    convergence = readFinite("r2tol");
    shiftStep = inChannels("searchstepshift");
    maxShift = inChannels("maxdshift");
    shiftTolerance = inChannels("bisectolshift");
    widthStep = inChannels("searchstepwidth");
    maxWidthChange = inChannels("maxdwidth");
    widthTolerance = inChannels("bisectolwidth");
    minWidth = inChannels("minwidth");
    // Both are read even without uncertainties, so the parameters asked for are the same either
    // way; the braces fix their order.
    const int trials[] = {qorapp::getParInt("nerrshift"), qorapp::getParInt("nerrwidth")};
    shiftTrials = uncertainties ? trials[0] : 0;
    widthTrials = uncertainties ? trials[1] : 0;
    shiftReach = readFinite("shifterrfac");
    widthReach = readFinite("widtherrfac");
    background = parseBackground(qorapp::getParString("background"));
}

void FitParameters::check(const UncertaintyNames& names) const {
    using parametervalues::requireSteps;
    constexpr double mostSteps = 1e5;  // some seconds for each group
    requirePositive("searchstepshift", shiftStep);
    requirePositive("maxdshift", maxShift);
    // shiftStep is known to be positive by now, so the steps can be counted: a maxShift of 1e9
    // with a step of 1 would need 1e9 of them, far above mostSteps.
    requireSteps("maxdshift with searchstepshift", maxShift, shiftStep, mostSteps);
    requirePositive("bisectolshift", shiftTolerance);
    // Without a width fit these values are not checked and may be zero.
    if (fitWidth) {
        requirePositive("searchstepwidth", widthStep);
        requireSteps("maxdwidth with searchstepwidth", maxWidthChange, widthStep, mostSteps);
        requirePositive("bisectolwidth", widthTolerance);
    }
    if (!uncertainties) return;
    checkTrials(names.shiftTrials, shiftTrials);
    checkTrials(names.widthTrials, widthTrials);
    requirePositive(names.shiftReach, shiftReach);
    requirePositive(names.widthReach, widthReach);
}

bool fitGroup(const FitParameters& p, const std::vector<qorgain::EventData>& events, int count,
              qorgain::CalProfile& profile, double sigma, qorgain::FitResults& results) {
    // Stands before the fit so that it is done for a failed fit too, which returns early.
    if (p.uncertainties) qorgain::resetUncertainties(results);
    int status = 0;
    qorgain::fitEvents(events, count, profile, sigma, p.fitWidth, p.background, p.averageRadius,
                       p.startWidth, p.maxCycles, p.convergence, p.shiftStep, p.maxShift,
                       p.shiftTolerance, p.widthStep, p.minWidth, p.maxWidthChange,
                       p.widthTolerance, results, status);
    if (status != 0) {
        // The copy makes no room of its own: fittedProfile must already have at least as many
        // elements as the amplitudes.
        std::copy(profile.amplitude.begin(), profile.amplitude.end(),
                  results.fittedProfile.begin());
        return false;
    }
    if (!p.uncertainties) return true;
    // Shift and width are independent: when one array can't be constructed, its uncertainty is
    // skipped, the other is still tried, and the group counts as fitted.
    if (qorgain::constructShiftArray(results, 0.5, p.shiftReach)) {
        qorgain::computeLikelihoodShift(results);
        qorgain::computeChi2ShiftUncertainty(results);
    }
    if (p.fitWidth && qorgain::constructWidthArray(results, sigma, p.widthReach)) {
        qorgain::computeLikelihoodWidth(results);
        qorgain::computeChi2WidthUncertainty(results);
    }
    return true;
}

}  // namespace gaingroups
