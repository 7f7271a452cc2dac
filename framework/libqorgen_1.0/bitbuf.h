/// Bit fields of any width in a buffer of 64-bit words.
#pragma once

#include <concepts>
#include <cstring>
#include <memory>
#include <string>

#pragma GCC visibility push(default)
namespace qorgen {

using ULongestType = unsigned long long;
using SizeType = unsigned long;

/// A cursor packs fields into the buffer or unpacks them from it, one behind the other. Bit 0 of a
/// word is its least significant; a field of n bits goes on from the last word's bits 63 to the
/// next word's bits 0.
class BitBuf {
public:
    enum BitBufIOEnum { UNPACK = 0, PACK = 1, SKIP = 2 };
    /// REVERSED stores a field's most significant bit first.
    enum BitBufOrderEnum { NORMAL = 0, REVERSED = 1 };

    /// Room for so many fields of so many bits, all 0.
    BitBuf(SizeType fieldCount, SizeType fieldBits);

    /// Moves a field of n bits, 1 to 64, and the cursor behind it. Packing needs zero bits below
    /// it, as rewind leaves them. Beyond the buffer's end a std::logic_error is thrown, but the
    /// last field unpacked may hang over: its missing bits are 0.
    void io(ULongestType& value, SizeType n, BitBufIOEnum direction, BitBufOrderEnum order);
    /// The same for narrower types. What is unpacked gets no sign: 4 bits of 1 are 15.
    template <std::integral T>
    void io(T& value, SizeType n, BitBufIOEnum direction, BitBufOrderEnum order) {
        auto field = static_cast<ULongestType>(value);
        io(field, n, direction, order);
        value = static_cast<T>(field);
    }
    /// Sets cursor and buffer to 0.
    void rewind();
    /// The same for a buffer whose bytes are 0 from usedBytes on, in less time.
    void rewind(SizeType usedBytes) {
        elem_index = bit_index = 0;
        std::memset(words.get(), 0, usedBytes);
    }

    SizeType get_elem_index() const { return elem_index; }
    SizeType get_bit_index() const { return bit_index; }
    ULongestType get_curr_elem() const { return curr_elem; }
    ULongestType get_next_elem() const { return next_elem; }

    /// Reverses the bytes of every 4-byte unit in the buffer's first nbytes bytes.
    void bufByteSwap32(long long nbytes);
    /// Reverses the bits of every byte in the buffer.
    void bufBitSwapB();

    static bool big_endian_machine();
    static void byte_swap(ULongestType& word);
    static void bit_swap_by_bytes(ULongestType& word);

    /// The buffer, for callers that fill or read it themselves.
    const std::unique_ptr<ULongestType[]> words;

private:
    [[gnu::visibility("hidden")]] ULongestType load();
    [[gnu::visibility("hidden")]] void store(ULongestType field);

    const SizeType num_fields, field_bits;
    const SizeType num_elems;  // words
    SizeType elem_index = 0, bit_index = 0;
    ULongestType curr_elem = 0, next_elem = 0;
};

/// The n lowest bits as "0" and "1", the most significant first; n is at most 64.
std::string bitsToStr(const ULongestType& bits, SizeType n);
ULongestType strToBits(const std::string& text);

}  // namespace qorgen
#pragma GCC visibility pop
