/*
 * Holds a parameter's setting, frozen flag and link, and keeps them consistent. A value comes from
 * the link while there is one, otherwise from the setting. Texts enter through modify, which makes
 * either a link or a changed setting of them, and settingText writes the present state in the form
 * that modify reads. Parameters are entered in a shared set when constructed; the destructor goes
 * through it to untie those whose links refer to the one that goes.
 */
#include "parameter.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <set>
#include <stdexcept>

#include "link.h"
#include "numbers.h"
#include "streams.h"
#include "text/numbers.h"
#include "text/text.h"

namespace zirvo {
namespace {

/// All that exist, so that links to one that goes can be cut.
std::set<Parameter*>& allParameters() {
    // The set is never deleted, so parameters destroyed while the program ends can still take
    // themselves out of it.
    static auto* all = new std::set<Parameter*>;
    return *all;
}

}  // namespace

// Twice the distance from the highest point's logarithm. An exponential prior of mean 2 gives 2 *
// (3 - 1) / 2 = 2 for value 3 and lowest 1.
double Prior::statistic(double value, double lowest) const {
    // Without a limit, the probability of 1 / value has no highest point.
    constexpr double leastPositive = 1e-10;
    switch (type) {
        case Type::exponential:
            return 2 * (value - lowest) / values.at(0);
        case Type::jeffreys:
            // Raising both lowest and value to a positive number keeps the logarithm defined and
            // the result at 0 or above.
            lowest = std::max(lowest, leastPositive);
            return 2 * std::log(std::max(value, lowest) / lowest);
        case Type::gaussian:
            return std::pow((value - values.at(0)) / values.at(1), 2);
        case Type::constant:
            break;
    }
    return 0;
}

Parameter::Parameter(const ParameterDescription& description, const std::string& scope, int number,
                     Lookup lookup)
    : description_(description),
      given_(description.setting.value),
      scope_(scope),
      number_(number),
      lookup_(lookup) {
    // The sign of the step only carries the flag: -0.01 becomes frozen with a step of 0.01, which
    // is there again after thawing.
    isFrozen_ = description_.setting.step <= 0;
    description_.setting.step = std::abs(description_.setting.step);
    allParameters().insert(this);
}

Parameter::~Parameter() {
    allParameters().erase(this);
    for (Parameter* other : allParameters()) {
        if (!other->link_ || !other->link_->refersTo(*this)) continue;
        // Untying reads the last value through the link, so it has to happen here, while this
        // parameter's members still exist.
        other->untie();
        tcout << "Parameter " << other->specifier() << " is no longer linked, for parameter "
              << specifier() << " is gone." << std::endl;
    }
}

std::string Parameter::specifier() const {
    return (scope_.empty() ? "" : scope_ + ":") + std::to_string(number_);
}

double Parameter::value() const { return link_ ? link_->value() : description_.setting.value; }

double Parameter::value(char key) const {
    const std::string_view limits = "lbth";
    // The place of the key in "lbth" is the index of the limit: 't' is at 2, the soft highest.
    // With another key, find gives npos and at throws std::out_of_range.
    return key == 'd' ? description_.setting.step
                      : description_.setting.limits.at(limits.find(key));
}

std::string Parameter::settingText() const {
    if (link_) return linkText();
    const ParameterSetting& setting = description_.setting;
    std::string numbers = text::shortest(setting.value) + " " +
                          text::shortest(isFrozen_ ? -setting.step : setting.step);
    for (const double limit : setting.limits) numbers += " " + text::shortest(limit);
    return numbers;
}

void Parameter::modify(const std::string& text) {
    const std::string_view trimmed = text::trimmed(text);
    if (trimmed.starts_with('=')) {
        setLink(std::string(trimmed.substr(1)));
    } else {
        ParameterSetting old = description_.setting;
        // A linked parameter starts from what its link gives now, so ",0.1" unlinks it, keeps that
        // value and changes only the step.
        old.value = value();
        // The sign is put back, so a text without a step leaves a frozen parameter frozen.
        if (isFrozen_) old.step = -old.step;
        const auto setting = changedSetting(old, trimmed);
        if (!setting)
            throw YellowAlert("Parameter " + specifier() + " can't be set to \"" + text +
                              "\"; it is now " + settingText() + ".");
        // The link goes only once the new setting is accepted; a refused text leaves the parameter
        // as it was.
        link_.reset();
        description_.setting = *setting;
        given_ = setting->value;
        isFrozen_ = setting->step <= 0;
        description_.setting.step = std::abs(setting->step);
    }
    // Errors found for the former value or link no longer apply; sigma is -1 again.
    errors = {};
}

void Parameter::restore(const State& state) {
    description_.setting = state.setting;
    given_ = state.given;
    isFrozen_ = state.isFrozen;
    link_ = state.link;
    errors = state.errors;
}

void Parameter::setLink(const std::string& text) {
    std::shared_ptr<const Link> link;
    try {
        link = std::make_shared<Link>(text, lookup_);
    } catch (const std::invalid_argument& error) {
        throw YellowAlert(error.what());
    }
    // A circle of links would make value() call itself without end. The present link is replaced
    // only after this check.
    if (link->dependsOn(*this))
        throw YellowAlert("Parameter " + specifier() + " can't be linked to itself.");
    link_ = std::move(link);
}

// A step of 0 becomes a hundredth of the value, but at least 0.01: 50 gets 0.5, and 0 gets 0.01.
void Parameter::setFrozen(bool isFrozen) {
    // A step of 0 is that of a parameter that was never meant to be fitted.
    if (!isFrozen && description_.setting.step == 0)
        description_.setting.step = std::max(std::abs(value()), 1.0) / 100;
    isFrozen_ = isFrozen;
}

std::string Parameter::linkText() const { return "= " + link_->text(); }

void Parameter::untie() {
    if (!link_) return;
    const auto& limits = description_.setting.limits;
    // Taken before the link is cut, then brought within the hard limits, which a linked value
    // needn't keep. A value that isn't finite becomes the hard lowest.
    const double last = value();
    given_ = description_.setting.value =
        std::isfinite(last) ? std::clamp(last, limits.front(), limits.back()) : limits.front();
    link_.reset();
}

bool Parameter::dependsOn(const Parameter& other) const { return link_ && link_->dependsOn(other); }

std::ostream& operator<<(std::ostream& stream, const Parameter& parameter) {
    stream << std::setw(8) << parameter.specifier() << "  " << std::left << std::setw(12)
           << parameter.name() << std::setw(12) << parameter.unit() << std::setw(14)
           << parameter.value() << std::right;
    if (parameter.isLinked())
        stream << parameter.linkText();
    else if (parameter.isFrozen())
        stream << "frozen";
    else if (parameter.errors.sigma >= 0)
        stream << "+/- " << parameter.errors.sigma;
    return stream << '\n';
}

}  // namespace zirvo
