/*
 * Turns the words of a command into numbers, ranges, spectra and parameters, and throws
 * YellowAlert for those that don't fit. numbersIn builds on countIn, and responsePlaceIn and
 * parametersIn build on numbersIn, so a scope and a range are split the same way for both. The
 * lookups give references and pointers to the engine's own objects, not copies.
 */
#include "words.h"

#include "gain.h"
#include "numbers.h"

namespace zirvo {

void requireWords(const std::vector<std::string>& words, std::size_t least, std::size_t most,
                  const std::string& form) {
    if (words.size() < least || words.size() > most) throw YellowAlert("The command is: " + form);
}

double numberIn(const std::string& word) {
    const auto number = toNumber(word);
    if (!number) throw YellowAlert("\"" + word + "\" is no number.");
    return *number;
}

int countIn(const std::string& word) {
    const auto number = toNumber<int>(word);
    if (!number || *number < 0) throw YellowAlert("\"" + word + "\" is no whole number from 0 on.");
    return *number;
}

Numbers numbersIn(const std::string& word) {
    // The last colon parts the scope from the range: "2:7-9" gives "2" and "7-9", and "a:b:7"
    // gives "a:b" and "7".
    const std::size_t colon = word.rfind(':');
    const std::string scope = colon == word.npos ? "" : word.substr(0, colon);
    const std::string range = colon == word.npos ? word : word.substr(colon + 1);
    // In "7-9" the dash is at 1, so first is 7 and last is 9. Without a dash, substr takes the
    // whole range and last equals first.
    const std::size_t dash = range.find('-');
    const int first = countIn(range.substr(0, dash));
    return {scope, first, dash == range.npos ? first : countIn(range.substr(dash + 1))};
}

SpectralData& spectrumOf(int number) {
    SpectralData* spectrum = QXContainer::datasets->lookup(number);
    if (!spectrum) throw YellowAlert("There is no spectrum " + std::to_string(number) + ".");
    return *spectrum;
}

ResponsePlace responsePlaceIn(const std::string& word) {
    const Numbers numbers = numbersIn(word);
    const int source = numbers.scope.empty() ? 1 : countIn(numbers.scope);
    // A larger one is a mistake, and would need a place for each source before it.
    constexpr int mostSources = 1000;
    if (source < 1 || source > mostSources)
        throw YellowAlert("A source is a number from 1 to " + std::to_string(mostSources) + ".");
    return {static_cast<unsigned>(source), spectrumOf(numbers.first)};
}

std::vector<Parameter*> parametersIn(const std::string& word, bool isResponse) {
    const Numbers numbers = numbersIn(word);
    std::vector<Parameter*> parameters;
    for (int number = numbers.first; number <= numbers.last; ++number) {
        Parameter* parameter = isResponse
                                   ? findGainParameter(numbers.scope, number)
                                   : QXContainer::models->lookupParameter(number, numbers.scope);
        if (!parameter) throw YellowAlert("There is no parameter " + word + ".");
        parameters.push_back(parameter);
    }
    // A range that runs backwards, such as "9-7", skips the loop and ends here.
    if (parameters.empty()) throw YellowAlert("\"" + word + "\" names no parameter.");
    return parameters;
}

}  // namespace zirvo
