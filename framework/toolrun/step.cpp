/*
 * Turns an exception from a step into a logged error and a false result.
 */
#include "step.h"

#include <exception>

#include "libzwutils_2.7/outputs.h"
#include "qorlog.h"

bool toolrun::succeeds(const std::function<void()>& step, const char* label,
                       const std::function<void()>& beforeReport) {
    try {
        step();
        return true;
    } catch (const std::exception& error) {
        // Set first, so that the failure is on record even if beforeReport throws.
        zwutils::setRunFailed();
        beforeReport();
        qorlog::macro_err("main").prefix()
            << label << zwutils::withFinalNames(error.what()) << std::endl;
        return false;
    }
}
