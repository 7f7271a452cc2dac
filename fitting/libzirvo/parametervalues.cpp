#include "parametervalues.h"

#include "streams.h"

namespace zirvo {

std::vector<double> valuesOf(const std::vector<Parameter*>& parameters) {
    std::vector<double> values;
    for (const Parameter* parameter : parameters) values.push_back(parameter->value());
    return values;
}

void setValues(const std::vector<Parameter*>& parameters, const std::vector<double>& values) {
    for (std::size_t i = 0; i < parameters.size(); ++i) parameters[i]->setValue(values[i]);
}

void modifyTogether(const std::vector<Parameter*>& parameters,
                    const std::vector<std::string>& texts) {
    std::vector<std::string> settings;
    std::vector<FitErrors> errors;
    for (const Parameter* parameter : parameters) {
        settings.push_back(parameter->settingText());
        errors.push_back(parameter->errors);
    }
    try {
        for (std::size_t i = 0; i < parameters.size(); ++i) parameters[i]->modify(texts.at(i));
    } catch (const YellowAlert&) {
        // A link back could look like a circle with one that was just made.
        for (Parameter* parameter : parameters) parameter->untie();
        for (std::size_t i = 0; i < parameters.size(); ++i) {
            parameters[i]->modify(settings[i]);
            parameters[i]->errors = errors[i];
        }
        throw;
    }
}

}  // namespace zirvo
