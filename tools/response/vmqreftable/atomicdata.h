#pragma once

#include <array>
#include <string>
#include <vector>

namespace vmqreftable {

inline constexpr int numZ = 121;  ///< atomic numbers are below

/// The chemical elements, by atomic number.
struct AtomicData {
    std::array<std::string, numZ> m_symbol;  ///< empty for those that the table lacks
    std::array<double, numZ> m_weight{};     ///< g/mol
};

/// One term of a formula.
struct ElementCount {
    int m_z = 0;
    unsigned long m_count = 1;

    bool operator==(const ElementCount&) const = default;
};

struct Formula {
    std::vector<ElementCount> m_elements;  ///< in the formula's order, with its repetitions
    double m_weight = 0;                   ///< g/mol
};

void initialize_atomic(const std::string& atomicfile, AtomicData& atomic);

/// Takes apart a formula such as "SiO2": symbols with their counts, between them blanks at most.
Formula decomposeMaterial(const std::string& formula, const AtomicData& atomic);

/// Throws for an atomic number that a table's row can't have.
void checkZ(int z, size_t row, const std::string& fileName);

}  // namespace vmqreftable
