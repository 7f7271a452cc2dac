#include "qortest.h"

#include <cmath>

#include "libqorlog_1.0/report.h"

using qorlog::logError;
using qorlog::logInfo;
using qorlog::logOut;

namespace qorgen {
namespace {

int testStatus = 0;

}  // namespace

void testReport(const LocalVars& test) {
    qorlog::OStream& verdict = test.passed ? logInfo(2) : logError();
    verdict << (test.passed ? "Passed: " : "Failed: ") << test.title;
    if (!test.detail.empty()) verdict << "\n    " << test.detail;
    verdict << std::endl;
    for (const std::string& note : test.notes) logInfo(2) << "   --- " << note << std::endl;
}

int finalReport() {
    if (testStatus == 0)
        logOut() << "Unit test PASSED" << std::endl;
    else
        logOut() << "Unit test FAILED  (Status: " << testStatus << ")" << std::endl;
    return testStatus;
}

int getTestStatus() { return testStatus; }

int setTestStatus(int status) {
    if (testStatus == 0) testStatus = status;
    return testStatus;
}

void resetTestStatus() { testStatus = 0; }

bool isEqual(double a, double b, double tolerance) {
    if (a == b) return true;
    const double difference = std::abs(a - b);
    if (a == 0 || b == 0) return difference <= tolerance;
    // Halves, because the sum of large values may overflow.
    return difference / std::abs(a / 2 + b / 2) <= tolerance;
}

}  // namespace qorgen
