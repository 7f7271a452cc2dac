/*
 * Reads, sets and modifies lists of parameters, matched with values or texts by position.
 */
#include "parametervalues.h"

#include "streams.h"

namespace zirvo {

std::vector<double> valuesOf(const std::vector<Parameter*>& parameters) {
    std::vector<double> values;
    for (const Parameter* parameter : parameters) values.push_back(parameter->value());
    return values;
}

void setValues(const std::vector<Parameter*>& parameters, const std::vector<double>& values) {
    // There must be at least as many values as parameters. Links stay, so a linked parameter still
    // shows its link's value.
    for (std::size_t i = 0; i < parameters.size(); ++i) parameters[i]->setValue(values[i]);
}

void modifyTogether(const std::vector<Parameter*>& parameters,
                    const std::vector<std::string>& texts) {
    std::vector<Parameter::State> before;
    // All states are saved before the first change, for a later text may be refused after earlier
    // ones have taken effect.
    for (const Parameter* parameter : parameters) before.push_back(parameter->state());
    try {
        for (std::size_t i = 0; i < parameters.size(); ++i) parameters[i]->modify(texts.at(i));
    } catch (const YellowAlert&) {
        for (std::size_t i = 0; i < parameters.size(); ++i) parameters[i]->restore(before[i]);
        throw;
    }
}

}  // namespace zirvo
