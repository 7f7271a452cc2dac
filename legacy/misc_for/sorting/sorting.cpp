/*
 * Sorts arrays in place, or sorts the numbers of their elements while the array stays as it is.
 * Both ways lead through one heapsort: siftDown first makes a heap with the greatest element on
 * top, then sort moves that to the end again and again while the heap shrinks. The entry points
 * differ in the comparison they hand over. Changing a comparison or a loop bound here can change
 * the order of equal elements.
 */
#include "sorting.h"

#include <cmath>
#include <numeric>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace {

/// NaN comes last: it is neither less nor greater, and would keep others from their places.
template <typename Element>
bool isBefore(const Element& a, const Element& b) {
    // A number comes before NaN, while NaN comes before nothing, not even another NaN. This keeps
    // the order consistent, which the heap needs.
    if constexpr (std::is_floating_point_v<Element>)
        if (std::isnan(b)) return !std::isnan(a);
    return a < b;
}

/// Puts element into the heap below place, whose last member is end - 1.
template <typename Element, typename IsLess>
void siftDown(Element* heap, int place, int end, Element element, IsLess isLess) {
    // The children of a place are at 2 * place + 1 and the one after. The element is held aside
    // while greater children move up into the gap.
    for (int child = 2 * place + 1; child < end; child = 2 * place + 1) {
        // Of two equal children the left one is taken.
        if (child + 1 < end && isLess(heap[child], heap[child + 1])) ++child;
        if (!isLess(element, heap[child])) break;
        heap[place] = std::move(heap[child]);
        place = child;
    }
    heap[place] = std::move(element);
}

/// A heapsort of our own, as older callers rely on its order of equal elements.
template <typename Element, typename IsLess>
void sort(Element* elements, int count, IsLess isLess) {
    // Places from count / 2 on have no children and are heaps already. For a count of 1 or less
    // neither loop runs.
    for (int place = count / 2 - 1; place >= 0; --place)
        siftDown(elements, place, count, std::move(elements[place]), isLess);
    for (int end = count - 1; end > 0; --end) {
        // Taken out first, as the top of the heap is about to overwrite its place.
        Element last = std::move(elements[end]);
        elements[end] = std::move(elements[0]);
        siftDown(elements, 0, end, std::move(last), isLess);
    }
}

/// key gives what the element of that number is compared by.
template <typename Key>
void sortIndex(int count, int* index, Key key) {
    // With a negative count, iota would start beyond its end and run on.
    if (count < 1) return;
    std::iota(index, index + count, 1);
    sort(index, count, [&](int a, int b) { return isBefore(key(a - 1), key(b - 1)); });
}

}  // namespace

void fcidxd_(const int* count, const double* values, int* index) {
    sortIndex(*count, index, [&](int i) { return values[i]; });
}
void fcidxe_(const int* count, const float* values, int* index) {
    sortIndex(*count, index, [&](int i) { return values[i]; });
}
void fcidxl_(const int* count, const int* values, int* index) {
    // Any value but 0 is true, so 7 and 1 are equal here.
    sortIndex(*count, index, [&](int i) { return values[i] != 0; });
}
void fcidxs_(const int* count, const char* texts, int* index, int length) {
    sortIndex(*count, index,
              [&](std::ptrdiff_t i) { return std::string_view(texts + i * length, length); });
}

void fcsrtd_(const int* count, double* values) { sort(values, *count, isBefore<double>); }
void fcsrte_(const int* count, float* values) { sort(values, *count, isBefore<float>); }
void fcsrtl_(const int* count, int* values) {
    sort(values, *count, [](int a, int b) { return a == 0 && b != 0; });
}
void fcsrts_(const int* count, char* texts, int length) {
    if (*count < 1) return;
    // The width of a text is known only at run time, so the texts are sorted as strings and copied
    // back, each filling its place exactly.
    std::vector<std::string> sorted;
    for (std::ptrdiff_t i = 0; i < *count; ++i) sorted.emplace_back(texts + i * length, length);
    sort(sorted.data(), *count, std::less<>());
    for (std::ptrdiff_t i = 0; i < *count; ++i) sorted[i].copy(texts + i * length, length);
}

int fzext_(const int* value) { return *value != 0; }
