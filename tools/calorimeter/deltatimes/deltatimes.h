#pragma once

#include <optional>
#include <string>

#include "qorfits.h"
#include "qorqmv.h"

namespace deltatimes {

/// The delta-time file of a run. Each time parameter holds a number or names the file; those that
/// name it must name the same.
class DeltaTimeFile {
public:
    /// conflict is the message for parameters that name different files.
    explicit DeltaTimeFile(std::string conflict) : conflict_(std::move(conflict)) {}

    /// The number in a parameter's text; nothing when the value is to come from the file.
    std::optional<double> numberIn(const std::string& text);
    bool isNamed() const { return !name_.empty(); }
    /// What the file says for a mission time of a table, which may be null. date is that of the
    /// observation, for the calibration database.
    qorqmv::qmvdt::QMVTimeIntervals load(qorfits::FilePtr table, const std::string& date,
                                         double time);
    /// Passes on what the file says for a parameter; throws where that is missing.
    double require(double value, const std::string& parameter) const;
    /// As the parameters name it; the file that was found, once it's loaded.
    const std::string& name() const { return name_; }

private:
    std::string conflict_, name_;
};

}  // namespace deltatimes
