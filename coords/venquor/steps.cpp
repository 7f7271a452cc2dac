#include "steps.h"

#include <stdexcept>

namespace venquor {
namespace {

const XFORM2D& transformOf(const TELDEF& teldef, int system, int segment) {
    const std::vector<XFORM2D>& xforms = teldef.steps[system].xforms;
    if (teldef.trtypes[system] == trRawToDet)
        return xforms.at(segment - teldef.systems[system].first_segment);
    if (xforms.size() == 1) return xforms.front();
    std::string properties;
    for (const MULTISEGPROPERTY& property : teldef.steps[system].multiseg.properties)
        properties += " " + property.name;
    throw std::runtime_error("There is no single transform from " + teldef.systems[system].name +
                             " to " + teldef.systems[system + 1].name + " in " + teldef.filename +
                             ": it depends on" + properties);
}

}  // namespace

void appendSteps(COMBOXFORM& combo, const TELDEF& teldef, int low, int high, int segment) {
    for (int system = low; system < high; ++system)
        applyXform2dAfterComboXform(&combo, &transformOf(teldef, system, segment));
}

XFORM2D fromImage(const COORDDEF& system) {
    XFORM2D xform;
    setXform2dToTranslation(&xform, system.first_x - 1, system.first_y - 1);
    return xform;
}

XFORM2D toImage(const COORDDEF& system) {
    XFORM2D xform;
    setXform2dToTranslation(&xform, 1 - system.first_x, 1 - system.first_y);
    return xform;
}

}  // namespace venquor
