#include "gain.h"

#include <algorithm>

#include "spectrum.h"

namespace zirvo {

Parameter* findGainParameter(const std::string& source, int number) {
    for (const Response* response : QXContainer::datasets->responses())
        for (Parameter* parameter : {response->slope(), response->offset()})
            if (parameter && parameter->number() == number &&
                (source.empty() ? "1" : source) == std::to_string(response->sourceNumber()))
                return parameter;
    return nullptr;
}

int nextGainNumber(unsigned source) {
    int last = 0;
    for (const Response* response : QXContainer::datasets->responses())
        if (response->sourceNumber() == source && response->offset())
            last = std::max(last, response->offset()->number());
    return last + 1;
}

}  // namespace zirvo
