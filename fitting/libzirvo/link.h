/// A parameter's value as an expression of others: numbers, "p3", "m2:p14", + - * / and brackets.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace zirvo {

class Parameter;

class Link {
public:
    using Lookup = std::function<const Parameter*(const std::string& scope, int number)>;

    /// The text is without the "=". Throws std::invalid_argument.
    Link(const std::string& text, const Lookup& lookup);

    double value() const;
    bool refersTo(const Parameter& parameter) const;
    /// Also through other links.
    bool dependsOn(const Parameter& parameter) const;
    const std::string& text() const { return text_; }

private:
    friend class LinkParser;
    /// An operation on the last values, or a value.
    struct Step {
        char operation;  // 'n': the number, 'p': the parameter, '~': the negative
        double number = 0;
        const Parameter* parameter = nullptr;
    };
    std::string text_;
    std::vector<Step> steps_;
};

}  // namespace zirvo
