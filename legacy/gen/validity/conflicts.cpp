/*
 * Decides whether two sets of validity expressions conflict, and tells which of them belong
 * together. cbdcma_ resets the caller's arrays, cuts both blocks of text into strings and settles
 * the case where a set holds nothing but "NONE". Otherwise compare goes through all pairs and
 * fills the arrays, and conflict weighs the overlaps against the pairs found. An exception on the
 * way becomes status 1.
 */
#include <algorithm>
#include <iostream>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "validity.h"

namespace {

using Set = std::vector<std::string>;

// The arrays are printed above this, so from 5 on; the matches are echoed from 1 on.
constexpr int talkative = 4;

// The texts stand back to back in fields of equal length. A count of 0 or less gives an empty set.
Set toSet(const char* texts, int count, int length) {
    Set set;
    for (std::ptrdiff_t i = 0; i < count; ++i)
        set.push_back(cfaces::fromPadded(texts + i * length, length));
    return set;
}

// Works on texts already freed of their padding, and upper case counts.
bool isNone(const std::string& expression) { return expression == "NONE"; }

void echoMatch(const std::string& first, const std::string& second, bool doesOverlap) {
    constexpr int shown = 80;
    jyv::echo("File Parameter " + second.substr(0, shown));
    jyv::echo((doesOverlap ? " value overlaps CIF parameter " : " value DOES NOT overlap CIF ") +
              first);
}

void print(const char* title, const int* values, int count, bool areLogical) {
    std::cout << ' ' << title << '\n';
    for (int i = 0; i < count; ++i)
        std::cout << ' ' << (areLogical ? (values[i] != 0 ? "T" : "F") : std::to_string(values[i]));
    std::cout << '\n';
}

/// What is found for each expression of the first set.
struct Matches {
    // These point into the caller's arrays, with one element for each expression of the first set.
    // match counts from 1 in the second set, and -1 means that nothing was found.
    int *match, *overlaps, *units;
};

/// The number of pairs with the same parameter. A later one replaces an earlier one.
int compare(const Set& first, const Set& second, const Matches& found) {
    int pairs = 0;
    for (std::size_t i = 0; i < first.size(); ++i)
        for (std::size_t j = 0; j < second.size(); ++j) {
            // "NONE" is no expression, so it is passed over before compareValidity would parse it.
            if (isNone(first[i]) || isNone(second[j])) continue;
            const quvels::Comparison result = quvels::compareValidity(first[i], second[j]);
            if (!result.isSameParameter) continue;
            found.match[i] = static_cast<int>(j) + 1;
            found.overlaps[i] = result.doesOverlap;
            found.units[i] = result.isSameUnit;
            ++pairs;
        }
    return pairs;
}

// The arrays must have been reset before: elements without a match are left alone by compare, but
// are read here.
bool conflict(const Set& first, const Set& second, int chatter, const Matches& found) {
    const int pairs = compare(first, second, found), count = static_cast<int>(first.size());
    if (chatter > talkative) std::cout << " Conflict TEST\n";
    if (chatter > 0)
        for (int i = 0; i < count; ++i)
            if (found.match[i] > 0)
                echoMatch(first[i], second[found.match[i] - 1], found.overlaps[i] != 0);
    // Overlaps count once for each first expression, pairs each time. No pair at all is 0 == 0, a
    // conflict. A(1:5) against A(3) and A(4) makes two pairs but one overlap, so there is none.
    const bool result = std::count(found.overlaps, found.overlaps + count, 1) == pairs;
    if (chatter > talkative) {
        print("PMATCH Array", found.match, count, false);
        print("Valtest Array", found.overlaps, count, true);
        print("Unitstest Array", found.units, count, true);
        std::cout << " Conflict = " << (result ? 'T' : 'F') << '\n';
    }
    return result;
}

}  // namespace

void cbdcma_(const char* firstSet, const int* firstCount, const char* secondSet,
             const int* secondCount, const int* chatter, int* conflicts, int* match, int* overlaps,
             int* units, int* status, int firstLength, int secondLength) {
    *status = 0;
    const int count = std::max(*firstCount, 0);
    std::fill_n(match, count, -1);
    std::fill_n(overlaps, count, 0);
    std::fill_n(units, count, 0);
    const Set first = toSet(firstSet, count, firstLength);
    const Set second = toSet(secondSet, *secondCount, secondLength);
    // This holds for an empty set too, so a count of 0 or less ends here as a conflict.
    if (std::ranges::all_of(first, isNone)) {
        *conflicts = 1;
        std::cout << " All Boundary Values in the cif are \"NONE\"" << std::string(15, ' ')
                  << "for this calibration type: CONFLICT" << std::endl;
    } else if (std::ranges::all_of(second, isNone)) {
        *conflicts = 1;
        std::cout << " All Boundary Values in the Cal File are \"NONE\"" << std::string(11, ' ')
                  << ": CONFLICT" << std::endl;
    } else {
        // One expression that can't be parsed ends the whole comparison. conflicts then keeps the
        // caller's value, and the arrays may be filled in part.
        try {
            *conflicts = conflict(first, second, *chatter, {match, overlaps, units});
            std::cout.flush();
        } catch (const std::exception&) {
            *status = 1;
        }
    }
}
