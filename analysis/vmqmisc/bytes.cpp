/*
 * Moves numbers between byte buffers and variables; the array readers share copyNumbers, which
 * steps through the source by the size of the target type.
 */
#include "bytes.h"

#include <bit>
#include <cstring>

namespace {

template <typename Number, typename Get>
std::uint32_t copyNumbers(Number* to, const unsigned char* from, unsigned count, Get get) {
    std::uint32_t sum = 0;
    for (unsigned i = 0; i < count; ++i, from += sizeof(Number)) {
        to[i] = static_cast<Number>(get(from));
        // Adds the value as stored. The sum wraps at 32 bits and is 0 for no numbers.
        sum += to[i];
    }
    return sum;
}

}  // namespace

std::uint32_t GetByte(const unsigned char* p) { return *p; }

std::uint32_t GetBytes(unsigned char* dst, const unsigned char* src, unsigned n) {
    return copyNumbers(dst, src, n, GetByte);
}

// Bytes 0x34, 0x12 give 0x1234.
std::uint32_t GetHalfWord(const unsigned char* p) { return p[0] + 256U * p[1]; }

std::uint32_t GetHalfWords(std::uint16_t* dst, const unsigned char* src, unsigned n) {
    return copyNumbers(dst, src, n, GetHalfWord);
}

std::uint32_t GetWord(const unsigned char* p) {
    std::uint32_t word = 0;
    // Copied bytewise because p need not be aligned for a 32-bit read.
    std::memcpy(&word, p, sizeof word);
    return word;
}

std::uint32_t GetWords(std::uint32_t* dst, const unsigned char* src, unsigned n) {
    return copyNumbers(dst, src, n, GetWord);
}

std::uint32_t I3toI4(std::uint32_t high, std::uint32_t mid) {
    // 0x1234 and 0x56 give 0x12345600; the lowest byte stays 0.
    return high << 16 | (mid & 0xFF) << 8;
}

void PutHalfWord(std::uint32_t value, unsigned char* p) {
    p[0] = static_cast<unsigned char>(value >> 8);
    p[1] = static_cast<unsigned char>(value);
}

void PutWord(std::uint32_t value, unsigned char* p) {
    // PutHalfWord drops the upper bits itself, so the second call needs no mask.
    PutHalfWord(value >> 16, p);
    PutHalfWord(value, p + 2);
}

void PutDoubleWord(unsigned char* p, double value) {
    // The bit pattern is kept: 1.0 becomes 3F F0 and six zero bytes.
    const auto bits = std::bit_cast<std::uint64_t>(value);
    PutWord(static_cast<std::uint32_t>(bits >> 32), p);
    PutWord(static_cast<std::uint32_t>(bits), p + 4);
}
