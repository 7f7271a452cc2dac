#include "steps.h"

#include <stdexcept>

#include "coordchain/properties.h"
#include "zwio.h"

using coordchain::Properties;

namespace venquor {
namespace {

/// The table's row for events with these properties.
int findRow(const TELDEF& teldef, int system, const Properties& events) {
    const TRMULTISEG& multiseg = teldef.steps[system].multiseg;
    const std::vector<int> values = coordchain::chooseProperties(multiseg, events);
    const std::string step = teldef.systems[system].name + " to " + teldef.systems[system + 1].name;
    std::string names;
    for (size_t i = 0; i < values.size(); ++i)
        names += " " + multiseg.properties[i].name + "=" + std::to_string(values[i]);
    const int row = findMultisegRow(&teldef, system, values.data());
    if (row < 0)
        throw std::runtime_error("There is no transform from " + step + " for" + names + " in " +
                                 teldef.filename);
    if (multiseg.rows.size() > 1)
        zovtaq_chat(1, "Assuming%s for all data from %s\n", names.c_str(), step.c_str());
    return row;
}

const XFORM2D& transformOf(const TELDEF& teldef, int system, int segment,
                           const Properties& events) {
    const std::vector<XFORM2D>& xforms = teldef.steps[system].xforms;
    switch (teldef.trtypes[system]) {
        case trRawToDet:
            return xforms.at(segment - teldef.systems[system].first_segment);
        case trMultiseg:
            return xforms[findRow(teldef, system, events)];
        default:
            return xforms.front();
    }
}

}  // namespace

Segments findSegments(const TELDEF& teldef) {
    if (teldef.trtypes.front() == trMultiseg)
        return {0, static_cast<int>(teldef.steps.front().multiseg.rows.size())};
    return {teldef.systems.front().first_segment, teldef.systems.front().segments};
}

void appendSteps(COMBOXFORM& combo, const TELDEF& teldef, int low, int high, int segment) {
    Properties events;
    if (low == 0 && teldef.trtypes.front() == trMultiseg) {
        const TRMULTISEG& multiseg = teldef.steps.front().multiseg;
        events = coordchain::nameProperties(multiseg, multiseg.rows.at(segment));
    }
    for (int system = low; system < high; ++system)
        applyXform2dAfterComboXform(&combo, &transformOf(teldef, system, segment, events));
}

XFORM2D fromImage(const COORDDEF& system) {
    return plane::translation(system.first_x - 1, system.first_y - 1);
}

XFORM2D toImage(const COORDDEF& system) {
    return plane::translation(1 - system.first_x, 1 - system.first_y);
}

}  // namespace venquor
