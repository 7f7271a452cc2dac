#include "expression.h"

#include <algorithm>
#include <stdexcept>

#include "text/text.h"

namespace zirvo {
namespace {

class Parser {
public:
    explicit Parser(const std::string& text) : text_(text) {}

    Expression parse() {
        expression_.term = sum();
        if (next() != '\0') fail("something unexpected");
        return std::move(expression_);
    }

private:
    [[noreturn]] void fail(const std::string& what) const {
        throw std::invalid_argument("The model \"" + text_ + "\" has " + what + " at character " +
                                    std::to_string(std::min(place_, text_.size()) + 1) + ".");
    }

    char next() {
        place_ = std::min(text_.find_first_not_of(text::blanks, place_), text_.size());
        return place_ < text_.size() ? text_[place_] : '\0';
    }

    Term joined(char sign, Term::Kind kind, Term (Parser::*part)()) {
        Term first = (this->*part)();
        if (next() != sign) return first;
        Term all{kind, 0, {std::move(first)}};
        while (next() == sign) {
            ++place_;
            all.parts.push_back((this->*part)());
        }
        return all;
    }
    Term sum() { return joined('+', Term::Kind::sum, &Parser::product); }
    Term product() { return joined('*', Term::Kind::product, &Parser::factor); }

    Term factor() {
        if (next() == '(') {
            // Each takes room on the stack, for the parser and for whoever goes through the terms.
            constexpr int deepest = 100;
            if (++depth_ > deepest) fail("too many brackets within each other");
            ++place_;
            Term inner = sum();
            if (next() != ')') fail("no closing bracket");
            ++place_;
            --depth_;
            return inner;
        }
        const std::size_t end = std::min(text_.find_first_of("+*() \t\r\n", place_), text_.size());
        if (end == place_) fail("no component");
        expression_.components.push_back(text_.substr(place_, end - place_));
        place_ = end;
        return {Term::Kind::component, expression_.components.size() - 1};
    }

    const std::string text_;
    std::size_t place_ = 0;
    int depth_ = 0;
    Expression expression_;
};

ComponentType sumType(const std::vector<ComponentType>& parts) {
    if (parts.front() == ComponentType::convolution ||
        std::ranges::any_of(parts, [&](ComponentType type) { return type != parts.front(); }))
        throw std::invalid_argument(
            "Only additive components, or only multiplicative ones, can be added.");
    return parts.front();
}

[[noreturn]] void failOrder() {
    throw std::invalid_argument(
        "A convolution must stand before the additive components that it changes.");
}

ComponentType productType(const std::vector<ComponentType>& parts) {
    ComponentType type = parts.back();
    if (type == ComponentType::convolution) failOrder();
    for (auto part = parts.rbegin() + 1; part != parts.rend(); ++part) {
        if (*part == ComponentType::additive && type == ComponentType::additive)
            throw std::invalid_argument("Two additive components can't be multiplied.");
        if (*part == ComponentType::convolution && type != ComponentType::additive) failOrder();
        if (*part != ComponentType::multiplicative) type = ComponentType::additive;
    }
    return type;
}

}  // namespace

Expression parseExpression(const std::string& text) { return Parser(text).parse(); }

ComponentType typeOf(const Term& term, const std::vector<ComponentType>& types) {
    if (term.kind == Term::Kind::component) return types.at(term.component);
    std::vector<ComponentType> parts;
    for (const Term& part : term.parts) parts.push_back(typeOf(part, types));
    return term.kind == Term::Kind::sum ? sumType(parts) : productType(parts);
}

std::valarray<double> evaluate(const Term& term, const std::vector<ComponentType>& types,
                               const Evaluation& evaluation) {
    std::valarray<double> values;
    if (term.kind == Term::Kind::component) {
        evaluation(term.component, values);
        return values;
    }
    values = evaluate(term.parts.back(), types, evaluation);
    for (auto part = term.parts.rbegin() + 1; part != term.parts.rend(); ++part) {
        if (term.kind == Term::Kind::sum)
            values += evaluate(*part, types, evaluation);
        else if (part->kind == Term::Kind::component &&
                 types.at(part->component) == ComponentType::convolution)
            evaluation(part->component, values);
        else
            values *= evaluate(*part, types, evaluation);
    }
    return values;
}

}  // namespace zirvo
