#include <stdexcept>

#include "libzwutils_2.7/calibrationsearch.h"
#include "qormission.h"

std::string qormission::quirn::resolve(const std::string& value, const std::string& fileType,
                                       const std::string& instrument, const std::string& detector,
                                       const std::string& codeName, const std::string& date,
                                       const std::string& expression,
                                       const std::string& telescope) {
    if (value != "QUIRN") return value;
    const calibration::Query query{telescope, instrument, detector,  "-",
                                   codeName,  date,       expression};
    const std::string request = "the " + fileType + " file for " + calibration::describe(query);
    try {
        const std::vector<calibration::File> files = calibration::find(query);
        if (!files.empty())
            return files.front().path + "[" + std::to_string(files.front().extension) + "]";
    } catch (const std::runtime_error& failure) {
        throw std::runtime_error("can't look up " + request + ": " + failure.what());
    }
    throw std::runtime_error("the calibration database has nothing as " + request);
}
