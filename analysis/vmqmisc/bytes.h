/// Numbers in buffers of bytes.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// --- Reading. Those that copy n numbers return their sum. ---

std::uint32_t GetByte(const unsigned char* p);
std::uint32_t GetBytes(unsigned char* dst, const unsigned char* src, unsigned n);
/// The low byte first.
std::uint32_t GetHalfWord(const unsigned char* p);
std::uint32_t GetHalfWords(std::uint16_t* dst, const unsigned char* src, unsigned n);
/// In the machine's own order.
std::uint32_t GetWord(const unsigned char* p);
std::uint32_t GetWords(std::uint32_t* dst, const unsigned char* src, unsigned n);
/// high in the upper half, the low byte of mid behind it.
std::uint32_t I3toI4(std::uint32_t high, std::uint32_t mid);

// --- Writing, the highest byte first ---

/// The lower 16 bits.
void PutHalfWord(std::uint32_t value, unsigned char* p);
void PutWord(std::uint32_t value, unsigned char* p);
void PutDoubleWord(unsigned char* p, double value);
}
#pragma GCC visibility pop
