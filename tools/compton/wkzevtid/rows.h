/// What the tool writes of an occurrence: a row of the event table and, on request, one of the
/// trace table with every intermediate result.
#pragma once

#include <algorithm>
#include <array>

#include "recostatus.h"
#include "sequences.h"

namespace wkzevtidlib {

template <typename T>
struct Nullable {
    T value = 0;
    char null = 1;
    Nullable& operator=(T newValue) {
        value = newValue;
        null = 0;
        return *this;
    }
};

/// Each member is named after its column.
struct OutputRowData {
    Nullable<int> pi{0, 0};
    Nullable<float> ene_total;
    int numsignal = 0;
    std::array<char, 5> numhits = {};  ///< 1, 2, 3 or 4 hits, and whether an escape energy is added
    Nullable<int> seq_hits{0, 0};
    std::array<float, 2> delcompton = {-1, -1};
    Nullable<float> compton_th, compton_ph, distance0, offaxis;
    std::array<Nullable<float>, 3> camera = {{{0, 0}, {0, 0}, {0, 0}}};  ///< CAMERAX to CAMERAZ
    Nullable<float> likelihood;
    std::array<char, recoStatusBits> reco_status = {};
    Nullable<int> mattype;
};

/// A list cell of the trace table.
template <typename T, int room>
struct TraceList {
    std::array<T, room> values = {};
    long long count = 1;

    /// Takes an element from each item of the range.
    template <typename Range, typename Element>
    void record(const Range& items, Element element) {
        std::ranges::transform(items, values.begin(), element);
        count = static_cast<long long>(std::ranges::size(items));
    }
};

/// What the tests of the hits' orders found. The larger lists have an element for each position in
/// each order, the others one for each order.
struct TestColumns {
    static constexpr int positions = maxPermutations * maxHits;
    using PositionList = TraceList<float, positions>;
    using OrderList = TraceList<float, maxPermutations>;

    PositionList e, delta_e, f, delta_f;
    std::array<char, positions> check_f = {}, check_g = {};
    PositionList cos_theta_g, delta_cos_theta_g, cos_theta_k, delta_cos_theta_k, g, delta_g;
    std::array<char, maxPermutations> test_f = {}, test_g = {}, test_prob = {};
    OrderList prob, fom;
    OrderList cos_theta_g_0, delta_cos_theta_g_0, cos_theta_k_0, delta_cos_theta_k_0, g_0,
        delta_g_0;
};

/// The signals into which the occurrence's signals have been merged after a step.
struct SignalList : TraceList<int, maxSignals> {
    SignalList() { values.fill(-1); }
};

/// The hits after merging: their signals' indices and energies.
struct HitColumns {
    std::array<int, maxHits> signal = {-1, -1, -1, -1};
    std::array<float, maxHits> epi = {}, deltaepi = {};
    std::array<char, maxHits> null = {1, 1, 1, 1};
};

struct ExtraOutputRowData {
    int numsignal = 0, m = 0, numperm = 0;
    char escape_flag = 0;
    SignalList sigarray0, sigarray1_0, sigarray1a_1a, sigarray1a_1b, sigarray1a_2, sigarray1a_3;
    HitColumns hits;
    TestColumns tests;
    int clstrshape = 1;
    char merge1_0 = 0, merge1a_1a = 0, merge1a_1b = 0, merge1a_2 = 0, merge1a_3 = 0;
    char rand1_0 = 0, rand1a_3 = 0, rand_fom = 0;

    /// Starts a new occurrence. A signal list that it doesn't fill has nulls in the length of the
    /// last one.
    void reset();
    /// Writes the lengths of all lists into the debug log.
    void logLengths() const;
};

}  // namespace wkzevtidlib
