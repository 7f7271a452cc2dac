#include "link.h"

#include <algorithm>
#include <stdexcept>

#include "numbers.h"
#include "parameter.h"
#include "text/text.h"

namespace zirvo {

class LinkParser {
public:
    LinkParser(Link& link, const Link::Lookup& lookup) : link_(link), lookup_(lookup) {}

    void parse() {
        sum();
        if (next() != '\0') fail();
    }

private:
    [[noreturn]] void fail() const {
        throw std::invalid_argument("\"" + link_.text_ +
                                    "\" is no link. One looks like \"= 2 * p3\" or \"= m2:p14\".");
    }

    char next() {
        place_ = std::min(link_.text_.find_first_not_of(text::blanks, place_), link_.text_.size());
        return place_ < link_.text_.size() ? link_.text_[place_] : '\0';
    }

    void joined(std::string_view signs, void (LinkParser::*part)()) {
        (this->*part)();
        while (next() != '\0' && signs.find(next()) != signs.npos) {
            const char sign = link_.text_[place_++];
            (this->*part)();
            link_.steps_.push_back({sign});
        }
    }
    void sum() { joined("+-", &LinkParser::product); }
    void product() { joined("*/", &LinkParser::factor); }

    void factor() {
        // Each takes room on the stack.
        constexpr int deepest = 100;
        if (++depth_ > deepest)
            throw std::invalid_argument("A link has too many brackets or signs within each other.");
        const char first = next();
        if (first == '-' || first == '(') ++place_;
        if (first == '-') {
            factor();
            link_.steps_.push_back({'~'});
        } else if (first == '(') {
            sum();
            if (next() != ')') fail();
            ++place_;
        } else {
            operand();
        }
        --depth_;
    }

    void operand() {
        std::size_t end =
            std::min(link_.text_.find_first_of("+-*/() \t", place_), link_.text_.size());
        std::string word = link_.text_.substr(place_, end - place_);
        // The sign of an exponent belongs to its number.
        if (word.find_first_not_of("0123456789.eE") == word.npos && end < link_.text_.size() &&
            (word.ends_with('e') || word.ends_with('E'))) {
            end =
                std::min(link_.text_.find_first_not_of("0123456789", end + 1), link_.text_.size());
            word = link_.text_.substr(place_, end - place_);
        }
        place_ = end;
        if (const auto number = toNumber(word))
            link_.steps_.push_back({'n', *number});
        else
            link_.steps_.push_back({'p', 0, parameter(word)});
    }

    const Parameter* parameter(const std::string& word) const {
        const std::size_t colon = word.rfind(':');
        const std::string scope = colon == word.npos ? "" : word.substr(0, colon);
        const std::string name = colon == word.npos ? word : word.substr(colon + 1);
        const auto number = toNumber<int>(name.substr(std::min<std::size_t>(1, name.size())));
        if (!name.starts_with('p') || !number) fail();
        const Parameter* found = lookup_(scope, *number);
        if (!found) throw std::invalid_argument("There is no parameter " + word + ".");
        return found;
    }

    Link& link_;
    const Link::Lookup& lookup_;
    std::size_t place_ = 0;
    int depth_ = 0;
};

Link::Link(const std::string& text, const Lookup& lookup) : text_(text::trimmed(text)) {
    LinkParser(*this, lookup).parse();
}

double Link::value() const {
    std::vector<double> values;
    for (const Step& step : steps_) {
        if (step.operation == 'n' || step.operation == 'p') {
            values.push_back(step.parameter ? step.parameter->value() : step.number);
            continue;
        }
        const double last = values.back();
        if (step.operation == '~') {
            values.back() = -last;
            continue;
        }
        values.pop_back();
        double& first = values.back();
        switch (step.operation) {
            case '+':
                first += last;
                break;
            case '-':
                first -= last;
                break;
            case '*':
                first *= last;
                break;
            default:
                first /= last;
        }
    }
    return values.back();
}

bool Link::refersTo(const Parameter& parameter) const {
    return std::ranges::find(steps_, &parameter, &Step::parameter) != steps_.end();
}

bool Link::dependsOn(const Parameter& parameter) const {
    return refersTo(parameter) || std::ranges::any_of(steps_, [&](const Step& step) {
               return step.parameter && step.parameter->dependsOn(parameter);
           });
}

}  // namespace zirvo
