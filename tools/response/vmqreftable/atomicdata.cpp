/*
 * Fills a table of the elements' symbols and weights, and takes chemical formulas apart with it.
 * initialize_atomic has to run before decomposeMaterial, which looks a symbol up by its place in
 * the array: that place is the atomic number.
 */
#include "atomicdata.h"

#include <algorithm>
#include <charconv>

#include "libqorlog_1.0/report.h"
#include "mirrortools/inputtable.h"

using qorlog::fail;

namespace vmqreftable {
namespace {

// Not those of the C library, whose answer depends on the locale.
bool isUpper(char letter) { return letter >= 'A' && letter <= 'Z'; }
bool isLower(char letter) { return letter >= 'a' && letter <= 'z'; }

}  // namespace

// row counts from 0, while the message counts from 1.
void checkZ(int z, size_t row, const std::string& fileName) {
    if (z < 0 || z >= numZ)
        fail("Row " + std::to_string(row + 1) + " of " + fileName + " has the atomic number " +
             std::to_string(z) + ", which is not between 0 and " + std::to_string(numZ - 1));
}

void initialize_atomic(const std::string& atomicfile, AtomicData& atomic) {
    const mirrortools::InputTable table(atomicfile, "opening to specified extension in");
    for (const char* column : {"name", "density"}) table.columnNumber(column);
    const std::vector<int> z = table.column<int>("Z");
    const std::vector<std::string> symbols = table.column<std::string>("symbol");
    const std::vector<double> weights = table.column<double>("weight");
    for (size_t row = 0; row < z.size(); ++row) {
        // Has to come before z is used as an index. If an atomic number is repeated, its last row
        // wins.
        checkZ(z[row], row, atomicfile);
        atomic.m_symbol[z[row]] = symbols[row];
        atomic.m_weight[z[row]] = weights[row];
    }
}

Formula decomposeMaterial(const std::string& formula, const AtomicData& atomic) {
    Formula result;
    const char *next = formula.data(), *const end = next + formula.size();
    // An empty or blank formula gives no elements and the weight 0.
    while (next != end) {
        if (*next == ' ') {
            ++next;
            continue;
        }
        // Every term starts with a capital, so brackets fail here, and so does a count set apart
        // by a blank, as in "Si 2".
        if (!isUpper(*next)) fail("Invalid chemical formula " + formula);
        std::string symbol(1, *next++);
        // At most one small letter belongs to a symbol: "Co" is one element, "CO" two.
        if (next != end && isLower(*next)) symbol += *next++;
        const auto found = std::ranges::find(atomic.m_symbol, symbol);
        if (found == atomic.m_symbol.end()) fail("Invalid element symbol " + symbol);

        ElementCount& element = result.m_elements.emplace_back();
        element.m_z = static_cast<int>(found - atomic.m_symbol.begin());
        // Without digits the count stays 1.
        const auto [rest, error] = std::from_chars(next, end, element.m_count);
        // Only a count too large for its type fails. Without digits rest equals next, and the loop
        // goes on with the following term.
        if (error == std::errc::result_out_of_range) fail("Invalid chemical formula " + formula);
        next = rest;
        // With weights of 28 and 16, "SiO2" adds 28 and then 2 * 16, which makes 60.
        result.m_weight += element.m_count * atomic.m_weight[element.m_z];
    }
    return result;
}

}  // namespace vmqreftable
