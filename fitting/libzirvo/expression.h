/// Model expressions: components joined by "+", "*" and brackets, as in "absorption*(power+line)".
#pragma once

#include <functional>
#include <string>
#include <valarray>
#include <vector>

namespace zirvo {

enum class ComponentType {
    additive,        ///< photons in each energy bin
    multiplicative,  ///< a factor for each
    convolution      ///< changes what stands behind it in a product
};

struct Term {
    enum class Kind { component, sum, product };
    Kind kind = Kind::component;
    std::size_t component = 0;  ///< its place among the expression's components
    std::vector<Term> parts = {};
};

struct Expression {
    std::vector<std::string> components;  ///< in the order of the text
    Term term;
};

/// Throws std::invalid_argument with what is wrong.
Expression parseExpression(const std::string& text);

/// The type of the whole. Throws std::invalid_argument where types don't go together.
ComponentType typeOf(const Term& term, const std::vector<ComponentType>& types);

/// Fills an empty array with a component's values, or changes those that it convolves.
using Evaluation = std::function<void(std::size_t component, std::valarray<double>& values)>;

std::valarray<double> evaluate(const Term& term, const std::vector<ComponentType>& types,
                               const Evaluation& evaluation);

}  // namespace zirvo
