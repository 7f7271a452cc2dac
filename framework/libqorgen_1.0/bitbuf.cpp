#include "bitbuf.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace qorgen {
namespace {

constexpr SizeType wordBits = 64;

SizeType wordCount(SizeType bits) { return (bits + wordBits - 1) / wordBits; }

/// Between the buffer's words, little-endian on every machine, and the machine's own.
ULongestType littleEndian(ULongestType word) {
    // Known here, so that the loop of a decoder calls nothing for it.
    if constexpr (std::endian::native == std::endian::big) BitBuf::byte_swap(word);
    return word;
}

/// The lowest n bits, in their order or turned round.
ULongestType firstField(ULongestType word, SizeType n, BitBuf::BitBufOrderEnum order) {
    if (order == BitBuf::REVERSED) {
        BitBuf::byte_swap(word);
        BitBuf::bit_swap_by_bytes(word);
        return word >> (wordBits - n);
    }
    return word & ~0ULL >> (wordBits - n);
}

}  // namespace

BitBuf::BitBuf(SizeType fieldCount, SizeType fieldBits)
    : words(std::make_unique<ULongestType[]>(wordCount(fieldCount * fieldBits))),
      num_fields(fieldCount),
      field_bits(fieldBits),
      num_elems(wordCount(fieldCount * fieldBits)) {}

/// The 64 bits from the cursor on.
inline ULongestType BitBuf::load() {
    curr_elem = littleEndian(words[elem_index]);
    next_elem = elem_index + 1 < num_elems ? littleEndian(words[elem_index + 1]) : 0;
    // A shift by all 64 bits is undefined.
    if (bit_index == 0) return curr_elem;
    return curr_elem >> bit_index | next_elem << (wordBits - bit_index);
}

void BitBuf::io(ULongestType& value, SizeType n, BitBufIOEnum direction, BitBufOrderEnum order) {
    if (direction == UNPACK) {
        if (elem_index >= num_elems)
            fail<std::logic_error>("buffer overrun in unpacking operation for current element");
        value = firstField(load(), n, order);
    } else if (direction == PACK) {
        if (elem_index >= num_elems)
            fail<std::logic_error>("buffer overrun in packing operation for current element");
        store(firstField(value, n, order));
        if (elem_index + 1 == num_elems && bit_index + n > wordBits)
            fail<std::logic_error>("buffer overrun in packing operation for next element");
    }
    bit_index += n;
    elem_index += bit_index / wordBits;
    bit_index %= wordBits;
}

void BitBuf::store(ULongestType field) {
    curr_elem = field << bit_index;
    next_elem = bit_index == 0 ? 0 : field >> (wordBits - bit_index);
    words[elem_index] |= littleEndian(curr_elem);
    if (elem_index + 1 < num_elems) words[elem_index + 1] |= littleEndian(next_elem);
}

void BitBuf::rewind() {
    elem_index = bit_index = 0;
    std::fill_n(words.get(), num_elems, 0);
}

void BitBuf::bufByteSwap32(long long nbytes) {
    const auto bufferBytes = static_cast<long long>(num_elems * sizeof(ULongestType));
    constexpr const char* problem = "bad buffer length found when byte-swapping 32-bit words";
    if (nbytes < 0 || nbytes > bufferBytes) fail(problem);
    char* const bytes = reinterpret_cast<char*>(words.get());
    for (char* unit = bytes; unit < bytes + nbytes; unit += 4) {
        std::uint32_t value;
        std::memcpy(&value, unit, sizeof value);
        value = __builtin_bswap32(value);
        std::memcpy(unit, &value, sizeof value);
    }
    if (nbytes % 4 != 0) fail(problem);
}

void BitBuf::bufBitSwapB() { std::for_each_n(words.get(), num_elems, bit_swap_by_bytes); }

bool BitBuf::big_endian_machine() { return std::endian::native == std::endian::big; }

void BitBuf::byte_swap(ULongestType& word) { word = __builtin_bswap64(word); }

void BitBuf::bit_swap_by_bytes(ULongestType& word) {
    // Halves, quarters and single bits of each byte change places.
    word = (word & 0x0F0F0F0F0F0F0F0F) << 4 | (word >> 4 & 0x0F0F0F0F0F0F0F0F);
    word = (word & 0x3333333333333333) << 2 | (word >> 2 & 0x3333333333333333);
    word = (word & 0x5555555555555555) << 1 | (word >> 1 & 0x5555555555555555);
}

std::string bitsToStr(const ULongestType& bits, SizeType n) {
    if (n > wordBits) fail<std::logic_error>("attempt to print too many bits");
    std::string text(n, '0');
    for (SizeType i = 0; i < n; ++i)
        if (bits >> i & 1) text[n - 1 - i] = '1';
    return text;
}

ULongestType strToBits(const std::string& text) {
    ULongestType bits = 0;
    for (char digit : text) bits = bits << 1 | static_cast<ULongestType>(digit - '0');
    return bits;
}

}  // namespace qorgen
