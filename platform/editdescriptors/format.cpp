/*
 * Takes a format apart by recursive descent and returns a flat list in which repeat counts and
 * groups are written out. The modes set by P, BN and BZ are then carried along that list into the
 * descriptors behind them and removed themselves. A format that is refused at whatever depth
 * throws, and parse turns this into an empty result.
 */
#include "format.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

namespace editdescriptors {
namespace {

// Formats may come from files, which must not make us write gigabytes.
constexpr int widest = 2000;
// Counts multiply when groups are nested: "(999(999(I4)))" would ask for 998001 descriptors
// although each count is below widest.
constexpr std::size_t mostDescriptors = 2000;

class Parser {
public:
    explicit Parser(std::string_view format) : rest_(format) {}

    std::vector<Descriptor> parseAll() {
        if (next() != '(') refuse();
        take();
        std::vector<Descriptor> all;
        parseGroup(all);
        if (next() != '\0') refuse();
        // This has to wait until groups are written out: in "(2(F5.1,1PF5.1))" the first field of
        // the second copy gets scale 1 from the P in the first copy.
        for (Descriptor& descriptor : all) applyModes(descriptor);
        return all;
    }

private:
    [[noreturn]] static void refuse() { throw std::invalid_argument("format"); }

    // Skips blanks and looks at the next character in upper case without taking it. A zero
    // character means the end.
    char next() {
        while (rest_.starts_with(' ')) rest_.remove_prefix(1);
        return rest_.empty()
                   ? '\0'
                   : static_cast<char>(std::toupper(static_cast<unsigned char>(rest_[0])));
    }
    char take() {
        const char letter = next();
        if (!rest_.empty()) rest_.remove_prefix(1);
        return letter;
    }

    /// -1 when no number stands here.
    int takeNumber() {
        int number = -1;
        // Since next skips blanks, "I1 5" is read as I15. The check after each digit keeps number
        // from growing past 20009, so it can't overflow.
        while (next() >= '0' && next() <= '9') {
            number = std::max(number, 0) * 10 + (take() - '0');
            if (number > widest) refuse();
        }
        return number;
    }

    /// Up to the closing parenthesis.
    void parseGroup(std::vector<Descriptor>& all) {
        constexpr int deepest = 10;
        // Each open parenthesis is a further recursion, so a long row of them must not use up the
        // stack.
        if (++depth_ > deepest) refuse();
        // If the closing parenthesis is missing, parseItem ends the loop: it gets the zero
        // character as a letter and refuses it.
        while (next() != ')') {
            if (next() == ',')
                take();
            else
                parseItem(all);
        }
        take();
        --depth_;
    }

    void parseItem(std::vector<Descriptor>& all) {
        // The sign and number are taken before it is known what they belong to. "-1P" sets the
        // scale to -1, whereas "-2I4", "0I4" and a P without a number are refused.
        const bool isNegative = next() == '-';
        if (isNegative || next() == '+') take();
        const int number = takeNumber();
        if (next() == 'P') {
            take();
            if (number < 0) refuse();
            add(all, {.kind = 'P', .scale = isNegative ? -number : number}, 1);
        } else if (isNegative || number == 0) {
            refuse();
        } else if (next() == '(') {
            take();
            std::vector<Descriptor> group;
            parseGroup(group);
            // A count that isn't given is -1 and means one copy. Inner groups are already flat
            // here.
            for (int i = 0; i < std::max(number, 1); ++i)
                for (const Descriptor& descriptor : group) add(all, descriptor, 1);
        } else {
            add(all, parseDescriptor(), std::max(number, 1));
        }
    }

    static void add(std::vector<Descriptor>& all, const Descriptor& descriptor, int count) {
        if (all.size() + count > mostDescriptors) refuse();
        all.insert(all.end(), count, descriptor);
    }

    Descriptor parseDescriptor() {
        Descriptor result{.kind = take()};
        if (result.kind == '\'' || result.kind == '"') {
            result.text = takeText(result.kind);
            result.kind = '\'';
            return result;
        }
        if (result.kind == 'X') return result;
        // A plain B writes binary digits, while BN and BZ are modes and share the kind M.
        if (result.kind == 'B' && (next() == 'N' || next() == 'Z')) {
            result.blanksAreZeros = take() == 'Z';
            result.kind = 'M';
            return result;
        }
        if (result.kind == 'E' && (next() == 'N' || next() == 'S')) result.kind = take();
        takeSizes(result);
        return result;
    }

    void takeSizes(Descriptor& result) {
        constexpr std::string_view whole = "IBOZ", real = "FENSDG", other = "AL";
        result.width = takeNumber();
        const bool isReal = real.find(result.kind) != real.npos;
        // A and L may leave out their width, which then stays -1, but can't have width 0. The
        // numeric kinds need a width, and there 0 is allowed.
        if (!isReal && whole.find(result.kind) == whole.npos) {
            if (other.find(result.kind) == other.npos || result.width == 0) refuse();
            return;
        }
        if (result.width < 0) refuse();
        if (next() == '.') {
            take();
            result.digits = takeNumber();
            if (result.digits < 0) refuse();
        } else if (isReal && result.kind != 'G') {
            refuse();
        }
        if (isReal && result.kind != 'F' && next() == 'E') {
            take();
            result.exponentDigits = takeNumber();
            if (result.exponentDigits < 1) refuse();
        }
    }

    /// Two quotes stand for one.
    std::string takeText(char quote) {
        std::string text;
        for (;;) {
            // Searches rest_ directly, as next would drop blanks and change small letters. In
            // 'it''s' the first search ends behind "it"; the quote that follows is added, and the
            // next search finds the end.
            const std::size_t end = rest_.find(quote);
            if (end == rest_.npos) refuse();
            text += rest_.substr(0, end);
            rest_.remove_prefix(end + 1);
            if (!rest_.starts_with(quote)) return text;
            text += quote;
            rest_.remove_prefix(1);
        }
    }

    /// P, BN and BZ hold for all that follow them.
    void applyModes(Descriptor& descriptor) {
        if (descriptor.kind == 'P') scale_ = descriptor.scale;
        if (descriptor.kind == 'M') blanksAreZeros_ = descriptor.blanksAreZeros;
        descriptor.scale = scale_;
        descriptor.blanksAreZeros = blanksAreZeros_;
    }

    std::string_view rest_;
    int depth_ = 0, scale_ = 0;
    bool blanksAreZeros_ = false;
};

}  // namespace

std::optional<std::vector<Descriptor>> parse(std::string_view format) {
    try {
        std::vector<Descriptor> all = Parser(format).parseAll();
        // Without the modes, "(BN,F14.8)" is a list of one, which is what fieldOf asks for.
        std::erase_if(all,
                      [](const Descriptor& one) { return one.kind == 'P' || one.kind == 'M'; });
        return all;
    } catch (const std::invalid_argument&) {
        return {};
    }
}

}  // namespace editdescriptors
