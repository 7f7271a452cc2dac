/*
 * Checks the table of elements and the splitting of formulas that relies on it. The tables are
 * written to a scratch file and read back through initialize_atomic, so reading is tested along
 * with the lookups.
 */
#include "atomicdata.h"

#include <gmock/gmock.h>

#include "mirrorinputs.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using namespace vmqreftable;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

AtomicData readAtomicData(const FitsTable& table) {
    const ScratchFolder folder;
    writeFits(folder / "atomic.fits", {table});
    AtomicData atomic;
    initialize_atomic(folder / "atomic.fits", atomic);
    return atomic;
}

// Hydrogen is added because the shared table lacks it. It follows gold, so the rows needn't be in
// the order of atomic numbers. Repeated elements aren't merged: CH3COOH gives six entries, with
// carbon twice.
TEST(Formula, IsTakenApart) {
    const AtomicData atomic = readAtomicData(atomicData().row({1, "H", "Hydrogen", 1.008, 9e-5}));
    const struct {
        const char* formula;
        std::vector<ElementCount> elements;
        double weight;
    } cases[] = {
        {"SiO2", {{14, 1}, {8, 2}}, 28.0855 + 2 * 15.9994},
        {"Al2 O3", {{13, 2}, {8, 3}}, 2 * 26.981538 + 3 * 15.9994},
        {"CH3COOH",
         {{6, 1}, {1, 3}, {6, 1}, {8, 1}, {8, 1}, {1, 1}},
         2 * 12.011 + 4 * 1.008 + 2 * 15.9994},
        {"C0", {{6, 0}}, 0},
        {"", {}, 0},
    };
    for (const auto& [formula, elements, weight] : cases) {
        const Formula result = decomposeMaterial(formula, atomic);
        EXPECT_THAT(result.m_elements, ElementsAreArray(elements)) << formula;
        EXPECT_DOUBLE_EQ(result.m_weight, weight) << formula;
    }
}

// A space may part two elements, as in "Al2 O3", but not a symbol from its count. In "AL" the
// capital L starts a new symbol, so the unknown one is A.
TEST(Formula, IsRefusedWhenMalformedOrUnknown) {
    const AtomicData atomic = readAtomicData(atomicData());
    const struct {
        const char *formula, *message;
    } cases[] = {
        {"siO2", "Invalid chemical formula siO2"},
        {"Si 2", "Invalid chemical formula Si 2"},
        {"Si(O)2", "Invalid chemical formula Si(O)2"},
        {"C-2", "Invalid chemical formula C-2"},
        {"C99999999999999999999", "Invalid chemical formula C99999999999999999999"},
        {"CXx2", "Invalid element symbol Xx"},
        {"AL", "Invalid element symbol A"},
    };
    for (const auto& [formula, message] : cases)
        EXPECT_THAT([&] { decomposeMaterial(formula, atomic); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
}

TEST(AtomicData, RefusesAtomicNumbersBeyondItsEnd) {
    // The shared table has five rows, so the added one is row 6 in the message.
    for (const int z : {-1, 121})
        EXPECT_THAT([&] { readAtomicData(atomicData().row({z, "Xx", "", 300, 1})); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("Row 6 of ")));
    // 120 is the highest atomic number accepted, right below the 121 refused above.
    EXPECT_EQ(readAtomicData(atomicData().row({120, "Xx", "", 300, 1})).m_weight[120], 300);
}

}  // namespace
