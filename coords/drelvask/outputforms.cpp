/*
 * Builds the list of output columns from two comma-separated texts. The texts are split, their
 * counts compared and duplicates refused before the forms are looked up, so a form's name is
 * interpreted only in lists that match. Each form is then checked against the input's form and
 * each name against the input's column, and the pairs are sorted at the end.
 */
#include "outputforms.h"

#include <algorithm>
#include <stdexcept>

#include "libzwutils_2.7/itemlist.h"
#include "text/text.h"

using attitudeform::AttitudeForm;

namespace drelvask {
namespace {

using Items = std::vector<std::string>;

// The tool works with three forms, and an output can't have the input's own, so no more than two
// can remain.
constexpr size_t mostOutputs = 2;

std::vector<std::string> split(const char* what, const std::string& list) {
    int status = 0;
    Items items = zwutils::itemsOf(list, ',', status);
    if (status != 0)
        throw std::runtime_error("Could not parse the " + std::string(what) + " list '" + list +
                                 "'.");
    return items;
}

// Compares each item with those before it, so it is the later one that the message names: of
// "EULER,euler" it shows euler.
void requireDifferent(const Items& items, const std::string& what, const std::string& parameter) {
    for (auto item = items.begin(); item != items.end(); ++item)
        if (std::any_of(items.begin(), item,
                        [&](const auto& other) { return text::isEqualNoCase(*item, other); }))
            throw std::runtime_error("The case-insensitive output " + what + " '" + *item +
                                     "' is duplicated in the " + parameter + " parameter.");
}

AttitudeForm findOutputForm(const std::string& name, AttitudeForm inputForm) {
    const std::optional<AttitudeForm> form = attitudeform::findAttitudeForm(name);
    if (!form)
        throw std::runtime_error("Cannot understand output format '" + name +
                                 "' in outformat parameter.");
    if (*form == inputForm)
        throw std::runtime_error("Output format '" + name +
                                 "' cannot be the same as the input format.");
    return *form;
}

}  // namespace

std::vector<OutputColumn> pairOutputs(const std::string& forms, const std::string& names,
                                      AttitudeForm inputForm, const std::string& inputColumn) {
    const Items formItems = split("outformat", forms), nameItems = split("outcol", names);
    if (formItems.size() > mostOutputs)
        throw std::runtime_error("Too many items in outformat list '" + forms +
                                 "'. The maximum number of items is " +
                                 std::to_string(mostOutputs) + ".");
    // The loop below uses one index for both lists and relies on this.
    if (formItems.size() != nameItems.size())
        throw std::runtime_error("The number of column names in outcol = '" + names +
                                 "' does not match the number of formats in outformat = '" + forms +
                                 "'.");
    requireDifferent(formItems, "format", "outformat");
    requireDifferent(nameItems, "column name", "outcol");
    std::vector<OutputColumn> outputs;
    for (size_t i = 0; i < formItems.size(); ++i) {
        outputs.push_back({findOutputForm(formItems[i], inputForm), nameItems[i]});
        if (text::isEqualNoCase(nameItems[i], inputColumn))
            throw std::runtime_error("Output column name '" + nameItems[i] +
                                     "' cannot be the same as the input column name.");
    }
    // Whole pairs are moved, so each name keeps its form. The result also sets the order in which
    // the caller adds new columns.
    std::ranges::sort(outputs, {}, &OutputColumn::form);
    return outputs;
}

}  // namespace drelvask
