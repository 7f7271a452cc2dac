/// Several parameters at once.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "parameter.h"

#pragma GCC visibility push(default)
namespace zirvo {

std::vector<double> valuesOf(const std::vector<Parameter*>& parameters);
void setValues(const std::vector<Parameter*>& parameters, const std::vector<double>& values);

/// Gives parameters their values back, unless it is dismissed.
class RestoredValues {
public:
    explicit RestoredValues(std::vector<Parameter*> parameters)
        : parameters_(std::move(parameters)), values_(valuesOf(parameters_)) {}
    ~RestoredValues() { setValues(parameters_, values_); }
    RestoredValues(const RestoredValues&) = delete;
    RestoredValues& operator=(const RestoredValues&) = delete;
    void dismiss() { parameters_.clear(); }

private:
    std::vector<Parameter*> parameters_;
    const std::vector<double> values_;
};

/// Modifies each with its text. Where one isn't possible, all are as before, and YellowAlert is
/// thrown.
void modifyTogether(const std::vector<Parameter*>& parameters,
                    const std::vector<std::string>& texts);

}  // namespace zirvo
#pragma GCC visibility pop
