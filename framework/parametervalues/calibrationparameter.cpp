/*
 * Turns calibration queries into file names, either for a parameter or straight from the database,
 * where a failed search and an empty result both end in an error.
 */
#include "calibrationparameter.h"

#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"

using qorlog::fail;

std::string parametervalues::resolveParameter(const std::string& parameter,
                                              const std::string& value,
                                              const calibration::Query& query) {
    // Comes before the assignment, so the parameter keeps its value if this throws.
    const std::string file = calibration::resolve(value, query);
    vuq::set(parameter, file);
    return file;
}

std::string parametervalues::queryCalibrationFile(const calibration::Query& query) {
    std::vector<calibration::File> files;
    try {
        files = calibration::find(query);
    } catch (const std::runtime_error& failure) {
        fail("Could not get " + query.fileType + " file from QUIRN; ZWgtcalf status = 1 (" +
             failure.what() + ")");
    }
    if (files.empty()) fail("No " + query.fileType + " file found.");
    return files.front().path;
}
