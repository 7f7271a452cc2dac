/*
 * Hands the mission's calibration look-up on to the shared search and returns its answer
 * unchanged.
 */
#include "libzwutils_2.7/calibrationsearch.h"
#include "qormission.h"

std::string qormission::quirn::resolve(const std::string& value, const std::string& fileType,
                                       const std::string& instrument, const std::string& detector,
                                       const std::string& codeName, const std::string& date,
                                       const std::string& expression,
                                       const std::string& telescope) {
    // Eight strings in a row are easily swapped, so all but value go by name. Designators must
    // keep the order of the struct's members, which puts detector last.
    return calibration::resolve(value, {.fileType = fileType,
                                        .instrument = instrument,
                                        .codeName = codeName,
                                        .date = date,
                                        .expression = expression,
                                        .telescope = telescope,
                                        .detector = detector});
}
