/*
 * Sorts box numbers and whole records in place. For records it first sorts a list of indices by
 * the keys and then moves the keys and the four columns by that one list, so that rows stay
 * together; records with equal keys keep their order.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <vector>

#include "skarvel.h"

namespace {

/// Puts the value that was at order[i] at i.
template <typename T>
void reorder(void* values, const std::vector<int>& order) {
    // A full copy, since a value may be overwritten before its own turn to move.
    std::vector<T> old(order.size());
    std::memcpy(old.data(), values, order.size() * sizeof(T));
    for (std::size_t i = 0; i < order.size(); ++i)
        std::memcpy(static_cast<char*>(values) + i * sizeof(T), &old[order[i]], sizeof(T));
}

}  // namespace

void sortbox_(int* boxes, const int* count) { std::sort(boxes, boxes + std::max(*count, 0)); }

void sortdata_(double* keys, void* a, void* b, void* c, void* d, const int* count) {
    std::vector<int> order(std::max(*count, 0));
    std::iota(order.begin(), order.end(), 0);
    // Keys that aren't numbers come last.
    std::ranges::stable_sort(order, [&](int first, int second) {
        return keys[first] < keys[second] || (!std::isnan(keys[first]) && std::isnan(keys[second]));
    });
    // The comparison reads the keys through their old indices, so they move only after the sort is
    // done.
    reorder<double>(keys, order);
    for (void* const column : {a, b, c, d}) reorder<int>(column, order);
}

void swapint_(int* x, int* y) { std::swap(*x, *y); }
void swapreal_(float* x, float* y) { std::swap(*x, *y); }
void swapdouble_(double* x, double* y) { std::swap(*x, *y); }
