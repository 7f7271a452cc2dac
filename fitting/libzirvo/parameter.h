/// Parameters of models, and those of a response's gain.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "parameterdescription.h"

#pragma GCC visibility push(default)
namespace zirvo {

class Link;

/// What is known of a parameter beforehand.
struct Prior {
    enum class Type { constant, exponential, jeffreys, gaussian };
    Type type = Type::constant;
    std::vector<double> values;  ///< exponential: the mean; gaussian: mean and standard deviation

    /// -2 times the logarithm of the probability, but for the constant that makes it 0 where the
    /// probability is highest at lowest or above.
    double statistic(double value, double lowest) const;
};

/// What a fit has found; a sigma of -1 says that there was none.
struct FitErrors {
    double sigma = -1;
    double low = 0, high = 0;  ///< the confidence limits of 1 sigma, within those of the parameter
    std::string state = {};    ///< "ok", or which of them is the parameter's own limit
};

class Parameter {
public:
    /// Finds the parameter that a link names. Scopes are those of specifiers.
    using Lookup = Parameter* (*)(const std::string& scope, int number);

    /// scope: the name of the model, or the number of the source for a gain; empty for the default
    /// model and the first source. number: from 1, within the scope.
    Parameter(const ParameterDescription& description, const std::string& scope, int number,
              Lookup lookup);
    ~Parameter();  ///< parameters linked to it keep their values
    Parameter(const Parameter&) = delete;
    Parameter& operator=(const Parameter&) = delete;

    const std::string& name() const { return description_.name; }
    const std::string& unit() const { return description_.unit; }
    int number() const { return number_; }
    /// "3", or "m2:14".
    std::string specifier() const;

    double value() const;
    /// 'd': the fit step; 'l', 'b', 't', 'h': the hard and soft lowest, soft and hard highest
    /// value.
    double value(char key) const;
    /// What modify needs to make it as it is now.
    std::string settingText() const;
    /// Numbers, as in "1.5,0.01,0,0,9,10", where a negative step freezes; or a link, "= 2 * p3".
    /// Throws YellowAlert and changes nothing where that isn't possible.
    void modify(const std::string& text);
    /// All that modify changes.
    struct State {
        ParameterSetting setting;
        double given;
        bool isFrozen;
        std::shared_ptr<const Link> link;
        FitErrors errors;
    };
    State state() const { return {description_.setting, given_, isFrozen_, link_, errors}; }
    void restore(const State& state);
    /// For fits: only the value changes.
    void setValue(double value) { description_.setting.value = value; }
    /// The value before any fit has changed it.
    double givenValue() const { return given_; }

    bool isFrozen() const { return isFrozen_; }
    void setFrozen(bool isFrozen);
    bool isLinked() const { return link_ != nullptr; }
    std::string linkText() const;
    void untie();
    bool dependsOn(const Parameter& other) const;

    FitErrors errors;
    Prior prior;

private:
    void setLink(const std::string& text);

    ParameterDescription description_;
    double given_;
    const std::string scope_;
    const int number_;
    const Lookup lookup_;
    bool isFrozen_ = false;
    std::shared_ptr<const Link> link_;
};

std::ostream& operator<<(std::ostream& stream, const Parameter& parameter);

}  // namespace zirvo
#pragma GCC visibility pop
