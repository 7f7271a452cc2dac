/// What the commands' words stand for.
#pragma once

#include <string>
#include <vector>

#include "fit.h"
#include "parameter.h"
#include "spectrum.h"
#include "streams.h"

namespace zirvo {

/// Carries out a command; 0, or -1 after a YellowAlert.
template <typename Command>
int carriedOut(Command command) {
    try {
        // It could take away the model that is being evaluated.
        if (Component::isBeingEvaluated())
            throw YellowAlert("A component can't give commands while it is evaluated.");
        command();
        return 0;
    } catch (const YellowAlert&) {
        return -1;
    }
}

/// Throws YellowAlert unless there are so many words.
void requireWords(const std::vector<std::string>& words, std::size_t least, std::size_t most,
                  const std::string& form);

/// These throw YellowAlert for other words.
double numberIn(const std::string& word);
int countIn(const std::string& word);  ///< a whole number from 0 on

/// "2:7-9", or "7", which is 7-7 with an empty scope.
struct Numbers {
    std::string scope;
    int first, last;
};
Numbers numbersIn(const std::string& word);

SpectralData& spectrumOf(int number);

/// "SOURCE:NUMBER".
struct ResponsePlace {
    unsigned source;
    SpectralData& spectrum;
};
ResponsePlace responsePlaceIn(const std::string& word);

/// All that a word names; none may be missing.
std::vector<Parameter*> parametersIn(const std::string& word, bool isResponse);

}  // namespace zirvo
