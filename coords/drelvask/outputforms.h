#pragma once

#include <vector>

#include "attitudeform/attitudeform.h"

namespace drelvask {

struct OutputColumn {
    attitudeform::AttitudeForm form;
    std::string name;
};

/// Pairs the forms with the names, both separated by commas, and sorts them by form. Throws where
/// they don't fit together or with the input.
std::vector<OutputColumn> pairOutputs(const std::string& forms, const std::string& names,
                                      attitudeform::AttitudeForm inputForm,
                                      const std::string& inputColumn);

}  // namespace drelvask
