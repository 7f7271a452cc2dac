/*
 * Turns the bytes of FITS cells into C++ values and back. chooseConversion looks at the column's
 * format, the variable's type and the wishes for nulls once, and setFor, setNumeric and setLoops
 * narrow them down to a pair of template loops, kept as function pointers. So the loops needn't
 * ask for types again; they get the Conversion for its scale, offset and nulls. On reading, a
 * number passes through load, toValue and fit, on writing through toStored, fit and store, and fit
 * throws a Misfit when the target can't hold it. Texts and bits have functions of their own.
 */
#include "conversion.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <utility>

namespace qorfits {
namespace {

// The unsigned integer as wide as a stored type, in which its bytes can be swapped. Other sizes
// have no definition and fail to compile.
template <size_t size>
struct Bits;
template <>
struct Bits<1> {
    using type = uint8_t;
    static type swap(type value) { return value; }
};
template <>
struct Bits<2> {
    using type = uint16_t;
    static type swap(type value) { return __builtin_bswap16(value); }
};
template <>
struct Bits<4> {
    using type = uint32_t;
    static type swap(type value) { return __builtin_bswap32(value); }
};
template <>
struct Bits<8> {
    using type = uint64_t;
    static type swap(type value) { return __builtin_bswap64(value); }
};

/// FITS stores the highest byte first.
template <typename Stored>
Stored load(const unsigned char* bytes) {
    using Pattern = Bits<sizeof(Stored)>;
    // Copied with memcpy because a cell may begin at any address, while a direct access would need
    // an aligned one.
    typename Pattern::type pattern;
    std::memcpy(&pattern, bytes, sizeof pattern);
    if constexpr (std::endian::native == std::endian::little) pattern = Pattern::swap(pattern);
    // Becomes a number after the swap: in the wrong byte order a floating-point value could be a
    // NaN whose bits change when it is passed on.
    return std::bit_cast<Stored>(pattern);
}

template <typename Stored>
void store(unsigned char* bytes, Stored value) {
    using Pattern = Bits<sizeof(Stored)>;
    auto pattern = std::bit_cast<typename Pattern::type>(value);
    if constexpr (std::endian::native == std::endian::little) pattern = Pattern::swap(pattern);
    std::memcpy(bytes, &pattern, sizeof pattern);
}

[[noreturn]] void misfit(double value) {
    char text[64];
    std::snprintf(text, sizeof text, "%.15g is outside the range of its target", value);
    throw Misfit(text);
}

/// The same number as another type; a fraction is cut off. Throws when it doesn't fit.
template <typename To, typename From>
To fit(From value) {
    // A finite double such as 1e300 that would turn into infinity as a float throws, whereas
    // infinities and NaN pass as they are.
    if constexpr (std::is_floating_point_v<To>) {
        const To result = static_cast<To>(value);
        if constexpr (sizeof(To) < sizeof(From) && std::is_floating_point_v<From>)
            if (std::isinf(result) && !std::isinf(value)) misfit(value);
        return result;
    } else if constexpr (std::is_floating_point_v<From>) {
        // The bounds are powers of two, so exact in either type; NaN fails the comparison.
        constexpr From end = static_cast<From>(std::numeric_limits<To>::max() / 2 + 1) * 2;
        // For int8_t, end is (127 / 2 + 1) * 2 = 128 and begin is -128. So 127.9 is cut to 127 and
        // fits, 128 doesn't. The maximum itself can't be used, since for 64-bit integers it would
        // be rounded.
        constexpr From begin = std::is_signed_v<To> ? -end : From(0);
        const From whole = std::trunc(value);
        if (!(whole >= begin && whole < end)) misfit(static_cast<double>(value));
        return static_cast<To>(whole);
    } else {
        // Compared as Wide, because between signed and unsigned types -1 would otherwise count as
        // a huge number.
        if (value < static_cast<Wide>(std::numeric_limits<To>::min()) ||
            value > static_cast<Wide>(std::numeric_limits<To>::max()))
            misfit(static_cast<double>(value));
        return static_cast<To>(value);
    }
}

/// How the stored number becomes the value.
enum class Scaling { none, offset, real };

/// An element of a logical column: 'T', 'F' or 0, which is null.
enum class Logical : uint8_t {};

/// The sum of a stored integer and an offset needs more than 64 bits only for 64-bit integers.
template <typename Stored>
using Sum = std::conditional_t<sizeof(Stored) == 8, Wide, int64_t>;

// A logical element is true for 'T' alone, so a null reads as false. Bytes go to int8_t bit by
// bit, without a range check: 200 becomes -56. The offset is added in a wider integer, where the
// sum can't overflow before fit looks at it.
template <typename Stored, typename Value, Scaling scaling>
Value toValue(const Conversion& conversion, Stored stored) {
    if constexpr (std::is_same_v<Stored, Logical>)
        return stored == Logical('T');
    else if constexpr (scaling == Scaling::real)
        return fit<Value>(static_cast<double>(stored) * conversion.scale + conversion.zero);
    else if constexpr (scaling == Scaling::offset)
        return fit<Value>(stored + static_cast<Sum<Stored>>(conversion.offset));
    else if constexpr (std::is_same_v<Stored, uint8_t> && std::is_same_v<Value, int8_t>)
        return static_cast<Value>(stored);  // byte for byte
    else
        return fit<Value>(stored);
}

// Undoes toValue. A scaled number is rounded for an integer column, since 0.3 / 0.1 comes out just
// below 3 and cutting it off would store 2. Without scaling a fraction is still cut off by fit.
template <typename Stored, typename Value, Scaling scaling>
Stored toStored(const Conversion& conversion, Value value) {
    if constexpr (std::is_same_v<Stored, Logical>) {
        return Logical(value != 0 ? 'T' : 'F');
    } else if constexpr (scaling == Scaling::real) {
        const double stored = (static_cast<double>(value) - conversion.zero) / conversion.scale;
        return fit<Stored>(std::is_integral_v<Stored> ? std::round(stored) : stored);
    } else if constexpr (scaling == Scaling::offset && std::is_floating_point_v<Value>) {
        return fit<Stored>(std::round(static_cast<double>(value) - conversion.zero));
    } else if constexpr (scaling == Scaling::offset) {
        return fit<Stored>(static_cast<Wide>(value) - conversion.offset);
    } else if constexpr (std::is_same_v<Stored, uint8_t> && std::is_same_v<Value, int8_t>) {
        return static_cast<Stored>(value);
    } else {
        return fit<Stored>(value);
    }
}

/// Whether the column has a way to store a null.
template <typename Stored>
bool canBeNull(const Conversion& conversion) {
    // Logical is an enum and no integral type, so like floating point it can hold a null without
    // TNULL.
    return !std::is_integral_v<Stored> || conversion.hasNull;
}

template <typename Stored>
bool isNull(const Conversion& conversion, Stored stored) {
    // Compares the number as stored, before scaling, because TNULL refers to that.
    if constexpr (std::is_same_v<Stored, Logical>)
        return stored == Logical();
    else if constexpr (std::is_floating_point_v<Stored>)
        return std::isnan(stored);
    else
        return conversion.hasNull && static_cast<long long>(stored) == conversion.null;
}

template <typename Stored, typename Value, Scaling scaling>
Value valueOfNull(const Conversion& conversion, Stored stored) {
    // The caller's number goes first. Otherwise a floating-point variable gets NaN, and an integer
    // one the value that the stored null would have as a plain number, or 0 where that is a NaN,
    // which no integer can hold.
    if (conversion.nulls.number) return fit<Value>(*conversion.nulls.number);
    if constexpr (std::is_floating_point_v<Value>)
        return std::numeric_limits<Value>::quiet_NaN();
    else if constexpr (std::is_floating_point_v<Stored>)
        return 0;  // a flag tells the caller
    else
        return toValue<Stored, Value, scaling>(conversion, stored);
}

template <typename Stored, typename Value, Scaling scaling>
Value toValueIfFit(const Conversion& conversion, Stored stored) {
    // With a null number given, a value too large for the variable is replaced by that number;
    // without one the Misfit goes on to the caller.
    try {
        return toValue<Stored, Value, scaling>(conversion, stored);
    } catch (const Misfit&) {
        if (!conversion.nulls.number) throw;
        return fit<Value>(*conversion.nulls.number);
    }
}

/// The plain loops know no nulls: looking for them takes longer.
template <typename Stored, typename Value, Scaling scaling>
void readNumbers(const Conversion& conversion, const unsigned char* cell, void* values, char*,
                 long long count) {
    // The parameter for flags has no name and isn't used; it is there because both read loops
    // share one pointer type.
    for (long long i = 0; i < count; ++i)
        static_cast<Value*>(values)[i] =
            toValue<Stored, Value, scaling>(conversion, load<Stored>(cell + i * sizeof(Stored)));
}

template <typename Stored, typename Value, Scaling scaling>
void readNullable(const Conversion& conversion, const unsigned char* cell, void* values,
                  char* nulls, long long count) {
    for (long long i = 0; i < count; ++i) {
        const auto stored = load<Stored>(cell + i * sizeof(Stored));
        const bool null = isNull(conversion, stored);
        // There may be no flags even here, when just a null number or NaN called for this loop.
        if (nulls) nulls[i] = null;
        static_cast<Value*>(values)[i] =
            null ? valueOfNull<Stored, Value, scaling>(conversion, stored)
                 : toValueIfFit<Stored, Value, scaling>(conversion, stored);
    }
}

template <typename Stored>
Stored nullOf(const Conversion& conversion) {
    if constexpr (std::is_floating_point_v<Stored>) {
        return std::numeric_limits<Stored>::quiet_NaN();
    } else if constexpr (std::is_same_v<Stored, Logical>) {
        return Logical();
    } else {
        // The TNULL must exist and fit the stored type: 300 can't mark a null in a column of
        // bytes.
        if (!conversion.hasNull || !std::in_range<Stored>(conversion.null))
            throw Misfit("a null needs the column's TNULL");
        return static_cast<Stored>(conversion.null);
    }
}

/// Whether the value itself asks for a null.
template <typename Stored, typename Value>
bool standsForNull(const Conversion& conversion, Value value) {
    // NaN asks for a null in any column. For integers the null number does so where the column can
    // store one, and otherwise it is written like other numbers. std::cmp_equal keeps -1 apart
    // from 4294967295.
    if constexpr (std::is_floating_point_v<Value>)
        return std::isnan(value);
    else
        return canBeNull<Stored>(conversion) && conversion.nulls.number &&
               std::cmp_equal(value, *conversion.nulls.number);
}

template <typename Stored, typename Value, Scaling scaling>
void writeNumbers(const Conversion& conversion, unsigned char* cell, const void* values,
                  const char*, long long count) {
    for (long long i = 0; i < count; ++i)
        store(cell + i * sizeof(Stored),
              toStored<Stored, Value, scaling>(conversion, static_cast<const Value*>(values)[i]));
}

template <typename Stored, typename Value, Scaling scaling>
void writeNullable(const Conversion& conversion, unsigned char* cell, const void* values,
                   const char* nulls, long long count) {
    for (long long i = 0; i < count; ++i) {
        const Value value = static_cast<const Value*>(values)[i];
        // The flag is looked at first, so the value of a flagged element is never converted and
        // can't throw.
        store(cell + i * sizeof(Stored),
              (nulls && nulls[i]) || standsForNull<Stored>(conversion, value)
                  ? nullOf<Stored>(conversion)
                  : toStored<Stored, Value, scaling>(conversion, value));
    }
}

void readTexts(const Conversion& conversion, const unsigned char* cell, void* values, char* nulls,
               long long count) {
    for (long long i = 0; i < count; ++i) {
        const auto* begin = reinterpret_cast<const char*>(cell) + i * conversion.elementSize;
        const char* end = std::find(begin, begin + conversion.elementSize, '\0');
        // Judged before the blanks are cut off: a field that begins with a zero byte is null, one
        // full of blanks is an empty text with flag 0.
        if (nulls) nulls[i] = end == begin;
        while (end > begin && end[-1] == ' ') --end;
        static_cast<std::string*>(values)[i].assign(begin, end);
    }
}

void writeTexts(const Conversion& conversion, unsigned char* cell, const void* values,
                const char* nulls, long long count) {
    const auto size = static_cast<size_t>(conversion.elementSize);
    for (long long i = 0; i < count; ++i, cell += size) {
        const std::string& text = static_cast<const std::string*>(values)[i];
        if (nulls && nulls[i]) {
            // Zero bytes are what readTexts takes for a null.
            std::fill_n(cell, size, '\0');
            continue;
        }
        // A text of exactly the field's size fits, as it needs no zero byte at its end; shorter
        // ones are filled up with blanks.
        if (text.size() > size)
            throw Misfit("\"" + text + "\" is longer than " + std::to_string(size) + " characters");
        std::fill(std::copy(text.begin(), text.end(), cell), cell + size, ' ');
    }
}

// Picks the plain loops where no null can matter. An int16_t column without TNULL that is read
// into int32_t drops the null number and gets them; an int32_t column read into int16_t keeps it,
// as it replaces values that don't fit.
template <typename Stored, typename Value, Scaling scaling>
void setLoops(Conversion& conversion) {
    // Without nulls the number serves only where the variable is smaller than its cell.
    if (!canBeNull<Stored>(conversion) && sizeof(Stored) <= sizeof(Value))
        conversion.nulls.number.reset();
    // Where both sides have a NaN, it needs no care.
    const bool needsNaN = std::is_floating_point_v<Value> && !std::is_floating_point_v<Stored>;
    const bool tellsNulls = conversion.nulls.flags || conversion.nulls.number;
    conversion.read = tellsNulls || (needsNaN && canBeNull<Stored>(conversion))
                          ? readNullable<Stored, Value, scaling>
                          : readNumbers<Stored, Value, scaling>;
    // Less is needed to write with care than to read with care: the caller may pass a NaN even if
    // the column has no TNULL, and it must then end in a Misfit from nullOf instead of going
    // through the plain loop.
    conversion.write = tellsNulls || needsNaN ? writeNullable<Stored, Value, scaling>
                                              : writeNumbers<Stored, Value, scaling>;
}

template <typename Stored, typename Value>
void setNumeric(Conversion& conversion, Scaling scaling) {
    // A floating-point column with a whole offset takes the real path. The last condition is a
    // constexpr one so that no offset loops are compiled for such columns.
    if (scaling == Scaling::none)
        setLoops<Stored, Value, Scaling::none>(conversion);
    else if (scaling == Scaling::real || std::is_floating_point_v<Stored>)
        setLoops<Stored, Value, Scaling::real>(conversion);
    else if constexpr (std::is_integral_v<Stored>)
        setLoops<Stored, Value, Scaling::offset>(conversion);
}

template <typename Value>
void setFor(Conversion& conversion, char type, Scaling scaling) {
    // Logical columns ignore scaling. Complex ones are treated as plain float or double numbers,
    // so count has to include both parts of each.
    switch (type) {
        case 'L':
            setLoops<Logical, Value, Scaling::none>(conversion);
            break;
        case 'B':
        case 'X':
            setNumeric<uint8_t, Value>(conversion, scaling);
            break;
        case 'I':
            setNumeric<int16_t, Value>(conversion, scaling);
            break;
        case 'J':
            setNumeric<int32_t, Value>(conversion, scaling);
            break;
        case 'K':
            setNumeric<int64_t, Value>(conversion, scaling);
            break;
        case 'E':
        case 'C':
            setNumeric<float, Value>(conversion, scaling);
            break;
        case 'D':
        case 'M':
            setNumeric<double, Value>(conversion, scaling);
            break;
        default:
            throw Misfit("a text can't be bound to a number");
    }
}

// A whole TZERO with a scale of 1 is added as an integer, which stays exact where double would
// round, as for 64-bit values with a zero of 2^63. Only 'K' may go that far, since its sum is a
// Wide; the others add in int64_t, and 2^62 leaves room for the stored number. A zero of 0.5 makes
// the scaling real.
Scaling scalingOf(const CellFormat& format) {
    if (format.scale == 1 && format.zero == 0) return Scaling::none;
    const double limit = format.type == 'K' ? 0x1p63 : 0x1p62;
    const bool whole = format.scale == 1 && format.zero == std::trunc(format.zero) &&
                       std::abs(format.zero) <= limit;
    return whole ? Scaling::offset : Scaling::real;
}

}  // namespace

Conversion chooseConversion(const CellFormat& format, ValueType type, const NullMark& nulls) {
    Conversion conversion;
    conversion.nulls = nulls;
    conversion.elementSize = format.elementSize;
    conversion.scale = format.scale;
    conversion.zero = format.zero;
    conversion.hasNull = format.null.has_value();
    // The 0 has no meaning without TNULL; hasNull tells the two apart.
    conversion.null = format.null.value_or(0);
    const Scaling scaling = scalingOf(format);
    // Done for whole offsets within the limit alone, because a larger zero might not fit the
    // integer.
    if (scaling == Scaling::offset) conversion.offset = static_cast<Wide>(format.zero);
    switch (type) {
        case ValueType::int8:
            setFor<int8_t>(conversion, format.type, scaling);
            break;
        case ValueType::uint8:
            setFor<uint8_t>(conversion, format.type, scaling);
            break;
        case ValueType::int16:
            setFor<int16_t>(conversion, format.type, scaling);
            break;
        case ValueType::uint16:
            setFor<uint16_t>(conversion, format.type, scaling);
            break;
        case ValueType::int32:
            setFor<int32_t>(conversion, format.type, scaling);
            break;
        case ValueType::uint32:
            setFor<uint32_t>(conversion, format.type, scaling);
            break;
        case ValueType::int64:
            setFor<int64_t>(conversion, format.type, scaling);
            break;
        case ValueType::uint64:
            setFor<uint64_t>(conversion, format.type, scaling);
            break;
        case ValueType::float32:
            setFor<float>(conversion, format.type, scaling);
            break;
        case ValueType::float64:
            setFor<double>(conversion, format.type, scaling);
            break;
        case ValueType::text:
            // Texts need an 'A' column, just as setFor refuses an 'A' column for numbers.
            if (format.type != 'A') throw Misfit("a number can't be bound to a text");
            conversion.read = readTexts;
            conversion.write = writeTexts;
    }
    return conversion;
}

void unpackBits(const unsigned char* cell, char* bits, long long count) {
    // Holds the eight bits of each possible byte, highest first: 0xA0 gives 1,0,1,0,0,0,0,0. It is
    // built at compile time.
    static constexpr auto table = [] {
        std::array<std::array<char, 8>, 256> result{};
        for (int byte = 0; byte < 256; ++byte)
            for (int bit = 0; bit < 8; ++bit) result[byte][bit] = (byte >> (7 - bit)) & 1;
        return result;
    }();
    for (; count >= 8; count -= 8, bits += 8) std::memcpy(bits, table[*cell++].data(), 8);
    // The rest comes from the upper bits of one more byte. When count is a multiple of 8, nothing
    // is left and that byte, which may lie behind the cell, isn't read.
    for (long long bit = 0; bit < count; ++bit) bits[bit] = table[*cell][bit];
}

void packBits(unsigned char* cell, const char* bits, long long count) {
    for (; count >= 8; count -= 8, bits += 8) {
        std::uint64_t bytes = 0;
        // Any char but 0 counts as a set bit. A char of 6, binary 110, becomes 111 after the shift
        // by 2, so its lowest bit is set, and the mask drops the others.
        std::memcpy(&bytes, bits, 8);
        // Every bit of a byte moves into its lowest one.
        for (const int shift : {4, 2, 1}) bytes |= bytes >> shift;
        // The product's highest byte holds bit 0 of each byte, the first one's on top.
        *cell++ =
            static_cast<unsigned char>((bytes & 0x0101010101010101) * 0x8040201008040201 >> 56);
    }
    // Clears the byte before bits are added, so the unused ones end up as 0: of 12 bits, four go
    // into the upper half of the second byte. With nothing left, the byte behind the cell isn't
    // touched.
    if (count > 0) *cell = 0;
    for (long long bit = 0; bit < count; ++bit) *cell |= (bits[bit] != 0) << (7 - bit);
}

}  // namespace qorfits
