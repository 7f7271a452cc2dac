/*
 * Pins down the bit layout of BitBuf: which bits of which 64-bit word a field lands in, how the
 * cursor advances and what happens at the end of the buffer. The helpers pack and unpack one field
 * at the cursor and copy out the raw words, and Buffer starts the cursor inside a word so that a
 * field can straddle two.
 */
#include "bitbuf.h"

#include <gmock/gmock.h>

using qorgen::BitBuf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

std::vector<unsigned long long> words(const BitBuf& buffer, int count) {
    return {buffer.words.get(), buffer.words.get() + count};
}

void pack(BitBuf& buffer, unsigned long long value, int bits, BitBuf::BitBufOrderEnum order) {
    buffer.io(value, bits, BitBuf::PACK, order);
}

unsigned long long unpack(BitBuf& buffer, int bits, BitBuf::BitBufOrderEnum order) {
    unsigned long long value = 0;
    buffer.io(value, bits, BitBuf::UNPACK, order);
    return value;
}

/// A buffer with the cursor at a bit of its first word.
struct Buffer : BitBuf {
    Buffer(int wordCount, int start) : BitBuf(wordCount, 64) {
        int unused = 0;
        io(unused, start, SKIP, NORMAL);
    }
};

TEST(BitBuf, PutsFieldsWhereTheFormatWantsThem) {
    // Bit 0 of a word is its lowest. 0xABC at bit 60 puts its low digit C into the top four bits
    // of the first word and 0xAB at the bottom of the second; 0b1101 reversed is 0b1011, whose low
    // 11 fills bits 62 and 63.
    const struct {
        const char* field;
        int start;
        unsigned long long value;
        int bits;
        BitBuf::BitBufOrderEnum order;
        unsigned long long first, second;
    } cases[] = {
        {"across two words", 60, 0xABC, 12, BitBuf::NORMAL, 0xC000000000000000, 0xAB},
        {"reversed", 0, 0b110, 3, BitBuf::REVERSED, 0b011, 0},
        {"reversed across two words", 62, 0b1101, 4, BitBuf::REVERSED, 0b11ULL << 62, 0b10},
        {"a whole word", 0, 0x8000000000000001, 64, BitBuf::NORMAL, 0x8000000000000001, 0},
        {"a whole word, shifted", 1, 0x8000000000000001, 64, BitBuf::NORMAL, 2, 1},
    };
    for (const auto& [field, start, value, bits, order, first, second] : cases) {
        Buffer packed(2, start);
        pack(packed, value, bits, order);
        EXPECT_THAT(words(packed, 2), ElementsAre(first, second)) << field;
        Buffer read(2, start);
        read.words[0] = first;
        read.words[1] = second;
        EXPECT_EQ(unpack(read, bits, order), value) << field;
        EXPECT_EQ(read.get_elem_index() * 64 + read.get_bit_index(), start + bits) << field;
    }
}

TEST(BitBuf, KeepsNeighboursApart) {
    BitBuf buffer(2, 8);
    // -1 has all its bits set and 0xF0 none in its low four, so a field not cut to 4 bits would
    // show: an uncut 0xF0 would reach bit 8 and give 0xF0F.
    short negative = -1;
    buffer.io(negative, 4, BitBuf::PACK, BitBuf::NORMAL);
    pack(buffer, 0xF0, 4, BitBuf::NORMAL);
    EXPECT_EQ(buffer.words[0], 0x0F);
    // rewind() also clears what was packed, hence the 0; rewind(1) clears just the low 8 bits,
    // taking 0xFFFF to 0xFF00.
    buffer.rewind();
    EXPECT_EQ(unpack(buffer, 8, BitBuf::NORMAL), 0);
    buffer.words[0] = 0xFFFF;
    buffer.rewind(1);
    EXPECT_EQ(unpack(buffer, 16, BitBuf::NORMAL), 0xFF00);
}

TEST(BitBuf, UnpackedFieldsHaveNoSign) {
    BitBuf buffer(1, 8);
    buffer.words[0] = 0xFF;
    short value = 0;
    buffer.io(value, 4, BitBuf::UNPACK, BitBuf::NORMAL);
    EXPECT_EQ(value, 15);
}

TEST(BitBuf, StopsAtItsEnd) {
    Buffer buffer(1, 60);
    buffer.words[0] = 0xA000000000000000;
    // Just 4 of the 8 bits exist. Reading returns them with zeros above and leaves the cursor at
    // the end, where the next call throws; packing five bits at the same place throws at once
    // instead.
    EXPECT_EQ(unpack(buffer, 8, BitBuf::NORMAL), 0xA);
    EXPECT_THAT([&] { unpack(buffer, 1, BitBuf::NORMAL); },
                ThrowsMessage<std::logic_error>(
                    "qorgen::BitBuf::io() -> "
                    "buffer overrun in unpacking operation for current element"));
    EXPECT_THAT([&] { pack(buffer, 1, 1, BitBuf::NORMAL); },
                ThrowsMessage<std::logic_error>(HasSubstr("packing operation for current")));
    Buffer full(1, 60);
    pack(full, 0xF, 4, BitBuf::NORMAL);
    Buffer overfull(1, 60);
    EXPECT_THAT([&] { pack(overfull, 0xF, 5, BitBuf::NORMAL); },
                ThrowsMessage<std::logic_error>(HasSubstr("packing operation for next element")));
}

TEST(BitBuf, SwapsBytesInFourByteUnits) {
    BitBuf buffer(2, 64);
    buffer.words[0] = 0x0706050403020100;
    buffer.words[1] = 0x0F0E0D0C0B0A0908;
    // Twelve bytes are three units: both halves of the first word and the low half of the second.
    buffer.bufByteSwap32(12);
    EXPECT_THAT(words(buffer, 2), ElementsAre(0x0405060700010203, 0x0F0E0D0C08090A0B));
    const auto before = words(buffer, 2);
    for (long long length : {-4, 17, 20})
        EXPECT_THAT([&] { buffer.bufByteSwap32(length); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("bad buffer length")))
            << length;
    EXPECT_EQ(words(buffer, 2), before);
    // Unlike the lengths above, 3 throws after the first unit has been swapped back, so the buffer
    // is already changed when the exception arrives.
    EXPECT_THROW(buffer.bufByteSwap32(3), std::runtime_error);
    EXPECT_EQ(buffer.words[0], 0x0405060703020100);
}

TEST(BitBuf, SwapsBitsInBytes) {
    BitBuf buffer(1, 64);
    buffer.words[0] = 0x8001130000000002;
    buffer.bufBitSwapB();
    EXPECT_EQ(buffer.words[0], 0x0180C80000000040);
}

TEST(BitText, HasTheMostSignificantBitFirst) {
    EXPECT_EQ(qorgen::bitsToStr(5, 4), "0101");
    EXPECT_EQ(qorgen::bitsToStr(~0ULL, 64), std::string(64, '1'));
    EXPECT_EQ(qorgen::strToBits("0101"), 5);
    EXPECT_THROW(qorgen::bitsToStr(0, 65), std::logic_error);
}

}  // namespace
