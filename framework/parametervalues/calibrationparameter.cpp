#include "calibrationparameter.h"

#include "qormission.h"
#include "vuq.h"

std::string resolveParameter(const std::string& parameter, const std::string& value,
                             const CalibrationQuery& query) {
    const std::string file =
        qormission::quirn::resolve(value, query.fileType, query.instrument, query.detector,
                                   query.codeName, query.date, query.expression, query.telescope);
    vuq_trad_set_string(parameter.c_str(), file.c_str());
    return file;
}
