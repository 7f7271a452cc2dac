#pragma once

#include <string>

#include "callines.h"
#include "eventgroups.h"

namespace gaingroups {

/// Where the feature is looked for, in eV. A negative end follows from the line's components, the
/// extra energy farther out.
struct SearchRange {
    double start = 0, stop = 0, extra = 0;

    bool isGiven() const { return start > 0 || stop > 0; }
    double low(const callines::CalLines& lines) const;
    double high(const callines::CalLines& lines) const;
};

/// What both tools' parameters say of the groups and their events.
struct GroupParameters {
    GroupRules groups;
    std::string gtifile;
    SearchRange range;

    /// From numevent to extraspread.
    void readGroups();
    /// Throws when no groups can be made with these values. The mark stands before a warning.
    void checkGroups(const std::string& mark);
};

}  // namespace gaingroups
